// The pages of an editor's copy, of which a review tells only what the editor has changed since they were sent.

import { allPages, type ProjectRecord } from '../../shared/book/project'
import { pageBlocks } from '../../shared/pageHtml/pageBlocks'
import type { PageTexts } from '../../shared/reviews/moves/tellingPassages'
import { placeEdits } from '../../shared/reviews/placing/placeEdits'
import { type DraftEdit, isChange, type Review, type ReviewPage, type SuggestedEdit } from '../../shared/reviews/review'
import { likeness } from '../../shared/reviews/text/align'
import { linesCut, linesOf, partsBeside } from '../../shared/reviews/text/lines'
import { blocksOf, positionalText } from '../../shared/reviews/text/locate'
import { bareText, hasMostOf, sentencesWithPhrase, wordsIn } from '../../shared/reviews/text/phrases'
import { suggestionEdits, type TextEdit, withEditsMade } from '../../shared/reviews/text/suggestionEdits'
import { cached, groupBy, uniqueBy } from '../../shared/values'
import { pageFinder, pagesOfCopy, samePageName } from './reviewedFiles'
import { fileOfNewPage } from './reviewPages'

/** As paragraphs. */
export interface CopyPage {
  /** What the editor calls it now. */
  name: string
  /** What it was called when it was sent. Of a page that the editor has added, its name. */
  sentAs: string
  /** In the author's book. Empty when that has the page no more, or not yet. */
  file: string
  /** As it was written when it was sent, or when the editor added it. */
  text: string
  /** The editor has added it. One that was sent without words may as well be his. */
  isNew: boolean
  /** As it was sent. Of a new page, nothing. */
  sent: string[]
  /** The page of an earlier return with which it was new. */
  came?: ReviewPage
  /** As the editor had it, by the changes that the author has decided last, in her words of then. */
  decided: string[]
  /** With those changes alone that the author has accepted. */
  accepted: string[]
  /** Its editor may also have moved it to another folder, under another name. */
  isRemoved?: boolean
  /** Of one that was removed, the changes that cut there what he has put on other pages. */
  takenElsewhere?: SuggestedEdit[]
  /** As the editor has it now. Undefined when it was removed. Only asked of a copy that comes again, since it is slow. */
  now(): string[] | undefined
}

/** The author's book as it is now, and her editor's copy. */
export interface BothBooks {
  project: ProjectRecord
  /** The author's pages, by file. */
  texts: PageTexts
  copy: readonly CopyPage[]
}

export const paragraphsOf = (text: string, { format }: ProjectRecord) =>
  pageBlocks(text, format).flatMap((block) => block.text.trim() || [])

/** Returns whether the editor's new pages have a passage, corrected or not. */
export const newPageSearch = (copy: readonly CopyPage[]) =>
  hasMostOf(copy.flatMap(({ isNew, accepted }) => (isNew ? accepted : [])).join('\n'))

/** Of two paragraphs that are more alike than this, the author may have made one of the other. */
const LEAST_ALIKE = 0.25

/**
 * Returns which other paragraphs the page had when it was sent that are like those of an edit, or that stay beside them: the
 * author may have joined one to these.
 */
export function lookalikeSearch({ project, texts, copy }: BothBooks, edits: readonly SuggestedEdit[]) {
  // Those that go to one place may go there as she has joined them.
  const placeOf = ({ standsOn, movesTo = [] }: SuggestedEdit) => [standsOn, ...movesTo].join()
  const taken = groupBy(
    edits.flatMap((edit) => linesCut(edit).map((line) => ({ line, to: placeOf(edit) }))),
    ({ line }) => line,
  )
  const wordsOf = cached((line: string) => new Set(wordsIn(line)))
  const keyOf = cached(bareText)
  // Without a copy, nothing tells what the author has corrected before.
  const linesNow = cached((file: string) => paragraphsOf(texts.get(file) ?? '', project))
  let staying: ReadonlySet<string> | undefined
  return (edit: SuggestedEdit): string[] => {
    const { page, file = '', find } = edit
    const lines = linesOf(find)
    const keys = new Set(lines.map(keyOf))
    const own = copy.filter((sent) => samePageName(sent.name, page) || (file && sent.file === file))
    const others = own.length > 0 ? own.flatMap(({ accepted }) => accepted) : linesNow(file)
    const isLike = (other: string) => lines.some((line) => likeness(wordsOf(line), wordsOf(other)) > LEAST_ALIKE)
    const [first, last] = [others.indexOf(lines[0] ?? ''), others.indexOf(lines.at(-1) ?? '')]
    const stays = (line: string) => !taken.get(line)?.some(({ to }) => to === placeOf(edit))
    const beside = first < 0 ? [] : [others.slice(0, first).findLast(stays), others.slice(last + 1).find(stays)]
    // She may have moved a sentence there from another paragraph.
    const joined = linesNow(file).flatMap((own) => partsBeside(own, lines).flatMap(sentencesWithPhrase))
    if (joined.length > 0) staying ??= sentencesStaying(copy, edits)
    return [
      ...others.filter((other) => !keys.has(keyOf(other)) && (beside.includes(other) || isLike(other))),
      ...joined.filter((sentence) => staying?.has(sentence)),
    ]
  }
}

