// What a picture file is, by its bytes. Its name proves nothing: a book may come from a stranger.

export const PICTURE_KINDS = {
  png: { mediaType: 'image/png', extensions: ['.png'] },
  jpeg: { mediaType: 'image/jpeg', extensions: ['.jpg', '.jpeg'] },
  gif: { mediaType: 'image/gif', extensions: ['.gif'] },
  webp: { mediaType: 'image/webp', extensions: ['.webp'] },
  svg: { mediaType: 'image/svg+xml', extensions: ['.svg'] },
} satisfies Record<string, { mediaType: string; extensions: string[] }>

export type PictureKind = keyof typeof PICTURE_KINDS

/** Room for the comments and declarations that drawing programs put before an SVG's root element. */
const HEAD_BYTES = 16 * 1024

const SIGNATURE_BYTES = 16
const SIGNATURES: [PictureKind, RegExp][] = [
  ['png', /^\x89PNG\r\n/],
  ['jpeg', /^\xff\xd8\xff/],
  ['gif', /^GIF8[79]a/],
  ['webp', /^RIFF.{4}WEBP/s],
]

/** One item of what may precede the root element: BOM, space, instruction, comment or doctype. */
const PROLOG_ITEM = /\xef\xbb\xbf|\s+|<\?.*?\?>|<!--.*?-->|<!DOCTYPE[^[>]*(?:\[.*?\]\s*)?>/gsy

/** Undefined for bytes that are no picture of a kind that a book can hold. */
export function pictureKindOf(bytes: Uint8Array): PictureKind | undefined {
  const head = (length: number) => String.fromCharCode(...bytes.subarray(0, length))
  const signed = SIGNATURES.find(([, signature]) => signature.test(head(SIGNATURE_BYTES)))
  // A book has many photos, and the longer head takes milliseconds.
  return signed?.[0] ?? (/^<([\w.-]+:)?svg[\s/>]/.test(head(HEAD_BYTES).replace(PROLOG_ITEM, '')) ? 'svg' : undefined)
}

const ACTIVE_ELEMENT = /<([^\s<>:]+:)?(script|handler|iframe|embed|object)[\s/>]/i
/** Declarations with which a file could spell out a script that no search of its text finds. */
const ACTIVE_DECLARATION =
  /<!ATTLIST|<!ENTITY\s+(%|\S+\s+("[^"]*&|'[^']*&))|<\?xml-stylesheet((?!\?>|<\?xml-stylesheet).)*(xsl|\/xml)/s
/** An address made of entities. Drawing programs use those elsewhere: for namespaces and styles. */
const SPELT_ADDRESS = /\s([\w-]+:)?(href|values|to|from|by)\s*=\s*["'][^"'<]*&(?!#|(amp|lt|gt|quot|apos);)/
const TAG = /<[^\s<>!?/]+(?:\s+[^\s<>=]+\s*=\s*(?:"[^"<]*"|'[^'<]*'))+/g
const ATTRIBUTE = /\s([^\s=]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g

function isScriptAddress(value: string): boolean {
  const decoded = value.replace(/&#(x?)([\da-f]+);/gi, (_, hex, digits) =>
    String.fromCharCode(Number.parseInt(digits, hex ? 16 : 10)),
  )
  return /(^|;)(javascript:|data:text\/html)/i.test(decoded.replace(/\s/g, ''))
}

/** Whether an SVG has a script, an event handler or a `javascript:` address. Words in its text do not count. */
export function svgHasScript(svg: string): boolean {
  if ([ACTIVE_ELEMENT, ACTIVE_DECLARATION, SPELT_ADDRESS].some((active) => active.test(svg))) return true
  return (svg.match(TAG) ?? []).some((tag) =>
    [...tag.matchAll(ATTRIBUTE)].some(
      ([, name = '', double, single]) => /^on/i.test(name) || isScriptAddress(double ?? single ?? ''),
    ),
  )
}
