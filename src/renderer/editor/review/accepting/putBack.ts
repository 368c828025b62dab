// Puts a page back to an earlier text while suggestions stand on it.

import type { Editor } from '@tiptap/core'
import { ChangeSet, type TokenEncoder } from '@tiptap/pm/changeset'
import { closeHistory } from '@tiptap/pm/history'
import type { Node } from '@tiptap/pm/model'
import { Mapping, ReplaceStep, StepMap, Transform } from '@tiptap/pm/transform'
import { lcsPairs } from '../../../../shared/reviews/text/lcs'

/** One undo step, in which the caret and the suggestions stay in the words that do not change. */
export function rewritePage({ state, view }: Editor, wanted: Node): void {
  view.dispatch(closeHistory(rewriteAs(state.tr, wanted)))
}

/**
 * What `accepted` began with, once all is taken back that tells its result from `earlier`. The changes that it made,
 * which `earlier` has as well, are left out again.
 */
export function earlierWithout(accepted: Transform, earlier: Node): Node {
  const tr = rewriteAs(new Transform(accepted.doc), earlier)
  const mapping = new Mapping([...accepted.mapping.maps, ...tr.mapping.maps])
  for (const [index, step] of [...accepted.steps.entries()].reverse()) {
    const back = step.invert(accepted.docs[index] as Node).map(mapping.slice(index + 1))
    if (back && !tr.maybeStep(back).failed) mapping.appendMap(back.getMap(), index)
  }
  return tr.doc
}

/** Its default would take a paragraph for the same in bold, or as a heading. */
const EXACTLY: TokenEncoder<string | number> = {
  encodeCharacter: (char, marks) => (marks.length > 0 ? `${char} ${JSON.stringify(marks)}` : char),
  encodeNodeStart: ({ type, attrs, marks }) => JSON.stringify([type.name, attrs, marks]),
  encodeNodeEnd: ({ type }) => type.name,
  compareTokens: (a, b) => a === b,
}

function rewriteAs<T extends Transform>(tr: T, wanted: Node): T {
  const { changes } = ChangeSet.create(tr.doc, undefined, EXACTLY).addSteps(wanted, changedBlocks(tr.doc, wanted), null)
  for (const { fromA, toA, fromB, toB } of changes.toReversed())
    tr.maybeStep(new ReplaceStep(fromA, toA, wanted.slice(fromB, toB)))
  return tr.doc.eq(wanted) ? tr : tr.replaceWith(0, tr.doc.content.size, wanted.content)
}

/** From the first to the last. The comparison of letters gives up on a long stretch, with changes at both its ends. */
function changedBlocks(before: Node, after: Node): StepMap[] {
  const keysOf = (doc: Node) => doc.children.map((block) => JSON.stringify(block))
  const sizeOf = (blocks: Node[]) => blocks.reduce((size, { nodeSize }) => size + nodeSize, 0)
  const maps: StepMap[] = []
  let [a, b, start] = [0, 0, 0]
  for (const [i, j] of [...lcsPairs(keysOf(before), keysOf(after)), [before.childCount, after.childCount] as const]) {
    const [gone, come] = [sizeOf(before.children.slice(a, i)), sizeOf(after.children.slice(b, j))]
    if (gone + come > 0) maps.push(new StepMap([start, gone, come]))
    start += come + (after.maybeChild(j)?.nodeSize ?? 0)
    ;[a, b] = [i + 1, j + 1]
  }
  return maps
}
