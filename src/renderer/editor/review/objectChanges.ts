// A review carries no pictures, fields or rules. Those that its changes of words would lose stay, and what else the editor
// did with them is told.

import type { Node } from '@tiptap/pm/model'
import { CAPTION_LINE_BREAK, parseIllustration } from '../../../shared/book/text/illustrations'
import { alignedStretches } from '../../../shared/reviews/align'
import {
  LONGEST_QUOTE,
  NAMELESS_OBJECT,
  pictureSaid,
  placeAfter,
  placeWithin,
  quote,
} from '../../../shared/reviews/byHand'
import { isWordless } from '../../../shared/reviews/pageEdits'
import type { ReviewDraft } from '../../../shared/reviews/review'
import { linesOf, withOldObjects } from '../../../shared/reviews/suggestionEdits'
import { groupBy } from '../../../shared/values'
import { is } from '../model/nodeQueries'
import { isStruck } from './pageParagraphs'
import { type PageBlock, textBlocksOf, textWithObjects, wordsAmong } from './textBlocks'

/** A paragraph or an object, in the order of reading. */
interface Item {
  key: string
  object?: Node
  /** Of an object. */
  where?: string
}

/** `made` is the base with the editor's changes of words. */
export function objectChanges(page: string, base: Node, returned: Node, made: Node, sender: string): string[] {
  if (!hasObjects(base) && !hasObjects(returned)) return []
  const [was, now] = [itemsOf(base), itemsOf(returned)]
  const keysOf = (items: Item[]) => items.map(({ key }) => key)
  const sentences: string[] = []
  const changed = new Set<Item>()
  function tell({ object, where }: Item, did: string): void {
    if (object) sentences.push(`On “${page}”, ${where}, ${sender} ${did} ${describe(object)}.`)
  }

  for (const { kind, gone, came } of alignedStretches(keysOf(was), keysOf(now))) {
    if (kind === 'same') continue
    const lost = was.slice(...gone).filter(({ object }) => object)
    for (const item of now.slice(...came).filter(({ object }) => object)) {
      const old = lost.findIndex(({ object }) => object?.type === item.object?.type)
      if (old >= 0) lost.splice(old, 1)
      if (old >= 0 || item.object?.isBlock) tell(item, old >= 0 ? 'changed' : 'added')
      if (old >= 0) changed.add(item)
    }
    for (const item of lost) if (item.object?.isBlock) tell(item, 'removed')
  }
  // A picture in a paragraph may have come from elsewhere with its words.
  const standing = keysOf(itemsOf(made))
  for (const item of now.filter(({ object }) => object?.isInline)) {
    const place = standing.indexOf(item.key)
    if (place >= 0) standing.splice(place, 1)
    else if (!changed.has(item)) tell(item, 'added')
  }
  return sentences
}

type Edit = ReviewDraft['edits'][number]

/** By itself, an object cannot go elsewhere. What `made` has lost though the editor still has it stays where it was. */
export function keepingObjects(edits: Edit[], base: Node, returned: Node, made: Node): Edit[] {
  const [was, now, has] = [heldIn(base), heldIn(returned), heldIn(made)]
  const count = (held: typeof was, key: string) => held.get(key)?.length ?? 0
  const isLost = (key: string) => count(has, key) < Math.min(count(was, key), count(now, key))
  const holders = textBlocksOf(base).filter(({ node }) => heldBy(node).some(isLost))
  if (holders.length === 0) return edits
  const paragraphs = new Map(holders.map(({ text, node }) => [text.trim(), node]))
  return edits.flatMap((edit) => {
    const held = linesOf(edit.find).flatMap((line) => paragraphs.get(line) ?? [])
    // The line breaks of a verse that goes elsewhere go with its words.
    const isVerse = held.some(({ children }) => children.some((child) => is(child, 'hardBreak')))
    if (edit.comment || held.length === 0 || (isVerse && !edit.replace)) return edit
    const replace = withOldObjects(edit)
    return replace === edit.find ? [] : { ...edit, replace }
  })
}

function heldIn(doc: Node) {
  return groupBy(
    textBlocksOf(doc).flatMap(({ node }) => heldBy(node)),
    (key) => key,
  )
}

