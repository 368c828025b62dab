// An editor's copy is never sent back. It is compared with the copy as it arrived, and the difference is the review.

import type { Node } from '@tiptap/pm/model'
import { Transform } from '@tiptap/pm/transform'
import { fileNameOf, folderOf } from '../../../shared/book/folders'
import type { BookFormat } from '../../../shared/book/formats'
import { displayName } from '../../../shared/book/names'
import type { PageEntry } from '../../../shared/book/pages/pages'
import type { Arrival } from '../../../shared/exchange/records'
import { withMoves } from '../../../shared/reviews/bookMoves'
import { halfMoveSaid, tellsOfNewObject, withinLimit, YOUR_EDITOR } from '../../../shared/reviews/byHand'
import { isReviewLetterPage } from '../../../shared/reviews/conversation'
import { lcsPairs } from '../../../shared/reviews/lcs'
import { OBJECT } from '../../../shared/reviews/locate'
import { phrasesIn, phrasesOf, wordsIn } from '../../../shared/reviews/moves'
import { pageEditsFromCopy } from '../../../shared/reviews/pageEdits'
import type { PageParagraph } from '../../../shared/reviews/pageSteps'
import { cleanReview, type ReviewDraft, type ReviewPage } from '../../../shared/reviews/review'
import { type StructureInput, structureChangesFromCopy } from '../../../shared/reviews/structureChanges'
import { linesBrought } from '../../../shared/reviews/suggestionEdits'
import { cached, capitalized, groupBy } from '../../../shared/values'
import { parsePageText } from '../formats/pageText'
import { findNode, is } from '../model/nodeQueries'
import { schemaFor } from '../model/schema'
import { spreadDesignBlock } from '../pageSpread'
import type { CutPage } from './movedWords'
import { formattingChange, lacksObjects, objectChanges, strayObjects } from './objectChanges'
import { pageParagraphs, struckTexts } from './pageParagraphs'
import { acceptInDoc } from './placing'
import { textBlocksOf } from './textBlocks'

/** The texts of pages, by file. */
type Pages = Readonly<Record<string, string>>

interface EditedCopy {
  format: BookFormat | undefined
  chapters: readonly PageEntry[]
  notes: readonly PageEntry[]
  base: Pages
  now: Pages
  structure?: StructureInput
  /** What the sentences for the receiver call whoever edited the copy. */
  sender?: string
}

interface RenamePairing {
  /** From a base file to its file now. */
  renamedTo: Map<string, string>
  renamedFrom: Map<string, string>
}

/** Pages that share less than this part of their paragraphs are different pages. */
const SAME_PAGE = 0.5
/** Fewer words than this may be alike by chance. */
const LEAST_PHRASES = 30

export function reviewFromEditedCopy(copy: EditedCopy): ReviewDraft {
  const { format, chapters, notes, base, now, structure, sender = YOUR_EDITOR } = copy
  const read = reader(format)
  const pairing = pairPages(read, base, now, structure?.arrived.pages)
  const fileNow = (file: string) => pairing.renamedTo.get(file) ?? (pairing.renamedFrom.has(file) ? undefined : file)
  const nameOf = (file: string) => [...chapters, ...notes].find((page) => page.file === file)?.name ?? nameOfFile(file)
  const isNote = (file: string) => notes.some((note) => note.file === file)
  // Unless the copy knows its pages, that may be a removed one under another name.
  const isNewPage = (file: string) => !!structure?.arrived.pages && !isNote(file)
  const isJoined = paragraphsJoined(read, base, now, (file) => pageOfPair(pairing, base, file), isNewPage)
  const gone = goneWithObjects(read, base, (file) => now[fileNow(file) ?? ''])
  const draft: ReviewDraft = { edits: [], notPlaceable: [], pages: [], renamed: [] }
  const byHand: string[] = []

  for (const [baseFile, baseText] of Object.entries(base)) {
    const file = fileNow(baseFile)
    const text = file && now[file]
    if (!file || text === undefined) {
      const name = nameOf(baseFile)
      const { paragraphs } = read(baseText)
      const left = paragraphs.filter((paragraph, index) => (index === 0 && paragraph.heading) || !isJoined(paragraph))
      if (left.length < paragraphs.length) draft.edits.push(...pageEditsFromCopy(name, paragraphs, left, sender).edits)
      draft.notPlaceable.push(
        left.length < paragraphs.length
          ? `${capitalized(sender)} put words of the page “${name}” on other pages and removed it. Once you have accepted that, take it off from its … menu if you do not want it.`
          : `${capitalized(sender)} removed or renamed the page “${name}”. Ask them about it; it is not changed in your book.`,
      )
      continue
    }
    const page = nameOf(file)
    if (file !== baseFile) draft.renamed.push({ file: baseFile, from: nameOfFile(baseFile), to: page })
    if (text === baseText) continue
    const come = pageOfArrived(gone, baseFile, read(text))
    const changes = pageChanges(page, read(baseText), read(text), sender, come)
    draft.edits.push(...changes.edits)
    draft.notPlaceable.push(...changes.notPlaceable)
    byHand.push(...changes.byHand)
  }

  for (const [file, text] of Object.entries(now)) {
    if (pageOfPair(pairing, base, file) || !text.trim()) continue
    // The application wrote it, when a review was opened in the copy.
    if (isNote(file) && isReviewLetterPage(nameOf(file))) continue
    const section = isNote(file) ? notes : chapters
    const index = section.findIndex((entry) => entry.file === file)
    const entry = isNote(file) ? undefined : section[index]
    const page: ReviewPage = {
      section: isNote(file) ? 'notes' : 'book',
      name: nameOf(file),
      kind: entry?.kind ?? 'chapter',
      text,
      after: section[index - 1]?.name ?? null,
    }
    draft.pages.push(entry?.unnumbered ? { ...page, unnumbered: true } : page)
  }

  const halves = halfMoves(draft.edits, byHand, base)
  draft.edits = draft.edits.filter((edit) => !halves.has(edit))
  draft.notPlaceable = withinLimit(
    [...draft.notPlaceable, ...[...halves].flatMap((edit) => halfMoveSaid(edit.page, edit, sender, 'to another page'))],
    (more) => `${more} more things to do by hand could not be listed. Ask ${sender} about them.`,
  )
  const changes = structure && structureChangesFromCopy(chapters, structure, fileNow)
  return changes ? { ...draft, structure: changes } : draft
}

