// How our own blocks and the pictures look on screen. Their HTML forms hold only what the file has.

import type { NodeViewRenderer, NodeViewRendererProps } from '@tiptap/core'
import type { Attrs, Node } from '@tiptap/pm/model'
import type { NodeView } from '@tiptap/pm/view'
import { CLASS } from '../../../shared/book/markup'
import { screenUrl } from '../../../shared/book/pictures/assetUrl'
import { pictureSizeOf } from '../../../shared/book/pictures/pictureSizes'
import { CAPTION_LINE_BREAK, parseIllustration, pictureClass } from '../../../shared/book/text/illustrations'
import { isFrontMatter } from '../../../shared/book/text/markdownFrontMatter'
import { noteRole } from '../../../shared/book/text/notes'
import { PAGE_BREAK_LABELS, pageBreakSide } from '../../../shared/book/text/pageBreaks'
import { withoutOverrides } from '../../../shared/values'
import { removeBlockAt } from '../commands/blocks'
import { classicTableHtml } from '../formats/classic/classicTableHtml'
import {
  assetPath,
  hasScheme,
  illustrationPath,
  illustrationUrl,
  isTooLarge,
  pagePictureUrl,
} from '../pictureAddresses'
import { onPictureBooksChange, pictureBooksOn } from '../pictureBooks'
import { isOnButton } from './buttonInText'
import { element } from './element'

/** A sync program may bring the picture a moment after the page that names it. */
const RETRY_MS = [500, 2000]
const NEVER_PUBLISHED = 'Kept in the file as is, never published'

/** Draws now, and again in the same element whenever the node's attributes change. */
function redrawing(dom: HTMLElement, first: Node, draw: (attrs: Attrs) => void): NodeView {
  // The node that the element shows now. Each accepted update replaces it, so the next comparison
  // is with the latest node.
  let shown = first
  draw(first.attrs)
  return {
    dom,
    update(node) {
      // On false the editor drops this view and builds one for the new node.
      if (node.type !== shown.type) return false
      // `sameMarkup` leaves the content out of the comparison, so typing inside a note does not
      // redraw its frame.
      if (!node.sameMarkup(shown)) draw(node.attrs)
      shown = node
      return true
    },
    stopEvent: isOnButton,
  }
}

/**
 * Null takes an attribute away, while an empty string sets it without a value, as for `data-note`.
 */
function setAttributes(dom: HTMLElement, attributes: Record<string, string | null>): void {
  for (const [name, value] of Object.entries(attributes)) {
    if (value === null) dom.removeAttribute(name)
    else dom.setAttribute(name, value)
  }
}

function blockRemoveButton({ editor, getPos }: NodeViewRendererProps, what: string): HTMLElement {
  const title = `Remove this ${what}`
  // The keyboard removes blocks with Backspace, so the button is no stop for Tab.
  const button = element('button', { type: 'button', className: 'book-block-remove', title, tabIndex: -1 })
  setAttributes(button, { 'aria-label': title, contenteditable: 'false' })
  button.append('×')
  button.addEventListener('mousedown', (event) => {
    // Keeps the press from moving the focus or the caret, also when nothing is removed because the
    // page is read-only or another mouse button was used.
    event.preventDefault()
    // Asked at the press and not when the button is made, since edits further up move the block.
    // It is undefined once the block has left the page.
    const position = getPos()
    if (event.button === 0 && editor.isEditable && position !== undefined) removeBlockAt(editor, position)
  })
  return button
}

/**
 * The editor writes the note's words into `contentDOM`. The button stands beside it, so it is no
 * part of the text.
 */
export const noteView: NodeViewRenderer = (props) => {
  const dom = element('div', { className: CLASS.bookNote })
  const contentDOM = element('div', { className: 'book-note-text' })
  dom.append(blockRemoveButton(props, 'note'), contentDOM)
  const view = redrawing(dom, props.node, ({ by: name, role, color }) => {
    // An empty name drops out of the title and takes `data-by` away. “Ada” with the role “editor”
    // gives “A note by Ada (editor). Never printed or published.”
    const by = withoutOverrides(name)
    const title = `A note${by && ` by ${by}`}${role === 'editor' ? ' (editor)' : ''}. Never printed or published.`
    setAttributes(dom, { 'data-note': '', 'data-role': noteRole(role), 'data-by': by || null, title })
    dom.style.setProperty('--note-color', color)
  })
  return {
    ...view,
    contentDOM,
    // A redraw changes attributes of the outer element, which the editor must not read as an edit.
    // Changes inside the text and moves of the selection still reach it.
    ignoreMutation: ({ type, target }) => type !== 'selection' && !contentDOM.contains(target),
  }
}

