// Writes a manuscript as editors expect it: Times New Roman 12, double-spaced, with Track Changes switched on.

import { isMostlyRtl } from '../../shared/book/languages'
import { escapeAttribute } from '../../shared/escapeHtml'
import { type DocxBlock, type DocxBook, type DocxRun, type DocxStyle, withoutNonXml } from '../../shared/word/docxBook'
import { createZip } from '../archive/createZip'

/**
 * Builds a .docx as an archive of XML parts, each put together from strings by its own function
 * and gathered in writeDocx. LAYOUT is the table they share: stylesXml turns every entry into a
 * style, and paragraph reads the same entry for the formatting it writes beside the text, so both
 * change together. Within the document, pages become paragraphs and those become runs, with
 * direction settled per paragraph and then per piece of a run. Part names, relationship ids and
 * content types must agree across the functions.
 */
const OOXML = 'http://schemas.openxmlformats.org'
const RELATIONSHIP = `${OOXML}/officeDocument/2006/relationships`
const W = `xmlns:w="${OOXML}/wordprocessingml/2006/main" xmlns:r="${RELATIONSHIP}"`
const DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n'
const DOUBLE_SPACED = 'w:line="480" w:lineRule="auto"'
const PAGE_BREAK = '<w:r><w:br w:type="page"/></w:r>'
/**
 * The other styles are based on Normal, whose first line is indented by 720, so a flush style must
 * say 0 outright.
 */
const FLUSH = 'w:firstLine="0"'
/**
 * Reaches from the first to the last cased letter with no uncased letter, such as a Hebrew or
 * Arabic one, in between, so inner spaces and digits stay with the words. The group makes split
 * keep the matches at odd indexes: a Hebrew word, "Tom Sawyer" and another Hebrew word give three
 * pieces, with the name at index 1.
 */
const LTR_WORDS = /([\p{Ll}\p{Lu}](?:[^\p{Lo}]*[\p{Ll}\p{Lu}])?)/u
const MIRRORED: Record<string, string> = { left: 'right', right: 'left' }

/** Measures are in twentieths of a point, sizes in half points. */
interface Layout {
  id: string
  name: string
  quick?: true
  /**
   * Without it, paragraph writes a space of 0 after the text, and the style inherits the document
   * defaults.
   */
  spacing?: string
  indent: string
  align?: 'center'
  /**
   * Levels count from 0, so "heading 1" has level 0. A size of 28 is 14 points; without one, the
   * default of 12 points holds.
   */
  heading?: { level: number; i?: true; size?: number }
}

const LAYOUT: Record<DocxStyle, Layout> = {
  normal: { id: 'Normal', name: 'Normal', quick: true, indent: 'w:firstLine="720"' },
  h1: {
    id: 'Heading1',
    name: 'heading 1',
    quick: true,
    spacing: 'w:before="1440" w:after="480"',
    indent: FLUSH,
    align: 'center',
    heading: { level: 0, size: 28 },
  },
  h2: {
    id: 'Heading2',
    name: 'heading 2',
    quick: true,
    spacing: 'w:before="240" w:after="240"',
    indent: FLUSH,
    align: 'center',
    heading: { level: 1 },
  },
  h3: { id: 'Heading3', name: 'heading 3', quick: true, indent: FLUSH, heading: { level: 2, i: true } },
  center: { id: 'Centered', name: 'Centered', indent: FLUSH, align: 'center' },
  quote: { id: 'Quote', name: 'Quote', quick: true, indent: `w:left="720" w:right="720" ${FLUSH}` },
  list: { id: 'ListPara', name: 'List Paragraph', indent: 'w:left="720" w:hanging="360"' },
}

function esc(text: string): string {
  return escapeAttribute(withoutNonXml(text))
}

/**
 * Drops falsy parts, so that callers can pass a condition joined to its XML with &&.
 */
function join(...parts: unknown[]): string {
  return parts.filter(Boolean).join('')
}

/**
 * Tests for undefined and not for falsiness, because the outline level 0 of Heading 1 must be
 * written.
 */
