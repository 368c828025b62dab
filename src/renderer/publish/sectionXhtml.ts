import type { Attrs } from '@tiptap/pm/model'
import type { BookMeta } from '../../shared/book/details/details'
import { CLASS, classes, PROPERTY } from '../../shared/book/markup'
import { isInContents, type PageKind, readsAsChapter } from '../../shared/book/pages/pages'
import { escapeHtml } from '../../shared/escapeHtml'
import { titleOrUntitled } from '../../shared/publish/bookPackage'
import { sectionClass } from '../editor/look/blockClasses'
import { element } from './element'
import type { IncludedPage } from './includedPages'
import type { BookContext } from './packageOptions'
import { pageXhtml } from './pageXhtml'
import { spreadXhtml } from './spreadXhtml'

const SIDE_CLASSES = { right: CLASS.opensRight, next: CLASS.opensNext, left: CLASS.opensLeft }

// These search XHTML that we wrote, in which "<" and ">" are always those of tags.
const paragraphOf = (name: string) => `<p [^>]*class="(?:[^"]* )?${name}[ "][^>]*>(?:(?!</p>)[^])*</p>`
const COLOPHON = new RegExp(`(?:${paragraphOf(CLASS.bookPublisher)})+`, 'g')
const PROMPT_WITH_LINES = new RegExp(
  `${paragraphOf(CLASS.keepNext)}(?:<div class="${CLASS.writeLine}[^>]*></div>)+`,
  'g',
)

function wrapped(xhtml: string, blocks: RegExp, name: string): string {
  return xhtml.replace(blocks, (found) => element('div', { class: name }, found))
}

function kindAttributes(kind: PageKind): Attrs {
  const type = kind === 'title' ? 'titlepage' : kind === 'contents' ? 'toc' : kind === 'plain' ? 'chapter' : kind
  return { 'epub:type': type, role: isInContents(kind) && `doc-${kind}`, class: sectionClass(kind) }
}

/** Where and how the section begins on paper. The folios count from the `first` one. */
function printAttributes(page: IncludedPage, first: boolean): Attrs {
  const { id, kind, start } = page
  const side = page.spread?.laidOut ? 'left' : page.side
  const own = kindAttributes(kind)
  return {
    id,
    style: start !== undefined && `${PROPERTY.pageStart}: ${start}in`,
    ...own,
    class: classes(own.class, first && CLASS.firstChapter, side && kind !== 'part' && SIDE_CLASSES[side]),
  }
}

function contentOf(page: IncludedPage, book: BookContext): string {
  if (page.spread) return spreadXhtml(page, page.spread, book)
  const content = page.blank ? '' : pageXhtml(page, book)
  if (page.kind === 'plain' && !content) return element('p', { class: CLASS.blank })
  return page.kind === 'title' ? wrapped(content, COLOPHON, CLASS.bookColophon) : content
}

export function sectionXhtml(page: IncludedPage, first: boolean, book: BookContext): string {
  const content = contentOf(page, book)
  if (book.target === 'ebook') return element('section', kindAttributes(page.kind), `\n${content}\n`)
  const head = readsAsChapter(page.kind)
    ? element('span', { class: CLASS.runningTitle }, escapeHtml(page.runningTitle))
    : ''
  return element(
    'section',
    printAttributes(page, first),
    `\n${head}${wrapped(content, PROMPT_WITH_LINES, CLASS.keep)}\n`,
  )
}

/** For a book that has no title page of its own. */
export function titlePageXhtml(meta: BookMeta): string {
  const line = (name: string, text: string) => text && `${element('p', { class: name }, escapeHtml(text))}\n`
  const lines = line(CLASS.bookTitle, titleOrUntitled(meta)) + line(CLASS.bookAuthor, meta.author.trim())
  return element('section', { class: CLASS.titlePage, 'epub:type': 'titlepage' }, `\n${lines}`)
}
