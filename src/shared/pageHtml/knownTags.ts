// The HTML that the schema reads without losing any of it. Everything else in a page is kept as it was written.

import { isVoidTag } from '../elementHtml'

export const TAG = /<(\/?)([a-z][a-z\d-]*)((?:\s+[a-z_:][\w:.-]*(?:\s*=\s*(?:[^\s"'=<>`]+|'[^']*'|"[^"]*"))?)*)\s*\/?>/i
const WHOLE_TAG = new RegExp(`^${TAG.source}$`, 'i')
const ATTRIBUTES = /([^\s=]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|(\S+)))?/g

const KNOWN_ADDRESS = /^((https?|ftps?|mailto|tel|callto|sms|cid|xmpp):|[^a-z]|[a-z\d+.-]+([^a-z+.:-]|$))/i
const ADDRESS_SPACES = /[\0- \xa0\u1680\u180e\u2000-\u2029\u205f\u3000]/g

// For each tag its attributes, and after a colon the properties that its style may set.
const TEXT_BLOCK = 'data-entry :text-align :line-height :margin-left'
const CELL = 'colspan rowspan colwidth align :text-align'
const BLOCK_TAGS = vocabulary({
  p: `${TEXT_BLOCK} data-role`,
  'h1 h2 h3 h4 h5 h6': TEXT_BLOCK,
  'blockquote ul li hr thead tbody tr colgroup': '',
  ol: 'start type',
  pre: 'data-language',
  'table col': ':width :min-width',
  'td th': CELL,
  div: 'data-md-raw data-illus data-pagebreak data-write-line data-note data-by data-role data-color class title',
})
const INLINE_TAGS = vocabulary({
  'strong b em i s del strike u sup sub br': '',
  code: 'class',
  mark: 'data-color :background-color :color',
  span: 'data-field data-md-inline :font-family :font-size :color',
  a: 'href title target rel',
  img: 'src alt title width height data-size data-keep data-alone',
})

function vocabulary(table: Record<string, string>): Map<string, Set<string>> {
  return new Map(
    Object.entries(table).flatMap(([tags, names]) => tags.split(' ').map((tag) => [tag, new Set(names.split(' '))])),
  )
}

export interface Tag {
  name: string
  closes: boolean
  attributes: Map<string, string>
}

/** Undefined for a comment or anything else that is not one tag. */
export function readTag(html: string): Tag | undefined {
  const [, slash, name, rest = ''] = WHOLE_TAG.exec(html) ?? []
  if (!name) return undefined
  const attributes = new Map<string, string>()
  for (const [, key = '', ...values] of rest.matchAll(ATTRIBUTES)) attributes.set(key.toLowerCase(), values.join(''))
  return { name: name.toLowerCase(), closes: slash === '/', attributes }
}

/** Not one that could run a script, which white space in it would not prevent. The editor's links go by this too. */
export function isKnownAddress(href: string | undefined): boolean {
  return Boolean(href && KNOWN_ADDRESS.test(href.replace(ADDRESS_SPACES, '')))
}

export function isKnownPicture(src: string | undefined): boolean {
  return Boolean(src && !/^data:/i.test(src))
}

/** Whether it stands among words, and parts none. */
export function isInlineName(name: string): boolean {
  return INLINE_TAGS.has(name)
}

export function isKnownBlockTag(tag: Tag): boolean {
  return holdsAll(BLOCK_TAGS.get(tag.name), tag) && (tag.name !== 'div' || isOurBlock(tag))
}

export function isKnownInlineTag(tag: Tag): boolean {
  const { name, attributes } = tag
  if (name === 'a' && !isKnownAddress(attributes.get('href'))) return false
  if (name === 'img' && !isKnownPicture(attributes.get('src'))) return false
  if (name === 'code' && !(attributes.get('class') ?? 'language-').startsWith('language-')) return false
  return holdsAll(INLINE_TAGS.get(name), tag)
}

function isOurBlock({ attributes }: Tag): boolean {
  return ['data-md-raw', 'data-illus', 'data-pagebreak', 'data-write-line', 'data-note'].some((name) =>
    attributes.has(name),
  )
}

/** Whether the schema reads this attribute of the tag, or, after a colon, this property of its style. */
export function isKnownOnBlock(tag: string, name: string): boolean {
  return BLOCK_TAGS.get(tag)?.has(name) === true
}

function holdsAll(known: Set<string> | undefined, { attributes }: Tag): boolean {
  if (!known) return false
  const declarations = (attributes.get('style') ?? '').replace(/&#?\w+;/g, '').split(';')
  const properties = declarations.filter((part) => part.trim()).map((part) => `:${part.split(':')[0]?.trim()}`)
  return [...attributes.keys(), ...properties].every((name) => name === 'style' || known.has(name))
}

/**
 * Takes a paragraph's pieces (tags and other things) and returns the indexes of the tags that the schema can read:
 * known, closed and not empty.
 */
export function readableTags(pieces: readonly (Tag | undefined)[]): Set<number> {
  const readable = new Set<number>()
  const openByName = new Map<string, { tag: Tag; index: number }[]>()
  for (const [index, tag] of pieces.entries()) {
    if (!tag) continue
    if (isVoidTag(tag.name)) {
      if (!tag.closes && isKnownInlineTag(tag)) readable.add(index)
    } else if (!tag.closes) {
      const open = openByName.get(tag.name) ?? []
      open.push({ tag, index })
      openByName.set(tag.name, open)
    } else {
      const opening = openByName.get(tag.name)?.pop()
      if (!opening || !isKnownInlineTag(opening.tag)) continue
      const isAtom = opening.tag.attributes.has('data-field') || opening.tag.attributes.has('data-md-inline')
      if (isAtom || index > opening.index + 1) readable.add(opening.index).add(index)
    }
  }
  return readable
}