export const writeLineView: NodeViewRenderer = (props) => {
  const dom = element('div', { className: CLASS.writeLine, title: 'A line to write on (printed as a ruled line)' })
  return redrawing(dom, props.node, () => dom.replaceChildren(blockRemoveButton(props, 'line')))
}

export const pageBreakView: NodeViewRenderer = (props) => {
  const dom = element('div', { className: CLASS.pageBreakLine })
  const button = blockRemoveButton(props, 'page break')
  // `replaceChildren` puts the same button back at each redraw, so its listener is bound once.
  return redrawing(dom, props.node, ({ raw }) => dom.replaceChildren(PAGE_BREAK_LABELS[pageBreakSide(raw)], button))
}

/**
 * Without an `update` of its own, the view is built anew when the table's `raw` changes.
 */
export const classicTableView: NodeViewRenderer = ({ node }) => ({
  dom: element('div', {
    className: 'classic-table',
    title: 'Table (edit its text in the earlier Lettrow for now)',
    innerHTML: classicTableHtml(node.attrs.raw),
  }),
})

/**
 * The look depends on the picture book setting as well as on the node, so the view draws again
 * when that setting changes. What `onPictureBooksChange` returns runs as `destroy`, when the
 * editor drops the view.
 */
export const rawBlockView: NodeViewRenderer = ({ node }) => {
  const dom = element('div', { className: CLASS.rawBlock })
  function draw(): void {
    const { text, title = NEVER_PUBLISHED, isStatus = false, hidden = false } = rawBlockLook(node.attrs.raw)
    dom.classList.toggle('md-raw-work', isStatus)
    // Set as `textContent`, tags in the raw block show as written and are not rendered.
    Object.assign(dom, { title, hidden }).replaceChildren(element('span', { textContent: text }))
  }
  draw()
  return { dom, destroy: onPictureBooksChange(draw) }
}

function rawBlockLook(raw: string): { text: string; title?: string; isStatus?: boolean; hidden?: boolean } {
  // What is no comment shows its whole source, except front matter, which gets a label.
  if (!raw.trimStart().startsWith('<!--')) return { text: isFrontMatter(raw) ? 'Front matter (kept as is)' : raw }
  // `<!-- work: second draft -->` becomes “work: second draft”, and `<!-- -->` becomes an empty
  // string, which the last case names “(empty note)”.
  const text = raw.trim().slice('<!--'.length).replace(/-->$/, '').trim()
  if (/^WORK:/i.test(text)) return { text, title: 'Status marker (kept in the file, never published)', isStatus: true }
  // The pattern must match the whole text: a comment that merely begins with these words shows as
  // an ordinary one.
  if (/^SINGLE PAGES$/i.test(text))
    return { text: 'Single pages: printed one page after the other, not as a spread', hidden: !pictureBooksOn() }
  if (!/^SPREAD:/i.test(text)) return { text: text || '(empty note)' }
  return {
    text: pictureBooksOn()
      ? 'A two-page spread: its pictures and words print as laid out'
      : 'Laid out by your editor as a two-page spread: it prints as laid out',
    title: 'Kept in the file as is',
  }
}