function value(name: string, to: string | number | undefined): string {
  return to === undefined ? '' : `<w:${name} w:val="${to}"/>`
}

// Here and below the schema fixes the order of the properties.
function runProperties({ b, i, s, u, sup, sub }: Partial<DocxRun>, heading: Layout['heading'], rtl = false): string {
  // Right-to-left text has its own bold, italics and size.
  const both = (name: string, more = '') => `<w:${name}${more}/>${rtl ? `<w:${name}Cs${more}/>` : ''}`
  const properties = join(
    (b || heading) && both('b'),
    (i || heading?.i) && both('i'),
    s && '<w:strike/>',
    heading?.size && both('sz', ` w:val="${heading.size}"`),
    u && value('u', 'single'),
    sup && value('vertAlign', 'superscript'),
    sub && value('vertAlign', 'subscript'),
    rtl && '<w:rtl/>',
  )
  // A plain run in body text has no properties, and then this is an empty string in place of an
  // empty element.
  return properties && `<w:rPr>${properties}</w:rPr>`
}

function run(one: DocxRun, heading?: Layout['heading'], rtl = false): string {
  if (one.br) return '<w:r><w:br/></w:r>'
  // Splitting gives an empty piece where the text starts or ends with left-to-right words, and
  // such a piece makes no run. Other pieces often begin or end with a space, which xml:space
  // keeps.
  const xml = (text: string, isRtl: boolean) =>
    text && `<w:r>${runProperties(one, heading, isRtl)}<w:t xml:space="preserve">${esc(text)}</w:t></w:r>`
  // Word takes a run's direction from its properties, not from its letters. The odd parts are left to right.
  return rtl
    ? join(...one.text.split(LTR_WORDS).map((text, index) => xml(text, index % 2 === 0)))
    : xml(one.text, false)
}

/** The layout is spelled out beside the style, for the word processors that ignore a file's styles. */
function paragraph({ style, align, pageBreakBefore, runs }: DocxBlock): string {
  const layout = LAYOUT[style]
  // One direction holds for the whole paragraph, judged from its runs joined together, since
  // formatting can cut a sentence into many runs.
  const rtl = isMostlyRtl(runs.map(({ text }) => text).join(''))
  // In a right-to-left paragraph, Word's "left" is where the lines begin.
  const side = align && ((rtl && MIRRORED[align]) || align)
  // The block's own alignment goes before the layout's, and with neither no w:jc is written. An h1
  // without its own is centred; a right-to-left block aligned left gets "right".
  const properties = join(
    style !== 'normal' && value('pStyle', layout.id),
    layout.heading && '<w:keepNext/>',
    rtl && '<w:bidi/>',
    `<w:spacing ${layout.spacing ?? 'w:after="0"'} ${DOUBLE_SPACED}/><w:ind ${layout.indent}/>`,
    // A chapter's number and its title are two headings, which stand together.
    style === 'h1' && '<w:contextualSpacing/>',
    value('jc', align === 'justify' ? 'both' : (side ?? layout.align)),
  )
  const content = runs.map((one) => run(one, layout.heading, rtl)).join('')
  // The break is the paragraph's first run, so it comes before the text but after w:pPr, which
  // must stand first.
  return `<w:p><w:pPr>${properties}</w:pPr>${pageBreakBefore ? PAGE_BREAK : ''}${content}</w:p>`
}

function documentXml({ pages }: DocxBook): string {
  const body = pages.map(({ blocks }, page) => {
    // An empty page has no block to carry its break, so a bare paragraph does, and the page stays
    // blank in the document.
    if (page > 0 && blocks.length === 0) return `<w:p>${PAGE_BREAK}</w:p>`
    // The first block of each later page carries the break, so three filled pages get two. The
    // block is copied, which leaves the caller's book unchanged.
    return blocks.map((block, at) => paragraph(page > 0 && at === 0 ? { ...block, pageBreakBefore: true } : block))
  })
  // The page is 8.5 by 11 inches with margins of one inch, as 1440 twentieths of a point make an
  // inch. rIdHeader must match the id in the relationships that writeDocx lists.
  const section = join(
    '<w:headerReference w:type="default" r:id="rIdHeader"/><w:pgSz w:w="12240" w:h="15840"/>',
    '<w:pgMar w:top="1440" w:right="1440" w:bottom="1440" w:left="1440" w:header="720" w:footer="720" w:gutter="0"/>',
  )
  return `<w:document ${W}><w:body>${body.flat().join('')}<w:sectPr>${section}</w:sectPr></w:body></w:document>`
}

