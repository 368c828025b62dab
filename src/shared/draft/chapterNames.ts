// The name that stands below a heading such as "Chapter One".

import { groupBy } from '../values'
import { endsSentence } from './lines'
import {
  charsBetween,
  isBare,
  isEmpty,
  isHeading,
  isPart,
  isTitle,
  type Manuscript,
  type Paragraph,
} from './manuscript'
import { labelOf } from './titles'

/** Joins "Chapter One" with the "The Dock" under it, or above it where most chapters have their names there. */
export function withNames(manuscript: Manuscript, starts: readonly Paragraph[]): Paragraph[] {
  const named = withNamesBelow(manuscript, starts)
  const { paragraphs, usualGap } = manuscript
  const ends = new Set(named.map(({ body }) => body))
  const placeOf = new Map(paragraphs.map(({ line }, at) => [line, at]))
  const bare = named.filter((head) => isBare(head) && !isPart(head))
  const above = new Map(
    bare.flatMap((head) => {
      const at = placeOf.get(head.line) ?? 0
      const name = paragraphs[at - 1]
      if (!name?.canHead || name.form || !isHeading(name) || ends.has(name.body)) return []
      // The name of a part stands below its own label.
      const isOfPart = at > 1 && isBare(paragraphs[at - 2] as Paragraph)
      return !isOfPart && name.apart > usualGap && name.apart >= head.apart ? [[head, name]] : []
    }),
  )
  // One title may be that of the book or of a part, and a running head comes again.
  const names = new Set([...above.values()].map(({ label }) => label))
  if (names.size < 2 || 2 * above.size <= bare.length) return named
  return named.map((head) => {
    const name = above.get(head)
    return name ? { ...head, line: name.line, apart: name.apart, name: `${name.label} ${name.name}`.trim() } : head
  })
}

function withNamesBelow(manuscript: Manuscript, starts: readonly Paragraph[]): Paragraph[] {
  const { heads, lines, paragraphs } = manuscript
  const byLine = new Map(heads.map((head) => [head.line, head]))
  const nextOf = new Map(starts.map((head, at) => [head, starts[at + 1]]))
  const below = new Map<Paragraph, Paragraph>()
  const rightBelow = ({ body }: Paragraph) => {
    let at = body
    while (isEmpty(lines[at])) at++
    return byLine.get(at)
  }
  for (const head of starts.filter(isBare)) {
    const name = rightBelow(head)
    if (!name || labelOf(name.label)) continue
    // Under "Part One", or on the next page, a title with a text of its own is the first chapter's.
    const isChapterTitle = nextOf.has(name) && charsBetween(manuscript, name.body, nextOf.get(name)?.line) > 0
    if (!(isPart(head) || lines[name.line]?.newPage) || !isChapterTitle) below.set(head, name)
  }
  // In a play, "Scene 1" comes again, and is none.
  const countOf = ({ form }: Paragraph) => form && `${form.word} ${form.value}`
  const counted = groupBy([...below.values()], countOf)
  for (const [head, name] of below) if (name.form && (counted.get(countOf(name))?.length ?? 0) > 1) below.delete(head)
  // Below a label in a look of its own, "London, May 1940" in that of the text belongs to it.
  const isPlain = ({ line }: Paragraph) => lines[line]?.look === 0
  const placeOf = new Map(paragraphs.map(({ line }, at) => [line, at]))
  // Most languages write titles as "Die lange Nacht". Such a line of verse has others below it.
  const isAboveText = ({ line, label }: Paragraph) =>
    !endsSentence(label) && paragraphs[(placeOf.get(line) ?? 0) + 1]?.canHead === false
  const hasSureName = (head: Paragraph) => {
    if (head.name) return true
    const name = below.get(head)
    if (!name || (isPlain(name) && !isPlain(head))) return false
    // In old books, both lines end in a stop.
    const title = head.label.endsWith('.') ? { ...name, label: name.label.replace(/\.$/, '') } : name
    return isTitle(title) || (isHeading(name) && isAboveText(name))
  }
  // Where most chapters have one, or most parts, it may also be a question, or somebody's words. Where few do, it is the
  // story.
  const labels = starts.filter(({ form }) => form?.name === '')
  const bare = groupBy(labels, ({ form }) => form?.word)
  const haveNames = [...bare].flatMap(([word, alike]) => {
    return 2 * alike.filter(hasSureName).length >= alike.length ? [word] : []
  })
  const names = new Map([...below].filter(([head]) => haveNames.includes(head.form?.word)))
  const taken = new Set<Paragraph>()
  return starts.flatMap((head) => {
    if (taken.has(head)) return []
    const name = names.get(head)
    if (!name) return head
    taken.add(name)
    return { ...head, body: name.body, name: `${name.label} ${name.name}`.trim() }
  })
}
