// A review carries no pictures, fields or rules. Those that its changes of words would lose stay, and what else the editor
// did with them is told.

import type { Node } from '@tiptap/pm/model'
import { CAPTION_LINE_BREAK, parseIllustration } from '../../../../shared/book/text/illustrations'
import {
  NAMELESS_OBJECT,
  newObjectSentence,
  objectSaid,
  placeAfter,
  placesOfObjects,
  placeWithin,
  quote,
} from '../../../../shared/reviews/byHand'
import type { DraftEdit } from '../../../../shared/reviews/review'
import { lcsPairs } from '../../../../shared/reviews/text/lcs'
import { linesOf, PARAGRAPH_BREAK } from '../../../../shared/reviews/text/lines'
import { isWordless } from '../../../../shared/reviews/text/locate'
import { withOldObjects } from '../../../../shared/reviews/text/suggestionEdits'
import { clipText, groupBy } from '../../../../shared/values'
import { is } from '../../model/nodeQueries'
import { textBlocksOf, wordsAmong } from '../textBlocks'
import { isStruck, pictureName } from './pageParagraphs'

interface PageObject {
  key: string
  node: Node
  where: string
}

/** A paragraph, with the objects in it and after it. The first one is the start of the page. */
interface Line {
  text: string
  objects: PageObject[]
}

/**
 * `made` is the page with the editor's changes of words, which pass over the rules, the page breaks and the like, and the pictures
 * that he has put `elsewhere`.
 */
export function objectChanges(
  page: string,
  made: Node,
  returned: Node,
  sender: string,
  elsewhere: ReadonlySet<string>,
): string[] {
  if (!hasObjects(made) && !hasObjects(returned)) return []
  const places = differingPlaces(linesWithObjects(made), linesWithObjects(returned))
  const left = groupBy(
    places.flatMap(({ lost }) => lost),
    ({ key }) => key,
  )
  return places.flatMap(({ lost, came }) => {
    const sentences: string[] = []
    function tell({ node, where }: PageObject, did: string): void {
      const [what, ...words] = describe(node)
      // Those of a removed one can be read on her page.
      const said = did === 'removed' ? words.map((text) => clipText(text, 200)) : words
      sentences.push(...objectSaid(`On “${page}”, ${where}, ${sender} ${did}`, what, ...said))
    }
    for (const object of came) {
      // One among words that only stands elsewhere is told of with them.
      if (object.node.isInline && left.get(object.key)?.pop()) continue
      const old = lost.findIndex(
        ({ node }) => node.type === object.node.type && footnoteStart(node) === footnoteStart(object.node),
      )
      if (old >= 0) lost.splice(old, 1)
      tell(object, old >= 0 ? 'changed' : 'added')
    }
    for (const object of lost) if (object.node.isBlock || elsewhere.has(object.key)) tell(object, 'removed')
    return sentences
  })
}

/** The objects that only one page has between the same two paragraphs. */
function differingPlaces(was: Line[], now: Line[]) {
  const textsOf = (lines: Line[]) => lines.map(({ text }) => text)
  const objectsOf = (lines: Line[]) => lines.flatMap(({ objects }) => objects)
  const keysOf = (objects: PageObject[]) => objects.map(({ key }) => key)
  const paragraphs = lcsPairs(textsOf(was), textsOf(now))
  return paragraphs.map(([i, j], index) => {
    const [nextI, nextJ] = paragraphs[index + 1] ?? []
    const [old, current] = [objectsOf(was.slice(i, nextI)), objectsOf(now.slice(j, nextJ))]
    const staying = lcsPairs(keysOf(old), keysOf(current))
    return {
      lost: old.filter((_, index) => !staying.some(([i]) => i === index)),
      came: current.filter((_, index) => !staying.some(([, j]) => j === index)),
    }
  })
}

/** One page as it was sent, as the editor returned it, and with his changes made. */
export interface ComparedPage {
  was: Node
  now: Node
  made: Node
}

/** The pictures that his changes would take off the book, though he has only put them on other pages. */
export function picturesLost(pages: readonly ComparedPage[]): Set<string> {
  const picturesIn = (docOf: (page: ComparedPage) => Node) => {
    const keys: string[] = []
    for (const page of pages) docOf(page).descendants((node) => void (is(node, 'image') && keys.push(keyOf(node))))
    return groupBy(keys, (key) => key)
  }
  const [was, now, has] = [picturesIn(({ was }) => was), picturesIn(({ now }) => now), picturesIn(({ made }) => made)]
  return new Set([...now.keys()].filter((key) => countIn(has, key) < Math.min(countIn(was, key), countIn(now, key))))
}