/** Tells the paragraphs of a removed page that the editor has put on others. */
function paragraphsJoined(
  read: Read,
  base: Pages,
  now: Pages,
  fileBefore: (file: string) => string | undefined,
  isNewPage: (file: string) => boolean,
) {
  const phrasesOn = (text = '') =>
    groupBy(
      read(text).paragraphs.flatMap(({ text }) => phrasesOf(text)),
      (phrase) => phrase,
    )
  /** Those that a page has more often than before: the removed page may have had a line that stands there too. */
  function phrasesAdded(): Set<string> {
    const phrases = Object.entries(now).flatMap(([file, text]) => {
      const before = fileBefore(file)
      if (before === undefined ? !isNewPage(file) : base[before] === text) return []
      const had = phrasesOn(base[before ?? ''])
      return [...phrasesOn(text)].flatMap(([phrase, each]) =>
        each.length > (had.get(phrase)?.length ?? 0) ? phrase : [],
      )
    })
    return new Set(phrases)
  }
  let added: Set<string> | undefined
  return ({ text }: PageParagraph): boolean => {
    added ??= phrasesAdded()
    const phrases = phrasesOf(text)
    const joined = phrases.filter((phrase) => added?.has(phrase))
    return joined.length > 0 && joined.length >= phrases.length * SAME_PAGE
  }
}

interface GoneParagraph {
  file: string
  text: string
  node: Node
}

/** The paragraphs with pictures, fields or line breaks that have left their pages. */
function goneWithObjects(read: Read, base: Pages, textNow: (file: string) => string | undefined): GoneParagraph[] {
  return Object.entries(base).flatMap(([file, was]) => {
    const now = textNow(file)
    if (now === was) return []
    const staying = new Set(read(now ?? '').paragraphs.map(({ text }) => text))
    const blocks = textBlocksOf(read(was).doc).map(({ text, node }) => ({ file, text: text.trim(), node }))
    return blocks.filter(({ text }) => text.includes(OBJECT) && !staying.has(text))
  })
}

/** Those that have come from others to this page, as a page from which it takes them. */
function pageOfArrived(gone: readonly GoneParagraph[], baseFile: string, { paragraphs }: ReadPage): CutPage[] {
  const texts = new Set(paragraphs.map(({ text }) => text))
  const blocks = gone.flatMap(({ file, text, node }) => (file !== baseFile && texts.has(text) ? node : []))
  const doc = blocks[0]?.type.schema.node('doc', null, blocks)
  return doc ? [{ doc, cuts: [{ from: 0, to: doc.content.size }] }] : []
}

type Edit = ReviewDraft['edits'][number]

/** The edits that take a paragraph from its page which the author must put on another by hand: it would be lost. */
function halfMoves(edits: readonly Edit[], byHand: readonly string[], base: Pages): Set<Edit> {
  if (byHand.length === 0) return new Set()
  const changes = [
    ...edits.map((edit) => ({ ...edit, id: '' })),
    ...byHand.map((replace) => ({ id: 'by hand', page: '', find: '', replace, reason: '' })),
  ]
  const tied = withMoves(changes, new Map(Object.entries(base)))
  const halves = edits.filter((_, index) => tied[index]?.movesTo?.includes('by hand'))
  const left = edits.filter((edit) => !halves.includes(edit))
  // What those bring from elsewhere is to do by hand, too.
  return new Set([...halves, ...halfMoves(left, halves.flatMap(linesBrought), base)])
}