function headerXml({ title, author }: DocxBook): string {
  // The last word of the name: "Jane Doe" and "Dawn" give "Doe / DAWN / " before the page number.
  // A blank author gives an empty string, and the header starts with the title.
  const surname = author.trim().split(/\s+/).at(-1)
  // A field is a row of runs: begin, instruction, separate, last known result, end. The 1 below is
  // that result, which Word replaces with the real page number.
  const fieldChar = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
  return join(
    `<w:hdr ${W}><w:p><w:pPr>${value('jc', 'right')}</w:pPr>`,
    run({ text: `${surname && `${surname} / `}${title.toUpperCase()} / ` }),
    `${fieldChar('begin')}<w:r><w:instrText xml:space="preserve"> PAGE </w:instrText></w:r>`,
    `${fieldChar('separate')}${run({ text: '1' })}${fieldChar('end')}</w:p></w:hdr>`,
  )
}

function styleXml({ id, name, quick, spacing, indent, align, heading }: Layout): string {
  // Normal is the root of the styles: it is the default, and must not be based on itself.
  const isDefault = id === LAYOUT.normal.id
  return join(
    `<w:style w:type="paragraph"${isDefault ? ' w:default="1"' : ''} w:styleId="${id}">${value('name', name)}`,
    !isDefault && value('basedOn', 'Normal'),
    heading && value('next', 'Normal'),
    quick && '<w:qFormat/>',
    '<w:pPr>',
    heading && '<w:keepNext/>',
    spacing && `<w:spacing ${spacing}/>`,
    `<w:ind ${indent}/>${value('jc', align)}${value('outlineLvl', heading?.level)}</w:pPr>`,
    `${runProperties({}, heading)}</w:style>`,
  )
}

/** With the region that Word wants, too: "de-DE" for "de". A stored tag may make no sense. */
function localeOf(language: string): { tag: string; script?: string } {
  try {
    // Adds the likely script and region where the tag has none. The script is returned apart, for
    // languageXml to choose by. A malformed tag makes the constructor throw, which leads to the
    // fallback.
    const { language: base, region, script } = new Intl.Locale(language).maximize()
    return { tag: region ? `${base}-${region}` : base, script }
  } catch {
    return { tag: 'en-US', script: 'Latn' }
  }
}

/** What an editor's spelling check goes by. Word keeps a language each for Western, Asian and right-to-left letters. */
function languageXml(language: string): string {
  const { tag, script = '' } = localeOf(language)
  // For "he" the tag is he-IL and the script Hebr, so Western letters are checked as en-US while
  // w:bidi gets he-IL.
  const western = /^(Latn|Grek|Cyrl)$/.test(script) ? tag : 'en-US'
  return `<w:lang w:val="${western}" w:eastAsia="${tag}" w:bidi="${tag}"/>`
}

function stylesXml(language: string): string {
  const fonts = ['ascii', 'hAnsi', 'cs', 'eastAsia'].map((slot) => `w:${slot}="Times New Roman"`).join(' ')
  return join(
    `<w:styles ${W}><w:docDefaults><w:rPrDefault><w:rPr><w:rFonts ${fonts}/>`,
    `${value('sz', 24)}${value('szCs', 24)}${languageXml(language)}</w:rPr></w:rPrDefault>`,
    `<w:pPrDefault><w:pPr><w:spacing w:after="0" ${DOUBLE_SPACED}/></w:pPr></w:pPrDefault></w:docDefaults>`,
    ...Object.values(LAYOUT).map(styleXml),
    '</w:styles>',
  )
}