/** Those that no edit takes from their place. */
function sentencesStaying(copy: readonly CopyPage[], edits: readonly SuggestedEdit[]): ReadonlySet<string> {
  const gone = new Set(
    edits.flatMap(({ find, replace }) => sentencesWithPhrase(find).filter((one) => !replace.includes(one))),
  )
  const all = copy.flatMap(({ accepted }) => accepted.flatMap(sentencesWithPhrase))
  return new Set(all.filter((one) => !gone.has(one)))
}

/** The paragraphs with these edits made. Those that change the same words are made one after the other. */
export function made(paragraphs: string[], edits: readonly DraftEdit[]): string[] {
  if (edits.length === 0) return paragraphs
  const blocks = blocksOf(paragraphs)
  const text = positionalText(blocks)
  const placed = placeEdits(blocks, edits).flatMap((placement, index) =>
    placement.status === 'placed' ? { ...placement, edit: edits[index] } : [],
  )
  const changes: TextEdit[] = []
  const later: DraftEdit[] = []
  for (const { edit, at, replace } of placed) {
    const whole = { from: at.from, to: at.to, gone: text.slice(at.from, at.to), insert: replace }
    // What others quote too is left as it is, but for the words that change.
    const isQuoted = placed.some((other) => other.at !== at && meet(other.at, whole))
    const own = isQuoted
      ? suggestionEdits(whole.gone, replace).map((one) => ({ ...one, from: at.from + one.from, to: at.from + one.to }))
      : [whole]
    if (!own.some((one) => changes.some((other) => meet(one, other)))) changes.push(...own)
    else if (edit) later.push(edit)
  }
  changes.sort((a, b) => a.from - b.from || a.to - b.to)
  return made(linesOf(withEditsMade(text, changes)), later)
}

type Stretch = Pick<TextEdit, 'from' | 'to'>

/** Two insertions at one place do, too. */
const meet = (a: Stretch, b: Stretch) => (a.from < b.to && b.from < a.to) || (a.from === b.from && a.to === b.to)

/** Those that were sent. None when the book has kept no copy of them. */
export async function sentPages(project: ProjectRecord, review: Review): Promise<CopyPage[]> {
  const pages = await pagesOfCopy(project.folder, review).catch(() => [])
  const { filesOf } = await pageFinder(project, review)
  const changes = [...groupBy(review.edits.filter(isChange), ({ page }) => page)]
  return pages.map(({ name, sentAs, text }) => {
    const sent = paragraphsOf(text, project)
    const edits = changes.flatMap(([page, ofPage]) => (samePageName(page, name) ? ofPage : []))
    // A review tells of it in no other way.
    const isRemoved = review.notPlaceable.some((sentence) => sentence.includes(`the page “${name}”`))
    // What went to other pages is cut.
    const takenElsewhere = isRemoved ? edits : undefined
    const now = () => (isRemoved ? undefined : made(sent, edits))
    const file = filesOf(name)[0] ?? ''
    const isNew = sent.length === 0
    return { name, sentAs, file, text, isNew, sent, decided: sent, accepted: sent, isRemoved, takenElsewhere, now }
  })
}

/**
 * Those that came as new with earlier returns, `came`. The review has them as new once more, so it is returned with what is
 * left of its new pages. One that the editor has given another name since is a renamed one.
 */
export function addedPages(project: ProjectRecord, review: Review, came: ReviewPage[]) {
  const inBook = new Map<unknown, string>(allPages(project).map(({ file, name }) => [file, name]))
  const isNamed = (name: string) => came.some((page) => samePageName(page.name, name))
  const left = new Set(review.pages)
  const renamed = [...(review.renamed ?? [])]
  const namesInBook = new Map<string | null, string>()
  // Empty once the author has removed the page and given its name to another.
  const added = uniqueBy(came, (page) => page.added || page).flatMap((page): CopyPage | [] => {
    if (page.added === undefined) return []
    const others = [...left].filter(({ section }) => section === page.section)
    const now =
      others.find((other) => samePageName(other.name, page.name)) ??
      others.find((other) => !isNamed(other.name) && hasMostOf(other.text)(page.text))
    if (now) left.delete(now)
    const name = inBook.get(page.added)
    const file = name === undefined ? '' : page.added
    const isRenamed = now && now.name !== page.name && name === page.name
    if (isRenamed) renamed.push({ file, from: name, to: now.name })
    const called = { ...page, name: isRenamed ? now.name : (name ?? page.name) }
    if (now) namesInBook.set(now.name, called.name)
    return {
      ...newPage(project, called, file),
      came: page,
      decided: paragraphsOf(page.returned ?? page.text, project),
      now: () => now && paragraphsOf(now.text, project),
    }
  })
  const pages = review.pages && [...left].map((page) => ({ ...page, after: namesInBook.get(page.after) ?? page.after }))
  return { added, review: { ...review, pages, renamed: renamed.length > 0 ? renamed : undefined } }
}

function newPage(project: ProjectRecord, { name, text }: ReviewPage, file = ''): CopyPage {
  const now = paragraphsOf(text, project)
  return { name, sentAs: name, file, text, isNew: true, sent: [], decided: now, accepted: now, now: () => now }
}

/** With those that are new with the review. The book may have one already, as when that is opened again. */
export async function withNewPages(project: ProjectRecord, copy: CopyPage[], { pages = [] }: Review) {
  const others = new Set(copy.map(({ file }) => file))
  const inBook = pages.filter(({ section }) => section === 'book')
  const come = inBook.map(async (page) => newPage(project, page, await fileOfNewPage(project, page, others)))
  return [...copy, ...(await Promise.all(come))]
}
