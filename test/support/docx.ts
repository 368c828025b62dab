// Small Word files, written as the XML that shows the point.

import { createZip } from '../../src/core/archive/createZip'
import type { FileTree } from './tempFolder'

/**
 * Nothing is escaped, so text with an ampersand or an angle bracket must come already escaped.
 * Without the `preserve` mark, spaces at the ends of a run could be lost.
 */
export const run = (text: string, properties = '') =>
  `<w:r><w:rPr>${properties}</w:rPr><w:t xml:space="preserve">${text}</w:t></w:r>`

/** `content` is plain text, or the XML of runs. */
export const paragraph = (content: string, properties = '') =>
  `<w:p><w:pPr>${properties}</w:pPr>${content.startsWith('<') ? content : run(content)}</w:p>`

/**
 * The style's id does not say "heading" in English. A reader has to look it up in the styles part,
 * where its name is "heading 1". Only levels 1 and 2 are defined there.
 */
export const heading = (text: string, level = 1) => paragraph(text, `<w:pStyle w:val="berschrift${level}"/>`)

/**
 * This is a run, so it belongs inside a paragraph. `paragraph(PAGE_BREAK)` takes it as XML because
 * it starts with an angle bracket.
 */
export const PAGE_BREAK = '<w:r><w:br w:type="page"/></w:r>'

/** Shows `word/media/<file>`. */
export const drawing = (file: string, inches = 4.5, alt = '') =>
  `<w:r><w:drawing><wp:inline><wp:extent cx="${inches * 914400}"/><wp:docPr name="Picture 1" descr="${alt}"/><pic:cNvPr name="${file}"/><a:blip r:embed="${file}"/></wp:inline></w:drawing></w:r>`

/** No more of a PNG than its header. */
export function pngHeader(width: number, height = 100): Buffer {
  // The last eight bytes are blank and get filled below: the width at offset 16 and the height at
  // 20, both big-endian as PNG has them. The buffer ends there, with no picture data.
  const bytes = Buffer.from('89504e470d0a1a0a0000000d494844520000000000000000', 'hex')
  bytes.writeUInt32BE(width, 16)
  bytes.writeUInt32BE(height, 20)
  return bytes
}

/**
 * Two of these need more than a look at the paragraph or run: "Opening" starts a new page through
 * its style alone, and "Thought" is italic only through the style it is based on.
 */
const STYLES = `<w:styles xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main">
  <w:style w:type="paragraph" w:styleId="berschrift1"><w:name w:val="heading 1"/></w:style>
  <w:style w:type="paragraph" w:styleId="berschrift2"><w:name w:val="heading 2"/></w:style>
  <w:style w:type="paragraph" w:styleId="Verzeichnis1"><w:name w:val="toc 1"/></w:style>
  <w:style w:type="paragraph" w:styleId="Opening"><w:name w:val="Opening"/><w:pPr><w:pageBreakBefore/></w:pPr></w:style>
  <w:style w:type="character" w:styleId="Emphasis"><w:name w:val="Emphasis"/><w:rPr><w:i/></w:rPr></w:style>
  <w:style w:type="character" w:styleId="Thought"><w:name w:val="Thought"/><w:basedOn w:val="Emphasis"/></w:style>
</w:styles>`

const RELATIONSHIP = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'

/**
 * `docx` uses a picture's file name as its relationship id, which is how `drawing` can refer to a
 * picture by that name.
 */
function relationships(list: [id: string, kind: string, target: string][]): string {
  const entries = list.map(
    ([id, kind, to]) => `<Relationship Id="${id}" Type="${RELATIONSHIP}/${kind}" Target="${to}"/>`,
  )
  return `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${entries.join('')}</Relationships>`
}

/**
 * `main` renames the main part, and its relationships file is renamed with it. With another name,
 * a reader finds the text only by following the package's relationships.
 */
export function docx(
  body: string | string[],
  { media = {} as FileTree, main = 'document.xml', title = '', more = {} as FileTree } = {},
) {
  // Later entries win: `more` can replace the styles or any other part above it, and the files of
  // `media` go over `more`.
  const parts: FileTree = {
    '_rels/.rels': relationships([['main', 'officeDocument', `word/${main}`]]),
    [`word/${main}`]: `<?xml version="1.0"?><w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body>${[body].flat().join('')}</w:body></w:document>`,
    [`word/_rels/${main}.rels`]: relationships(Object.keys(media).map((file) => [file, 'image', `media/${file}`])),
    'word/styles.xml': STYLES,
    'docProps/core.xml': `<cp:coreProperties><dc:title>${title}</dc:title></cp:coreProperties>`,
    ...more,
    ...Object.fromEntries(Object.entries(media).map(([file, data]) => [`word/media/${file}`, data])),
  }
  // Text becomes UTF-8 here and buffers are copied, so both kinds of part take the same way.
  return createZip(Object.entries(parts).map(([name, data]) => ({ name, data: Buffer.from(data) })))
}
