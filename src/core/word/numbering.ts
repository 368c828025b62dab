// The numbers that Word writes before headings by itself, such as "Chapter IV."

import { numberInWords, toRoman } from '../../shared/book/numbering/numerals'
import { XmlScanner } from './xml'

interface Level {
  start: number
  format: string
  /** "Chapter %1." */
  text: string
  /** The style whose paragraphs have this level. */
  style?: string
  /** Only the levels above this one make it begin again. 0 for none, as in chapters that count on through the parts. */
  restart?: number
}

interface List {
  levels: Level[]
  /** The last number of each level. */
  counts: (number | undefined)[]
  /** Where the author has made the list begin again, the numbers to begin with. */
  starts: Map<number, number>
}

/** The paragraph's number is the next in its list. Empty where the list has bullets or is unknown. */
export type NumberParagraph = (list: string | undefined, level: number | undefined, style: string | undefined) => string

function numeral(n: number, format: string): string {
  if (format === 'upperRoman') return toRoman(n)
  if (format === 'lowerRoman') return toRoman(n).toLowerCase()
  if (format === 'cardinalText') return numberInWords(n)
  const letter = String.fromCharCode(65 + ((n - 1) % 26))
  if (format === 'upperLetter') return letter
  return format === 'lowerLetter' ? letter.toLowerCase() : String(n)
}

export function readNumbering(text: string): NumberParagraph {
  const xml = new XmlScanner(text)
  const definitions = new Map<string | undefined, Level[]>()
  const lists = new Map<string | undefined, List>()
  const counts = new Map<Level[], List['counts']>()
  let levels: Level[] = []
  let list: string | undefined
  for (const name of xml.inside()) {
    if (name === 'w:abstractNum') {
      levels = []
      definitions.set(xml.attr('w:abstractNumId'), levels)
    } else if (name === 'w:num') list = xml.attr('w:numId')
    else if (name === 'w:abstractNumId') {
      const own = definitions.get(xml.attr('w:val')) ?? []
      // Lists with one definition count on together.
      if (!counts.has(own)) counts.set(own, [])
      lists.set(list, { levels: own, counts: counts.get(own) ?? [], starts: new Map() })
    } else if (name === 'w:lvlOverride') {
      const level = Number(xml.attr('w:ilvl')) || 0
      for (const each of xml.inside())
        if (each === 'w:startOverride') lists.get(list)?.starts.set(level, Number(xml.attr('w:val')) || 0)
    } else if (name === 'w:lvl') levels[Number(xml.attr('w:ilvl')) || 0] = readLevel(xml)
  }

  return (id, level, style) => {
    const { levels = [], counts = [], starts } = lists.get(id) ?? {}
    const at =
      level ??
      Math.max(
        0,
        levels.findIndex((each) => each?.style !== undefined && each.style === style),
      )
    const own = levels[at]
    if (!own || /^(bullet|none)$/.test(own.format)) return ''
    counts[at] = starts?.get(at) ?? (counts[at] ?? own.start - 1) + 1
    starts?.delete(at)
    levels.forEach(({ restart = Infinity }, lower) => {
      if (lower > at && restart > at) counts[lower] = undefined
    })
    return own.text.replace(/%(\d)/g, (_, place) => {
      const { start = 1, format = '' } = levels[place - 1] ?? {}
      return numeral(counts[place - 1] ?? start, format)
    })
  }
}

function readLevel(xml: XmlScanner): Level {
  const level: Level = { start: 1, format: 'decimal', text: '' }
  for (const name of xml.inside()) {
    const value = xml.attr('w:val') ?? ''
    if (name === 'w:start') level.start = Number(value) || 0
    else if (name === 'w:numFmt') level.format = value
    else if (name === 'w:lvlText') level.text = value
    else if (name === 'w:pStyle') level.style = value
    else if (name === 'w:lvlRestart') level.restart = Number(value) || 0
  }
  return level
}
