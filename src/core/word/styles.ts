// The styles of a Word document, each with what it takes over from the styles that it is based on.

import { XmlScanner } from './xml'

export interface Emphasis {
  bold?: boolean
  italic?: boolean
}

/** What may set a title apart from the text: the values of such properties, by their tags. */
export type Look = Readonly<Record<string, string>>

/** Undefined for the side where lines begin, and for justified text. */
export type Align = 'center' | 'right' | undefined

export interface Style extends Emphasis {
  /** 1 to 6, or 0 for body text. */
  heading?: number
  /** The book's title, not a chapter's. */
  title?: boolean
  contents?: boolean
  breakBefore?: boolean
  align?: Align
  look?: Look
  /** Word neither shows nor prints its words. */
  hidden?: boolean
  /** The list in which its paragraphs are numbered. */
  list?: string
}

/** Styles may be based on each other in a circle. */
const MAX_BASES = 16

/** Word's levels begin at 0, and 9 means body text. */
export function levelOfOutline(xml: XmlScanner): number {
  const level = Number(xml.attr('w:val') ?? 9)
  return level < 6 ? level + 1 : 0
}

export function alignAt(xml: XmlScanner): Align {
  const value = xml.attr('w:val')
  return value === 'center' ? value : value === 'right' || value === 'end' ? 'right' : undefined
}

/** Undefined for other properties. */
export function lookAt(xml: XmlScanner, name: string): Look | undefined {
  if (!/^w:(sz|u|color|caps|smallCaps|spacing)$/.test(name)) return undefined
  // Letters may have a spacing, too.
  const value = name === 'w:spacing' ? xml.attr('w:before') : (xml.attr('w:val') ?? 'on')
  return value === undefined ? undefined : { [name]: /^(none|auto|0+|false)$/.test(value) ? '' : value }
}

export function readStyles(text: string): Map<string | undefined, Style> {
  const xml = new XmlScanner(text)
  const own = new Map<string | undefined, Style>()
  const bases = new Map<string | undefined, string | undefined>()
  for (const element of xml.inside()) {
    if (element !== 'w:style') continue
    const id = xml.attr('w:styleId') ?? ''
    const style: Style = {}
    own.set(id, style)
    for (const name of xml.inside()) {
      if (name === 'w:name') Object.assign(style, namedStyle(xml.attr('w:val') ?? ''))
      else if (name === 'w:outlineLvl') style.heading ??= levelOfOutline(xml)
      else if (name === 'w:pageBreakBefore') style.breakBefore = xml.toggled()
      else if (name === 'w:jc') style.align = alignAt(xml)
      else if (name === 'w:numId') style.list = xml.attr('w:val')
      else if (name === 'w:basedOn') bases.set(id, xml.attr('w:val'))
      else if (name === 'w:b') style.bold = xml.toggled()
      else if (name === 'w:i') style.italic = xml.toggled()
      else if (name === 'w:vanish') style.hidden = xml.toggled()
      else if (name.endsWith('Change')) xml.skip()
      else style.look = { ...style.look, ...lookAt(xml, name) }
    }
  }
  const styles = new Map<string | undefined, Style>()
  for (const id of own.keys()) {
    const chain = [id]
    for (let base = bases.get(id); base && chain.length < MAX_BASES; base = bases.get(base)) chain.push(base)
    const inherited = chain.reverse().flatMap((each) => own.get(each) ?? [])
    const look = Object.assign({}, ...inherited.map((style) => style.look))
    styles.set(id, Object.assign({}, ...inherited, { look }))
  }
  return styles
}

/** The id is in the author's language, the name is always English. */
function namedStyle(name: string): Style {
  const [, level] = /^heading ([1-6])$/i.exec(name) ?? []
  if (level) return { heading: Number(level) }
  if (/^title$/i.test(name)) return { title: true }
  // Some templates base it on the title.
  if (/^subtitle$/i.test(name)) return { title: false }
  return /^toc \d$/i.test(name) ? { contents: true } : {}
}