function pageChanges(
  page: string,
  was: ReadPage,
  now: ReadPage,
  sender: string,
  takenFrom: CutPage[],
): ReturnType<typeof pageEditsFromCopy> {
  if (was.doc.eq(now.doc)) return { edits: [], notPlaceable: [], byHand: [] }
  const returned = struckTexts(now.doc).size > 0 ? pageParagraphs(now.doc, struckTexts(was.doc)) : now.paragraphs
  const changes = pageEditsFromCopy(page, paragraphsToCompare(was, now), returned, sender)
  const { edits, byHand } = changes
  // What stood among words that were moved comes along.
  const hasObjects = [was.doc, now.doc].some((doc) =>
    findNode(doc, (node) => (node.isInline && !node.isText) || !!node.type.spec.code),
  )
  const placeable = () => cleanReview({ format: 1, edits }).edits.map((edit) => ({ ...edit, takenFrom }))
  const made = hasObjects ? acceptInDoc(was.doc, placeable()).doc : was.doc
  const missesObjects = lacksObjects(made, now.doc)
  const notPlaceable = changes.notPlaceable.filter((sentence) => missesObjects || !tellsOfNewObject(sentence))
  if (hasObjects && !notPlaceable.some(tellsOfNewObject))
    notPlaceable.push(...strayObjects(page, returned, made, sender))
  notPlaceable.push(...objectChanges(page, was.doc, now.doc, made, sender))
  if (edits.length + notPlaceable.length === 0)
    notPlaceable.push(
      `On “${page}”, only the formatting was changed (bold, italics, headings or layout). Ask ${sender} what they had in mind.`,
    )
  else notPlaceable.push(...formattingChange(page, was.doc, now.doc, sender))
  return { edits, notPlaceable, byHand }
}

/** The layout of a spread takes the page's pictures over. To the author, who gets no layout, they are not cut. */
function paragraphsToCompare(was: ReadPage, is: ReadPage): PageParagraph[] {
  if (!spreadDesignBlock(is.doc)) return was.paragraphs
  const held = new Set(is.paragraphs.map(({ holds }) => holds))
  return was.paragraphs.filter(({ holds }) => !holds || held.has(holds))
}

/** Finds the pages whose file is another now. A page that moved to another folder is not paired. */
export function pairRenamedPages(
  format: BookFormat | undefined,
  base: Pages,
  now: Pages,
  arrived?: Arrival['pages'],
): RenamePairing {
  return pairPages(reader(format), base, now, arrived)
}

/** The file that a page had when the copy arrived. Undefined for a page that the editor added. */
export function pageOfPair({ renamedFrom, renamedTo }: RenamePairing, base: Pages, file: string): string | undefined {
  return renamedFrom.get(file) ?? (Object.hasOwn(base, file) && !renamedTo.has(file) ? file : undefined)
}

function nameOfFile(file: string): string {
  return displayName(fileNameOf(file))
}

interface ReadPage {
  doc: Node
  paragraphs: PageParagraph[]
  /** The prose without the title, which a rename changes. */
  body: string[]
}

type Read = (text: string) => ReadPage

function reader(format: BookFormat | undefined): Read {
  return cached((text: string) => {
    const doc = withoutNoteAuthors(parsePageText(text, format, schemaFor(format)))
    const paragraphs = pageParagraphs(doc)
    const prose = paragraphs.filter(({ note }) => !note)
    const body = prose.length > 1 && prose[0]?.heading ? prose.slice(1) : prose
    return { doc, paragraphs, body: body.map(({ text }) => text) }
  })
}

/** Who a Note is by is no formatting: a house signs its staff's and its author's anew in each version it sends. */
function withoutNoteAuthors(doc: Node): Node {
  const tr = new Transform(doc)
  doc.descendants((node, pos) => void (is(node, 'note') && tr.setNodeMarkup(pos, null, {})))
  return tr.doc
}

const phrasesOfLines = (lines: string[]) => phrasesIn(wordsIn(lines.join(' ')))