/** By itself, an object cannot go elsewhere. What `made` has lost though the editor has it here or `elsewhere` stays. */
export function keepingObjects(
  edits: DraftEdit[],
  { was: base, now: returned, made }: ComparedPage,
  elsewhere: ReadonlySet<string>,
): DraftEdit[] {
  const [was, now, has] = [base, returned, made].map(heldIn) as [Held, Held, Held]
  const isLost = (key: string) =>
    countIn(has, key) < (elsewhere.has(key) ? countIn(was, key) : Math.min(countIn(was, key), countIn(now, key)))
  const holders = textBlocksOf(base).filter(({ node }) => heldBy(node).some(isLost))
  if (holders.length === 0) return edits
  const paragraphs = new Map(holders.map(({ text, node }) => [text.trim(), node]))
  return edits.flatMap((edit) => {
    const held = linesOf(edit.find).flatMap((line) => paragraphs.get(line) ?? [])
    // The line breaks of a verse that goes elsewhere go with its words.
    const isVerse = held.some(({ children }) => children.some((child) => is(child, 'hardBreak')))
    if (edit.comment || held.length === 0 || (isVerse && !edit.replace)) return edit
    // A picture by itself keeps its own paragraph.
    const withWords = linesOf(edit.find).filter((line) => !isWordless(line))
    if (withWords.join(PARAGRAPH_BREAK) === edit.replace) return []
    const replace = withOldObjects(edit)
    return replace === edit.find ? [] : { ...edit, replace }
  })
}

type Held = ReturnType<typeof heldIn>

const countIn = (held: Held, key: string) => held.get(key)?.length ?? 0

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

/**
 * Objects stay where they were, or go with the words around them, which may have gone to several places. Of two side by
 * side, a change of words cannot tell which one is cut.
 */
export function strayObjects(page: string, base: Node, returned: Node, made: Node, sender: string): string[] {
  const [was, now, has] = [base, returned, made].map(heldIn) as [Held, Held, Held]
  const isMissing = (object: Node) => countIn(now, keyOf(object)) > countIn(has, keyOf(object))
  // What became of a picture is told otherwise.
  const isNew = (object: Node) => !is(object, 'image') && isMissing(object)
  const isMeant = (object: Node) => {
    const key = keyOf(object)
    return was.has(key) && (now.has(key) || !is(object, 'image')) && !isMissing(object)
  }
  const standing = groupBy(textBlocksOf(made), ({ node }) => spelled(node))
  return textBlocksOf(returned).flatMap(({ text, note, node }) => {
    const there = standing.get(spelled(node))
    if (note || isWordless(text) || !there) return []
    const isRight = (isWanted: (object: Node) => boolean) =>
      there.some((other) => spelled(other.node, isWanted) === spelled(node, isWanted))
    if (!isRight(isNew)) return newObjectSentence(page, placesOfObjects(text, there[0].text), sender)
    if (isRight(isMeant)) return []
    return `On “${page}”, ${NAMELESS_OBJECT} in ${quote(wordsAmong(node.children))} is not where ${sender} has it. Put it right yourself.`
  })
}

/** A paragraph's letters, without those that are struck through, and the objects that are wanted among them. */
function spelled({ children, type }: Node, isWanted?: (object: Node) => boolean): string {
  const space = type.spec.code && isWanted ? /[^\S\n]+/g : /\s+/g
  const spell = (child: Node) => {
    if (child.text) return isStruck(child) ? '' : child.text.replace(space, '')
    return isWanted?.(child) ? keyOf(child) : ''
  }
  return children.map(spell).join('')
}

function isObject(node: Node): boolean {
  return node.isBlock ? node.isAtom : is(node, 'image')
}

function hasObjects(parent: Node): boolean {
  return parent.children.some((node) => isObject(node) || (!node.isLeaf && hasObjects(node)))
}

function linesWithObjects(doc: Node): Line[] {
  const lines: Line[] = [{ text: '', objects: [] }]
  let last: string | undefined
  doc.descendants((node, _, parent, index) => {
    if (isObject(node)) {
      const around = node.isInline && parent ? wordsAmong(parent.children) : ''
      const isWithin = parent && around.trim()
      const where = isWithin ? placeWithin(around, wordsAmong(parent.children.slice(0, index))) : placeAfter(last)
      // What a footnote says prints where its mark is, wherever on the page it stands.
      const line = footnoteStart(node) ? lines[0] : lines.at(-1)
      line?.objects.push({ key: keyOf(node), node, where })
    } else if (node.isTextblock && !is(node, 'note')) {
      const text = spelled(node)
      if (!text) return
      last = wordsAmong(node.children)
      lines.push({ text, objects: [] })
    }
  })
  return lines
}

/** The label with which the words of a footnote begin. */
const footnoteStart = ({ attrs }: Node) => /^\[\^[^\]\s]+\]:\s*/.exec(attrs.raw ?? '')?.[0]

/** With the words that it holds, which are the editor's too. */
function describe(object: Node): [what: string, ...words: string[]] {
  const { raw = '', src, alt } = object.attrs
  if (is(object, 'image')) return ['a picture', pictureName(src), alt ?? '']
  if (is(object, 'illustration')) {
    const { file, caption } = parseIllustration(raw)
    return ['a picture', file, caption.replaceAll(CAPTION_LINE_BREAK, ' / ')]
  }
  if (is(object, 'pageBreak')) return ['a page break']
  if (is(object, 'horizontalRule')) return ['a rule']
  if (is(object, 'writeLine')) return ['a line to write on']
  if (is(object, 'classicTable')) return ['a table', raw]
  const footnote = footnoteStart(object)
  if (footnote) return ['a footnote', raw.slice(footnote.length)]
  return /^<!--\s*SPREAD:/i.test(raw) ? ['the layout of a spread'] : ['hidden text', raw]
}
