// A page names a picture by its file, and in another book a file of that name is another picture. So a copied picture
// says from which book it comes. The copies of a book, such as a version that was sent, have its title.

import type { DOMSerializer } from '@tiptap/pm/model'
import { readLocal, writeLocal } from '../design/localStorage'

export const FROM_BOOK = 'data-from-book'

/** Random, since other programs get to read it. */
function markOf(title: string): string {
  const key = `clipboard.book:${title}`
  const stored = readLocal(key)
  if (stored) return stored
  const mark = crypto.randomUUID()
  writeLocal(key, mark)
  return mark
}

/** Marks the pictures that `nodes` will write. */
export function markPictures(nodes: DOMSerializer['nodes'], bookTitle: () => string | undefined): void {
  for (const name of ['image', 'illustration']) {
    const write = nodes[name]
    if (!write) continue
    nodes[name] = (node) => {
      const title = bookTitle()
      const [tag, attributes] = write(node) as [string, object]
      return [tag, { ...attributes, ...(title && { [FROM_BOOK]: markOf(title) }) }]
    }
  }
}

/** The line on which the picture stands alone. */
function lineOf(picture: Element): Element | undefined {
  const line = picture.closest('p')
  if (!line || line.textContent.trim()) return undefined
  return [...line.querySelectorAll('*')].every((part) => part.contains(picture)) ? line : undefined
}

/** Leaves no empty line in their place. Returns their number. */
export function dropPicturesOfOthers(root: DocumentFragment, bookTitle: string | undefined): number {
  const own = bookTitle && markOf(bookTitle)
  const pictures = [...root.querySelectorAll(`[${FROM_BOOK}]`)].filter(
    (picture) => picture.getAttribute(FROM_BOOK) !== own,
  )
  for (const picture of pictures) {
    const gone = lineOf(picture) ?? picture
    // The first element has to tell ProseMirror that all this comes from a page.
    const slice = gone.getAttribute('data-pm-slice')
    if (slice) gone.nextElementSibling?.setAttribute('data-pm-slice', slice)
    gone.remove()
  }
  return pictures.length
}
