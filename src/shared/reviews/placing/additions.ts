// What the author has added to the paragraphs that an editor quotes.

import { CONNECTOR_SIGNATURE } from '../../ai/aiApps'
import { cached, groupBy } from '../../values'
import type { Rebased } from '../merge/rebase'
import type { Edit } from '../moves/moves'
import { BREAK, isJoined, linesCut, linesOf, PARAGRAPH_BREAK } from '../text/lines'
import { findPlaces, proseOf, type TextBlock } from '../text/locate'
import { endsSentence } from '../text/sentenceGaps'
import { suggestionEdits, type TextEdit, withoutNewObjects } from '../text/suggestionEdits'

/**
 * The edits of a page with what she has added to each paragraph that they keep, be it at another place. Those that are
 * found by her words quote these, and what was `sent` tells which paragraphs she has joined.
 */
export function additionsTo(blocks: readonly TextBlock[], edits: readonly Edit[], sent: readonly Edit[]) {
  const continuedBy = cached((by: string | undefined) => {
    const [own, ownSent] = [edits, sent].map((all) => all.filter((edit) => edit.by === by)) as [Edit[], Edit[]]
    const continued = quotesParagraphs({ by }) ? continuedLines(blocks, own, ownSent) : new Map<string, string>()
    const kept = linesIn(own.map(({ replace }) => replace))
    // What is left of a longer line has come from nowhere else.
    const isLeft = (line: string) => own.some(({ find }) => find.includes(line) && !linesOf(find).includes(line))
    const isMoving = ([line]: [string, string]) => kept.get(line)?.length === 1 && !isLeft(line)
    return { continued, moving: new Map([...continued].filter(isMoving)) }
  })
  return {
    edits: edits.map((edit) => withOwnLines(edit, continuedBy(edit.by).moving)),
    /** Whether one of them, made at this place, would leave some behind, of which it moves or cuts the rest. */
    areLeftBy(edit: Edit, own: Rebased): boolean {
      const { continued } = continuedBy(edit.by)
      if (edit.movesTo?.length && linesCut(edit).some((line) => continued.has(line))) return true
      return quotesParagraphs(edit) && cutsHerSentence(blocks, edit, own)
    },
  }
}

/** With what she has made of some paragraphs, by their words. Those that she has cut are empty. */
export function withOwnLines(edit: Edit, own: ReadonlyMap<string, string>): Edit {
  if (own.size === 0) return edit
  const withOwn = (text: string) =>
    text
      .split(BREAK)
      .map((line) => own.get(line) ?? line)
      .filter(Boolean)
      .join(PARAGRAPH_BREAK)
  const find = withOwn(edit.find)
  return { ...edit, find, replace: withoutNewObjects(find, withOwn(edit.replace)) }
}

/** An AI app may quote only a part of one. */
const quotesParagraphs = ({ by }: Pick<Edit, 'by'>) => !!by && !by.endsWith(CONNECTOR_SIGNATURE)

const linesIn = (texts: string[]) => groupBy(texts.flatMap(linesOf), (line) => line)

/** By the paragraphs that the edits quote, what she has made of them. */
function continuedLines(blocks: readonly TextBlock[], edits: Edit[], sent: Edit[]): Map<string, string> {
  const quoted = linesIn(edits.map(({ find }) => find))
  const others = [
    ...new Set([...edits, ...sent].flatMap(({ find, lookalikes = [] }) => [...linesOf(find), ...lookalikes])),
  ]
  return new Map(
    [...quoted].flatMap(([line, { length }]): [string, string][] => {
      const [at, second] = length === 1 ? findPlaces(blocks, line) : []
      const own = at && !second && proseOf(blocks).paragraphs.findLast(({ pos }) => pos <= at.from)?.trimmed
      return own && own !== at.original && !isJoined(line, own, others) ? [[line, own]] : []
    }),
  )
}

/** Whether a sentence goes that she has written on, so that only her “said Agnes”, say, would be left of it. */
function cutsHerSentence(blocks: readonly TextBlock[], { find, replace }: Edit, own: Rebased): boolean {
  const leavesPart = (text: string, start: number, edits: TextEdit[]) =>
    edits.some(({ from, to, gone, insert }) => {
      if (insert.trim() || !gone.trim() || !mayStartSentence(gone) || !endsSentence(gone)) return false
      const [first, last] = [start + from + gone.search(/\S/), start + to - (gone.length - gone.trimEnd().length)]
      const before = text.slice(text.lastIndexOf('\n', first - 1) + 1, first)
      const [after = ''] = /.*/.exec(text.slice(last)) ?? []
      return !endsSentence(before) || !mayStartSentence(after)
    })
  const edits = suggestionEdits(own.at.original, own.replace)
  return leavesPart(proseOf(blocks).text, own.at.from, edits) && !leavesPart(find, 0, suggestionEdits(find, replace))
}

const mayStartSentence = (text: string) => !/^[^\p{L}\p{N}]*\p{Ll}/u.test(text)