export const illustrationView: NodeViewRenderer = (props) => {
  const dom = element('figure', { className: `${CLASS.illustration} ${CLASS.illus}` })
  const button = blockRemoveButton(props, 'picture (the file stays in the book folder)')
  const divider = (textContent: string) => element('div', { className: 'book-illus-break', textContent })
  // Kept between redraws to tell a new file from a new caption or width.
  let shownFile: string | undefined
  return redrawing(dom, props.node, ({ raw }) => {
    const illustration = parseIllustration(raw)
    // `full` has to be taken out before `width`, whose default reads it. A full picture without a
    // width gets 100, but a width of its own wins.
    const { file, caption, full, width = full ? 100 : undefined } = illustration
    // Loaded afresh, the picture would flicker at every step of the width slider.
    const picture =
      (file === shownFile && dom.querySelector<HTMLElement>('img, .book-illus-missing')) || illustrationPicture(file)
    // With the same file, the box that says a picture is missing is kept too, and the next lines
    // leave it alone because it is no image.
    shownFile = file
    if (picture instanceof HTMLImageElement) {
      picture.alt = caption || file
      picture.style.width = width ? `${width}%` : ''
      picture.className = pictureClass(illustration)
    }
    for (const name of ['is-full', CLASS.full]) dom.classList.toggle(name, full)
    // Also clears the old caption and dividers, so what follows can add them from scratch.
    dom.replaceChildren(button, picture)
    if (caption) dom.append(captionOf(caption))
    if (!full) return
    // A full picture ends up as button, divider, picture, caption, divider.
    picture.before(divider('Page break → own page in print'))
    dom.append(divider('Page break'))
  })
}

function captionOf(caption: string): HTMLElement {
  const words = element('p', { className: CLASS.caption })
  // A break goes before each line but the first. An empty first line still leaves a text node, so
  // its break is kept.
  for (const line of caption.split(CAPTION_LINE_BREAK))
    words.append(...(words.hasChildNodes() ? [element('br', {})] : []), line)
  const dom = element('figcaption', {})
  dom.append(words)
  return dom
}

function illustrationPicture(file: string): HTMLImageElement {
  const address = screenUrl(illustrationUrl(file))
  const picture = element('img', { src: address })
  let tries = 0
  function retry(): void {
    // The added `try` makes the address a new one, so the browser loads again. A picture no longer
    // on the page is left as it is, which ends its tries.
    if (picture.isConnected) picture.src = `${address}&try=${tries}`
  }
  picture.onerror = () => {
    // The first error waits 500 ms and loads with `try=1`, the second waits 2000 ms and loads with
    // `try=2`. The third finds no wait and gives up.
    const wait = RETRY_MS[tries++]
    if (wait) return void setTimeout(retry, wait)
    const box = element('div', { className: 'book-illus-missing' })
    picture.replaceWith(box)
    sayWhyMissing(address, illustrationPath(file), (words) => (box.textContent = words))
  }
  return picture
}

/**
 * Calls `say` at once, and a second time if the check finds the file too large, so `say` must
 * replace its earlier words.
 */
function sayWhyMissing(address: string, path: string, say: (words: string) => void): void {
  say(`Picture not found: ${path}`)
  void isTooLarge(address).then((large) => large && say(`Picture too large: ${path}. Use a smaller copy of it.`))
}

export const imageView: NodeViewRenderer = ({ node }) => {
  const dom = document.createElement('img')
  let description = ''
  // While set, these words stand in for the description, which is kept apart so that it can come
  // back.
  let missing: string | undefined
  const describe = () => setAttributes(dom, { alt: missing ?? description, 'data-missing': missing ? '' : null })
  return redrawing(dom, node, ({ src, alt, title, width, size, alone }) => {
    const address = screenUrl(pagePictureUrl(src ?? ''))
    // Compares the attribute, since the `src` property would give the resolved address. If it is
    // unchanged, the picture is not loaded again and a known failure stays shown.
    if (address !== dom.getAttribute('src')) {
      missing = undefined
      dom.src = address
    }
    // Without a description, a picture that fails to load would take up no room and never be noticed.
    dom.onerror = () =>
      sayWhyMissing(address, hasScheme(src) ? src : assetPath(src), (words) => {
        // The size check may answer after the node has moved on to another file. Its words would
        // then describe the wrong picture.
        if (address !== dom.getAttribute('src')) return
        missing = words
        describe()
      })
    description = alt ?? ''
    describe()
    // The first that applies wins: filling a page, then standing alone, then the picture's own
    // title.
    const tip = size === 'page' ? 'Fills its whole page in print' : alone ? 'On a page of its own in print' : title
    setAttributes(dom, { title: tip, width, 'data-alone': alone ? '' : null })
    // A picture that stands alone takes no width from its size, and an earlier one is cleared.
    const step = alone ? undefined : pictureSizeOf(size)
    dom.style.width = step ? `${step.percent}%` : ''
  })
}