/** With `arrived`, only a page that another program has renamed is told by its words. */
function pairPages(read: Read, base: Pages, now: Pages, arrived: Arrival['pages']): RenamePairing {
  const bodyOf = (text = '') => read(text).body
  const sharedBy = (from: string, to: string) => {
    const [a, b] = [bodyOf(base[from]), bodyOf(now[to])]
    return { shared: lcsPairs(a, b).map(([index]) => a[index] ?? ''), most: Math.max(a.length, b.length) }
  }
  function similarity(from: string, to: string): number {
    const { shared, most } = sharedBy(from, to)
    return most === 0 ? 1 : shared.length / most
  }
  const phrasesOfPage = cached((text: string) => phrasesOfLines(bodyOf(text)))
  /** With `Math.min`, much of the page may have gone to another, or another have been joined to it. */
  function sharedPhrases(from: string, to: string, sizeOf = Math.max, least = 1): number {
    const [a, b] = [phrasesOfPage(base[from] ?? ''), phrasesOfPage(now[to] ?? '')]
    return [...a].filter((phrase) => b.has(phrase)).length / Math.max(sizeOf(a.size, b.size), least)
  }
  /** Two short pages may share half their lines and be two pages all the same. */
  function likelyRenamed(from: string, to: string): number {
    const { shared, most } = sharedBy(from, to)
    const isTelling =
      shared.length === most || phrasesOfLines(shared).size >= LEAST_PHRASES || sharedPhrases(from, to) >= SAME_PAGE
    return isTelling ? similarity(from, to) : 0
  }
  /** It may have only its title left, with the rest on other pages. */
  function hasOnlyOldWords(file: string): boolean {
    const was = new Set(read(base[file] ?? '').paragraphs.map(({ text }) => text))
    const { paragraphs } = read(now[file] ?? '')
    return paragraphs.length > 0 && paragraphs.every(({ text }) => was.has(text))
  }
  const isKept = cached(
    (file: string) =>
      Object.hasOwn(base, file) &&
      Object.hasOwn(now, file) &&
      (base[file] === now[file] ||
        hasOnlyOldWords(file) ||
        similarity(file, file) >= SAME_PAGE ||
        sharedPhrases(file, file, Math.min) >= SAME_PAGE),
  )

  const pairing: RenamePairing = { renamedTo: new Map(), renamedFrom: new Map() }
  function pair(from: string, to: string): void {
    pairing.renamedTo.set(from, to)
    pairing.renamedFrom.set(to, from)
  }
  const missing = new Set<string>()
  for (const [to, from] of Object.entries(arrived ?? {}))
    if (!Object.hasOwn(now, to)) missing.add(from)
    else if (to !== from && folderOf(from) === folderOf(to)) pair(from, to)
  const mayBeRenamed = (from: string, to: string) => !arrived || (missing.has(from) && !Object.hasOwn(arrived, to))
  function pairBest(candidates: { from: string; to: string }[], scoreOf: (from: string, to: string) => number): void {
    const scored = candidates
      .filter(({ from, to }) => folderOf(from) === folderOf(to) && mayBeRenamed(from, to))
      .map(({ from, to }) => ({ from, to, score: scoreOf(from, to) }))
    for (const { from, to, score } of scored.sort((a, b) => b.score - a.score)) {
      if (score < SAME_PAGE || pairing.renamedTo.has(from) || pairing.renamedFrom.has(to)) continue
      pair(from, to)
    }
  }

  const sharing = pagesSharingParagraphs(base, now, bodyOf).filter(({ from, to }) => !isKept(from) && !isKept(to))
  pairBest(sharing, likelyRenamed)

  // A copy editor who corrects a title, and so renames its page, may well have touched most of its paragraphs too.
  const gone = Object.keys(base).filter((file) => !Object.hasOwn(now, file) && !pairing.renamedTo.has(file))
  const come = Object.keys(now).filter((file) => !Object.hasOwn(base, file) && !pairing.renamedFrom.has(file))
  pairBest(
    gone.flatMap((from) => come.map((to) => ({ from, to }))),
    (from, to) => sharedPhrases(from, to, Math.min, LEAST_PHRASES),
  )
  return pairing
}

/** The pairs worth comparing: the changed file `to` has enough of the paragraphs that the changed file `from` had. */
function pagesSharingParagraphs(base: Pages, now: Pages, bodyOf: (text?: string) => string[]) {
  const changed = (pages: Pages) => Object.keys(pages).filter((file) => base[file] !== now[file])
  const newFiles = changed(now)
  // Empty pages are alike.
  const linesOf = (text?: string) => (bodyOf(text).length > 0 ? bodyOf(text) : [''])
  const holders = new Map<string, Set<string>>()
  for (const file of newFiles)
    for (const line of linesOf(now[file])) holders.set(line, (holders.get(line) ?? new Set<string>()).add(file))
  return changed(base).flatMap((from) => {
    const shared = new Map<string, number>()
    const lines = linesOf(base[from])
    for (const line of lines) for (const to of holders.get(line) ?? []) shared.set(to, (shared.get(to) ?? 0) + 1)
    return newFiles
      .filter((to) => to !== from && (shared.get(to) ?? 0) >= lines.length * SAME_PAGE)
      .map((to) => ({ from, to }))
  })
}