function settingsXml(): string {
  // Without compatibilityMode 15, Word opens the file in its compatibility mode.
  return join(
    `<w:settings ${W}><w:trackRevisions/>${value('defaultTabStop', 720)}<w:compat>`,
    '<w:compatSetting w:name="compatibilityMode" w:uri="http://schemas.microsoft.com/office/word" w:val="15"/>',
    '</w:compat></w:settings>',
  )
}

function coreXml({ title, author }: DocxBook): string {
  // Cuts off the milliseconds, so a time ending in 05.678Z ends in 05Z.
  const stamp = new Date().toISOString().replace(/\.\d+Z$/, 'Z')
  return join(
    `<cp:coreProperties xmlns:cp="${OOXML}/package/2006/metadata/core-properties"`,
    ' xmlns:dc="http://purl.org/dc/elements/1.1/" xmlns:dcterms="http://purl.org/dc/terms/"',
    ' xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance">',
    `<dc:title>${esc(title)}</dc:title><dc:creator>${esc(author)}</dc:creator>`,
    ...['created', 'modified'].map((name) => `<dcterms:${name} xsi:type="dcterms:W3CDTF">${stamp}</dcterms:${name}>`),
    '</cp:coreProperties>',
  )
}

function contentTypesXml(): string {
  const ofPackage = 'application/vnd.openxmlformats-package'
  // An override names its part by the full path with a leading slash. Without one, a part counts
  // as plain application/xml by its extension, so a new Word part needs an entry here.
  const wordPart = (name: string, type: string) =>
    `<Override PartName="/word/${name}.xml" ContentType="application/vnd.openxmlformats-officedocument.wordprocessingml.${type}+xml"/>`
  return join(
    `<Types xmlns="${OOXML}/package/2006/content-types">`,
    `<Default Extension="rels" ContentType="${ofPackage}.relationships+xml"/>`,
    '<Default Extension="xml" ContentType="application/xml"/>',
    wordPart('document', 'document.main'),
    wordPart('styles', 'styles'),
    wordPart('header1', 'header'),
    wordPart('settings', 'settings'),
    `<Override PartName="/docProps/core.xml" ContentType="${ofPackage}.core-properties+xml"/></Types>`,
  )
}

/**
 * Targets are relative to the folder of the part that owns the relationships: word/document.xml
 * from the root, but styles.xml from the document.
 */
function relationshipsXml(...list: [id: string, type: string, target: string][]): string {
  const entries = list.map(([id, type, target]) => `<Relationship Id="${id}" Type="${type}" Target="${target}"/>`)
  return `<Relationships xmlns="${OOXML}/package/2006/relationships">${entries.join('')}</Relationships>`
}

export function writeDocx(book: DocxBook, language: string): Promise<Buffer> {
  const parts = {
    '[Content_Types].xml': contentTypesXml(),
    '_rels/.rels': relationshipsXml(
      ['rId1', `${RELATIONSHIP}/officeDocument`, 'word/document.xml'],
      ['rId2', `${OOXML}/package/2006/relationships/metadata/core-properties`, 'docProps/core.xml'],
    ),
    'word/_rels/document.xml.rels': relationshipsXml(
      ['rIdStyles', `${RELATIONSHIP}/styles`, 'styles.xml'],
      ['rIdHeader', `${RELATIONSHIP}/header`, 'header1.xml'],
      ['rIdSettings', `${RELATIONSHIP}/settings`, 'settings.xml'],
    ),
    'docProps/core.xml': coreXml(book),
    'word/settings.xml': settingsXml(),
    'word/styles.xml': stylesXml(language),
    'word/header1.xml': headerXml(book),
    'word/document.xml': documentXml(book),
  }
  // Buffer.from encodes as UTF-8, which is what the declaration before each part promises.
  return createZip(Object.entries(parts).map(([name, xml]) => ({ name, data: Buffer.from(DECLARATION + xml) })))
}
