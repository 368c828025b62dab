// The XML documents of an EPUB 3 file. Paths go from its OEBPS folder.

import { type BookMeta, kindleDescription } from '../../shared/book/details/details'
import { isRtl, type LanguageCode, languageBase } from '../../shared/book/languages'
import { CLASS, NAV_ID } from '../../shared/book/markup'
import type { PageKind } from '../../shared/book/pages/pages'
import { encodePath } from '../../shared/book/pictures/assetUrl'
import { lines } from '../../shared/bookStyleCss/rules'
import { escapeAttribute, escapeHtml } from '../../shared/escapeHtml'
import { keyOf } from '../../shared/values'
import type { Picture } from './pictures'

export const STYLESHEET = 'styles/book.css'
export const NAV = 'nav.xhtml'
export const NCX = 'toc.ncx'
export const OPF = 'content.opf'

const XML = '<?xml version="1.0" encoding="UTF-8"?>'
const XHTML_TYPE = 'application/xhtml+xml'

/**
 * Lies outside OEBPS, so its path to the package document starts from the root of the archive.
 */
export const CONTAINER = `${XML}
<container version="1.0" xmlns="urn:oasis:names:tc:opendocument:xmlns:container">
<rootfiles>
<rootfile full-path="OEBPS/${OPF}" media-type="application/oebps-package+xml"/>
</rootfiles>
</container>
`

/**
 * The id serves as file name, manifest id and spine reference at once, so it must be unique in the
 * book and fit for all three.
 */
export interface EbookPage {
  id: string
  title: string
  kind: PageKind
}

/**
 * `title` and `language` are the final values, with fallbacks applied, while those in `meta` may
 * be empty. `listed` needs at least one page, because the first is where the text starts.
 */
export interface Ebook {
  meta: BookMeta
  identifier: string
  title: string
  language: string
  /** The title page that was made for a book without one. */
  madeTitlePage?: EbookPage
  sections: EbookPage[]
  /** What the navigation lists. */
  listed: EbookPage[]
  pictures: Picture[]
}

/**
 * The id ch001 gives text/ch001.xhtml, a path that is right from documents lying directly in
 * OEBPS.
 */
export function pageHref({ id }: EbookPage): string {
  return `text/${id}.xhtml`
}

function ownPage({ sections }: Ebook, kind: PageKind): EbookPage | undefined {
  return sections.find((section) => section.kind === kind)
}

/**
 * Undefined if the book has neither kind of title page, a case that the landmarks and the spine
 * both have to bear.
 */
function titlePageOf(book: Ebook): EbookPage | undefined {
  return book.madeTitlePage ?? ownPage(book, 'title')
}

/**
 * Title and language are escaped here. The body, stylesheet path and class go in as they are, so
 * the caller must pass well-formed XHTML and plain attribute text.
 */
export function xhtmlPage(
  title: string,
  language: string,
  body: string,
  stylesheet: string,
  bodyClass?: string,
): string {
  const lang = escapeAttribute(language)
  return `${XML}
<!DOCTYPE html>
<html xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops" lang="${lang}" xml:lang="${lang}"${isRtl(language) ? ' dir="rtl"' : ''}>
<head>
<meta charset="UTF-8"/>
<title>${escapeHtml(title)}</title>
<link rel="stylesheet" type="text/css" href="${stylesheet}"/>
</head>
<body${bodyClass ? ` class="${bodyClass}"` : ''}>
${body}
</body>
</html>
`
}

export function navDocument(book: Ebook): string {
  const labels = ebookLabels(book.language)
  // Parts differ from chapters only by a class: the list is flat, and chapters are not nested
  // under their part.
  const entry = (page: EbookPage) =>
    `<li${page.kind === 'part' ? ` class="${CLASS.tocPart}"` : ''}><a href="${pageHref(page)}">${escapeHtml(page.title)}</a></li>`
  // A place the book has no page for leads to the navigation document itself, so the contents
  // landmark works in a book without a contents page.
  const landmark = (type: string, page: EbookPage | undefined, label: string) =>
    `<li><a epub:type="${type}" href="${page ? pageHref(page) : NAV}">${label}</a></li>`
  const body = `<nav epub:type="toc" id="${NAV_ID}" role="doc-toc">
<h1>${labels.contents}</h1>
<ol>
${lines(...book.listed.map(entry))}
</ol>
</nav>
<nav epub:type="landmarks" id="landmarks" hidden="hidden">
<ol>
${landmark('titlepage', titlePageOf(book), labels.titlePage)}
${landmark('toc', ownPage(book, 'contents'), labels.contents)}
${landmark('bodymatter', book.listed[0], labels.start)}
</ol>
</nav>`
  // This document lies beside the styles folder, so the path needs no step up as it does for the
  // pages in text/.
  return xhtmlPage(labels.contents, book.language, body, STYLESHEET)
}

/** The contents once more, for older readers. */
export function ncxDocument({ identifier, title, language, listed }: Ebook): string {
  // Numbers start at 1 and follow the list, so the first page is nav1 with play order 1.
  const point = (page: EbookPage, index: number) =>
    `<navPoint id="nav${index + 1}" playOrder="${index + 1}"><navLabel><text>${escapeHtml(page.title)}</text></navLabel><content src="${pageHref(page)}"/></navPoint>`
  // The uid has to equal the identifier in the package document, so both come from the same field.
  // The depth is 1 because the list has no nesting.
  return `${XML}
<ncx xmlns="http://www.daisy.org/z3986/2005/ncx/" version="2005-1" xml:lang="${escapeAttribute(language)}">
<head>
<meta name="dtb:uid" content="${escapeAttribute(identifier)}"/>
<meta name="dtb:depth" content="1"/>
<meta name="dtb:totalPageCount" content="0"/>
<meta name="dtb:maxPageNumber" content="0"/>
</head>
<docTitle><text>${escapeHtml(title)}</text></docTitle>
<navMap>
${lines(...listed.map(point))}
</navMap>
</ncx>
`
}

