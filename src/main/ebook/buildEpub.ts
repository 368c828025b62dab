/*
 * Turns a book package into the bytes of an EPUB file. Sections get ids by their place, the
 * navigation list is picked from them, and everything is gathered in one `Ebook` record that the
 * navigation and package documents are written from. Pictures must be read before any page is
 * made, because links in pages and stylesheet are rewritten to the names the pictures received.
 * What need not stop the book is returned as warnings; a book with neither a chapter nor a plain
 * page is refused.
 */
import { createZip } from '../../core/archive/createZip'
import type { ZipEntry } from '../../core/archive/zipFormat'
import { pageLanguage } from '../../shared/book/languages'
import { CLASS, frontClass } from '../../shared/book/markup'
import { ebookPageId, isFrontKind, isInContents } from '../../shared/book/pages/pages'
import { hasPictureName } from '../../shared/book/pictures/pictures'
import { refuse } from '../../shared/errors'
import { type BookPackage, titleOrUntitled } from '../../shared/publish/bookPackage'
import { xmlSafe } from '../../shared/publish/xmlSafe'
import {
  CONTAINER,
  type Ebook,
  type EbookPage,
  NAV,
  NCX,
  navDocument,
  ncxDocument,
  OPF,
  packageDocument,
  pageHref,
  STYLESHEET,
  xhtmlPage,
} from './epubDocuments'
import { pictureRenamer, readPictures } from './pictures'

/** Where a book opens without a title, as a picture book of plain pages does, it is listed there under its own. */
function listedSections(sections: EbookPage[], title: string): EbookPage[] {
  if (sections.length === 0) refuse('This book has no chapters to publish.')
  const [first, ...others] = sections.filter(({ kind }) => isInContents(kind))
  const plain = sections.find(({ kind }) => kind === 'plain')
  const hasChapter = sections.some(({ kind }) => kind === 'chapter')
  // The first section fit for the contents opens the list if the book has a chapter or a plain
  // page. Failing that, the first plain page does, with its own title blanked so that the book's
  // is used. A lone prologue has neither and is refused.
  const opening = first && (hasChapter || plain) ? first : plain && { ...plain, title: '' }
  if (!opening) refuse('This book has no chapters to publish (only front matter).')
  // Later sections without a title drop out, but the opening never does: '', 'Ebb', '' in a book
  // called Tides gives Tides, Ebb.
  return [{ ...opening, title: opening.title || title }, ...others.filter(({ title }) => title)]
}

export async function buildEpub(
  folder: string,
  { meta, titlePage, chapters, css, images }: BookPackage,
  bookId: string,
  now: Date,
): Promise<{ data: Buffer; warnings: string[] }> {
  const title = titleOrUntitled(meta)
  const language = pageLanguage(meta.language)
  const sections = chapters.map((section, place) => ({ ...section, id: ebookPageId(place) }))
  // Done before the pictures are read, so a book that cannot be published fails without that work.
  const listed = listedSections(sections, title)

  const warnings: string[] = []
  const warn = (sentence: string) => void warnings.push(sentence)
  if (!meta.author.trim()) warn('No author name is set. KDP asks for one when you upload.')
  const hasCover = hasPictureName(meta.cover)
  if (!hasCover)
    warn(
      'No cover image is set (Book Details, or Create Thumbnail on the Cover). KDP asks for the cover separately anyway.',
    )
  // The cover may be in `images` already; it is still carried once.
  const pictures = await readPictures(folder, hasCover ? [...images, meta.cover] : images, warn)

  const madeTitlePage = titlePage ? { id: 'title', title, kind: 'title' as const, xhtml: titlePage } : undefined
  const book: Ebook = {
    meta,
    identifier: `urn:uuid:${bookId}`,
    title,
    language,
    madeTitlePage,
    sections,
    listed,
    pictures,
  }
  const renamePictures = pictureRenamer(pictures)
  // Every generated document, page and stylesheet passes through here, so `xmlSafe` is applied in
  // one place.
  const text = (name: string, content: string): ZipEntry => ({
    name: `OEBPS/${name}`,
    data: Buffer.from(xmlSafe(content)),
  })
  // An untitled section takes the book's title for its head. Pages lie in text/, hence the step up
  // to the stylesheet.
  const page = (section: EbookPage & { xhtml: string }, bodyClass?: string) =>
    text(
      pageHref(section),
      xhtmlPage(section.title || title, language, renamePictures.inPage(section.xhtml), `../${STYLESHEET}`, bodyClass),
    )

  // Pictures are stored uncompressed, as PNG and JPEG would hardly shrink. A prologue is a front
  // kind but gets no body class, unlike the other front pages.
  const entries: ZipEntry[] = [
    // The EPUB format requires this entry to be first and uncompressed.
    { name: 'mimetype', data: Buffer.from('application/epub+zip'), store: true },
    { name: 'META-INF/container.xml', data: Buffer.from(CONTAINER) },
    text(STYLESHEET, renamePictures.inStylesheet(css)),
    ...pictures.map(({ name, data }) => ({ name: `OEBPS/${name}`, data, store: true })),
    ...(madeTitlePage ? [page(madeTitlePage, CLASS.titlePage)] : []),
    ...sections.map((section) =>
      page(section, isFrontKind(section.kind) && section.kind !== 'prologue' ? frontClass(section.kind) : undefined),
    ),
    text(NAV, navDocument(book)),
    text(NCX, ncxDocument(book)),
    text(OPF, packageDocument(book, now)),
  ]
  return { data: await createZip(entries, now), warnings }
}