/** The pictures, fields, footnotes and line breaks of a paragraph. */
function heldBy({ children }: Node): string[] {
  return children.flatMap((child) => (child.isText ? [] : keyOf(child)))
}

function keyOf({ type, attrs }: Node): string {
  return `\0${type.name}${JSON.stringify(attrs)}`
}

/** Whether it has fewer line breaks, fields or footnotes. They have no names by which to tell of them. */
export function lacksObjects(doc: Node, wanted: Node): boolean {
  const [has, needs] = [namelessObjects(doc), namelessObjects(wanted)]
  return [...needs].some(([key, { length }]) => length > (has.get(key)?.length ?? 0))
}

/** Objects stay where they were, or go with the words around them, which may have gone to several places. */
export function strayObjects(page: string, base: Node, returned: Node, made: Node, sender: string): string[] {
  const [was, now] = [heldIn(base), heldIn(returned)]
  const withObjects = ({ node }: PageBlock) => spelled(node, (key) => was.has(key) && now.has(key))
  const standing = groupBy(textBlocksOf(made), ({ node }) => spelled(node))
  return textBlocksOf(returned).flatMap((block) => {
    const { text, note, node } = block
    const there = standing.get(spelled(node)) ?? []
    const isRight = there.length === 0 || there.some((other) => withObjects(other) === withObjects(block))
    if (note || isWordless(text) || isRight) return []
    return `On “${page}”, ${NAMELESS_OBJECT} in ${quote(wordsAmong(node.children))} is not where ${sender} has it. Put it right yourself.`
  })
}

/** A paragraph's letters, without those that are struck through, and the objects that are wanted among them. */
function spelled({ children }: Node, isWanted = (_: string) => false): string {
  const spell = (child: Node) => {
    if (child.text) return isStruck(child) ? '' : child.text.replace(/\s+/g, '')
    return isWanted(keyOf(child)) ? keyOf(child) : ''
  }
  return children.map(spell).join('')
}

function namelessObjects(doc: Node) {
  const keys: string[] = []
  doc.descendants((node) => {
    if (node.isInline && !node.isText && !is(node, 'image')) keys.push(JSON.stringify(node))
    else if (is(node, 'codeBlock')) keys.push(...(node.textContent.match(/\n/g) ?? []))
  })
  return groupBy(keys, (key) => key)
}

function isObject(node: Node): boolean {
  return node.isBlock ? node.isAtom : is(node, 'image')
}

function hasObjects(parent: Node): boolean {
  return parent.children.some((node) => isObject(node) || (!node.isLeaf && hasObjects(node)))
}

function itemsOf(doc: Node): Item[] {
  const items: Item[] = []
  let last: string | undefined
  doc.descendants((node, _, parent, index) => {
    if (isObject(node)) {
      const around = node.isInline && parent ? wordsAmong(parent.children) : ''
      const isWithin = parent && around.trim()
      const where = isWithin ? placeWithin(around, wordsAmong(parent.children.slice(0, index))) : placeAfter(last)
      items.push({ key: keyOf(node), object: node, where })
    } else if (node.isTextblock && !is(node, 'note') && node.textContent.trim()) {
      last = wordsAmong(node.children)
      items.push({ key: textWithObjects(node).trim() })
    }
  })
  return items
}

/** With the words that it holds, which are the editor's too. */
function describe(object: Node): string {
  const { raw = '', src, alt } = object.attrs
  if (is(object, 'image')) return pictureSaid(src, alt)
  if (is(object, 'illustration')) {
    const { file, caption } = parseIllustration(raw)
    return pictureSaid(file, caption.replaceAll(CAPTION_LINE_BREAK, ' / '))
  }
  if (is(object, 'pageBreak')) return 'a page break'
  if (is(object, 'horizontalRule')) return 'a rule'
  if (is(object, 'writeLine')) return 'a line to write on'
  if (is(object, 'classicTable')) return `a table (${quote(raw, LONGEST_QUOTE)})`
  return /^<!--\s*SPREAD:/i.test(raw) ? 'the layout of a spread' : `hidden text (${quote(raw, LONGEST_QUOTE)})`
}