function metadata({ meta, identifier, title, language, pictures }: Ebook, now: Date): string {
  // A blank text gives an empty string and no element, so details left open do not leave empty
  // tags behind.
  const dc = (name: string, text = '', id?: string) =>
    text.trim() && `<dc:${name}${id ? ` id="${id}"` : ''}>${escapeHtml(text.trim())}</dc:${name}>`
  // Kept in a variable because the role line refers to #translator and may be written only when
  // that element is.
  const translator = dc('contributor', meta.translator, 'translator')
  // The time loses its fraction, 05:06:07.890Z becoming 05:06:07Z, since EPUB wants whole seconds.
  // The cover line names a manifest id, so it is written only if the cover is among the pictures
  // that were carried.
  return lines(
    dc('identifier', identifier, 'book-id'),
    dc('title', title, 'book-title'),
    dc('creator', meta.author, 'author'),
    translator,
    translator && '<meta refines="#translator" property="role" scheme="marc:relators">trl</meta>',
    dc('language', language),
    `<meta property="dcterms:modified">${now.toISOString().replace(/\.\d+/, '')}</meta>`,
    pictures.some(({ path }) => path === meta.cover) && '<meta name="cover" content="cover-image"/>',
    dc('publisher', meta.publisher),
    dc('description', kindleDescription(meta)),
  )
}

/**
 * Each file in OEBPS must be declared here, apart from the package document itself; a new kind of
 * entry in the archive needs an item too.
 */
function manifest({ meta, madeTitlePage, sections, pictures }: Ebook): string {
  const item = (id: string, href: string, type: string, properties?: string) =>
    `<item id="${id}" href="${href}" media-type="${type}"${properties ? ` properties="${properties}"` : ''}/>`
  const pageItem = (page: EbookPage) => item(page.id, pageHref(page), XHTML_TYPE)
  return lines(
    item('nav', NAV, XHTML_TYPE, 'nav'),
    item('ncx', NCX, 'application/x-dtbncx+xml'),
    item('css', STYLESHEET, 'text/css'),
    madeTitlePage && pageItem(madeTitlePage),
    ...sections.map(pageItem),
    ...pictures.map(({ path, name, mediaType }, index) => {
      // Compared by `path`, the name in the book folder, because `name` may have been changed for
      // the e-book. The cover takes the fixed id that the metadata points to.
      const cover = path === meta.cover ? 'cover-image' : undefined
      return item(cover ?? `img${index + 1}`, encodePath(name), mediaType, cover)
    }),
  )
}

export function packageDocument(book: Ebook, now: Date): string {
  const { language, madeTitlePage, sections } = book
  // The navigation is read as a page only in a book that has no contents of its own.
  const nav = !ownPage(book, 'contents') && 'nav'
  // Puts the navigation right after the title page: title, nav, ch001 with a made one, or ch001,
  // ch002, nav when ch002 is the book's own. With no title page at all, the empty first slot
  // equals the undefined result of `titlePageOf`, so the navigation leads. Missing ids and a false
  // `nav` yield no itemref below.
  const order = [madeTitlePage, ...sections].flatMap((page) => [page?.id, page === titlePageOf(book) && nav])
  return `${XML}
<package xmlns="http://www.idpf.org/2007/opf" version="3.0" unique-identifier="book-id" xml:lang="${escapeAttribute(language)}">
<metadata xmlns:dc="http://purl.org/dc/elements/1.1/">
${metadata(book, now)}
</metadata>
<manifest>
${manifest(book)}
</manifest>
<spine toc="ncx"${isRtl(language) ? ' page-progression-direction="rtl"' : ''}>
${lines(...order.map((id) => id && `<itemref idref="${id}"/>`))}
</spine>
</package>
`
}

interface EbookLabels {
  contents: string
  titlePage: string
  start: string
}

/**
 * These words are put into the markup without escaping, so an entry must not contain an ampersand
 * or an angle bracket.
 */
const LABELS: Record<LanguageCode, EbookLabels> = {
  en: { contents: 'Contents', titlePage: 'Title Page', start: 'Start of Content' },
  es: { contents: 'Índice', titlePage: 'Portada', start: 'Inicio del texto' },
  fr: { contents: 'Table des matières', titlePage: 'Page de titre', start: 'Début du texte' },
  de: { contents: 'Inhalt', titlePage: 'Titelseite', start: 'Textbeginn' },
  it: { contents: 'Indice', titlePage: 'Frontespizio', start: 'Inizio del testo' },
  pt: { contents: 'Sumário', titlePage: 'Folha de rosto', start: 'Início do texto' },
  nl: { contents: 'Inhoud', titlePage: 'Titelpagina', start: 'Begin van de tekst' },
  he: { contents: 'תוכן העניינים', titlePage: 'שער', start: 'תחילת הטקסט' },
  ja: { contents: '目次', titlePage: '扉', start: '本文' },
}

/** What a reader's Go To menu calls these places. */
function ebookLabels(language: string): EbookLabels {
  // Without the fallback, a book in a language outside the table would have no labels and
  // `navDocument` would fail on them.
  return LABELS[keyOf(LABELS, languageBase(language)) ?? 'en']
}
