// Guesses where a translation's paragraphs stop pairing with the original's, by their kinds and lengths alone.
import type { Node } from '@tiptap/pm/model'
import { median } from '../../shared/values'
import { isPrivate } from '../editor/model/nodeQueries'

export interface BlockKind {
  kind: string
  length: number
}

const KIND_COST = 3

/** A reviewer's Note is no paragraph too many. */
export const hasPartner = (block: Node | null) => !!block && !isPrivate(block)

export function blockKinds(doc: Node): BlockKind[] {
  const kinds = doc.children.filter(hasPartner).map(({ type, attrs, isTextblock, content, textContent }) => ({
    kind:
      type.name + (typeof attrs.level === 'number' ? attrs.level : '') + (isTextblock && !content.size ? '-empty' : ''),
    length: textContent.length,
  }))
  // An editor that is written in adds one after a last table or picture, for the caret.
  return kinds.at(-1)?.kind === 'paragraph-empty' ? kinds.slice(0, -1) : kinds
}

type Pair = [original: BlockKind, translation: BlockKind]

const ratioOf = ([original, translation]: Pair) => Math.log((translation.length + 1) / (original.length + 1))

/** Pairs the last `count` blocks when `fromEnd`, else the first. */
function pairsOf(original: BlockKind[], translation: BlockKind[], count: number, fromEnd: boolean): Pair[] {
  const taken = (blocks: BlockKind[]) => (fromEnd ? blocks.slice(blocks.length - count) : blocks.slice(0, count))
  const partners = taken(translation)
  return taken(original).map((block, index) => [block, partners[index] ?? block])
}

/** With unequal counts: the place where the extra blocks leave the best fit before and after them. */
export function paragraphMismatchAt(original: BlockKind[], translation: BlockKind[]): number | undefined {
  const count = Math.min(original.length, translation.length)
  const straight = pairsOf(original, translation, count, false)
  if (original.length === translation.length) {
    const at = straight.findIndex(([a, b]) => a.kind !== b.kind)
    return at < 0 ? undefined : at
  }

  const shifted = pairsOf(original, translation, count, true)
  // One language is wordier than another, so lengths are judged against the page's usual ratio.
  const ratios = [...straight, ...shifted].filter(([a, b]) => Math.min(a.length, b.length) >= 20).map(ratioOf)
  const usual = median(ratios)
  function cost([a, b]: Pair): number {
    if (a.kind !== b.kind) return KIND_COST
    return Math.min(1, (a.length + b.length) / 200) * Math.min(KIND_COST, Math.abs(ratioOf([a, b]) - usual))
  }

  // Only differences count: moving the place past a pair trades its shifted cost for its straight one.
  let best = { at: 0, total: 0 }
  let total = 0
  for (const [index, pair] of straight.entries()) {
    total += cost(pair) - cost(shifted[index] ?? pair)
    if (total < best.total - 1e-9) best = { at: index + 1, total }
  }
  return best.at
}
