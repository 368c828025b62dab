// An editor's copy of the book: as he had it, and as he has it now. A review tells only what he has changed since it was sent.

import { folderOf } from '../../shared/book/folders'
import { allPages, type ProjectRecord } from '../../shared/book/project'
import { pageBlocks, type ReadBlock } from '../../shared/pageHtml/pageBlocks'
import { editsOf, type ReturnedPage } from '../../shared/reviews/conversation'
import { goesOn } from '../../shared/reviews/goesOn'
import { placeEdits } from '../../shared/reviews/placing/placeEdits'
import {
  type DraftEdit,
  isChange,
  isUndecided,
  type RenamedPage,
  type Review,
  type ReviewPage,
  type SuggestedEdit,
} from '../../shared/reviews/review'
import { linesOf } from '../../shared/reviews/text/lines'
import { blocksOf, looseText, positionalText } from '../../shared/reviews/text/locate'
import { hasMostOf } from '../../shared/reviews/text/phrases'
import { suggestionEdits, type TextEdit, withEditsMade } from '../../shared/reviews/text/suggestionEdits'
import { cached, groupBy } from '../../shared/values'
import type { WordCopy } from '../../shared/word/wordReview'
import { readPageText } from '../book/pages/pageStore'
import type { ReviewConversation } from './conversations'
import { pageFinder, pagesOfCopy, samePageName, withFiles } from './reviewedFiles'
import { fileOfNewPage, hasSameWords } from './reviewPages'

/** As paragraphs. */
export interface CopyPage {
  /** What the editor calls it now. */
  name: string
  /** What it was called when it was sent. Of a page that he has added, its name. */
  sentAs: string
  /** In the author's book. Empty when that has the page no more, or not yet. */
  file: string
  /** The editor has added it, be it with an earlier return. */
  isNew?: true
  /** It is new with this return. */
  comes?: ReviewPage
  /** As he got it, or returned it last. */
  was: string[]
  now: string[]
  /** Those that make the one of the other, where the review tells them. */
  edits?: SuggestedEdit[]
  /** The ids of those that have no place in what the others leave. */
  left?: ReadonlySet<string>
  /** He may also have moved it to another folder, under another name. */
  isRemoved?: boolean
}

export type Texts = ReadonlyMap<string, string>

/** The pages of a house's copy, by file. */
export interface HouseCopy {
  /** As they were when the changes began. */
  was: Texts
  /** With all changes, if they are known so. */
  now?: Texts
  /** What the author has still to decide of earlier ones, which they have too. */
  open?: SuggestedEdit[]
}

export const paragraphsIn = (blocks: readonly ReadBlock[]) => blocks.flatMap(({ text }) => text.trim() || [])
export const paragraphsOf = (text: string, { format }: Pick<ProjectRecord, 'format'>) =>
  paragraphsIn(pageBlocks(text, format))

type Stretch = Pick<TextEdit, 'from' | 'to'>

/** Two insertions at one place do, too. */
const meet = (a: Stretch, b: Stretch) => (a.from < b.to && b.from < a.to) || (a.from === b.from && a.to === b.to)

/** The paragraphs with these edits made. */
export const made = (paragraphs: string[], edits: readonly DraftEdit[]) => withEdits(paragraphs, edits).lines

/**
 * Of edits that change the same words, the one that takes out most comes first: an AI app may correct a sentence that it also
 * moves to another page. The rest is made in what this leaves, and is not `done` if it has no place there.
 */
function withEdits<E extends DraftEdit>(paragraphs: string[], edits: readonly E[]): { lines: string[]; done: E[] } {
  if (edits.length === 0) return { lines: paragraphs, done: [] }
  const blocks = blocksOf(paragraphs)
  const text = positionalText(blocks)
  const placed = placeEdits(blocks, edits).flatMap((placement, index) => {
    const edit = edits[index]
    return edit && placement.status === 'placed' ? { ...placement, edit } : []
  })
  const takenOut = ({ at, replace }: (typeof placed)[number]) => at.to - at.from - replace.length
  placed.sort((a, b) => takenOut(b) - takenOut(a))
  const changes: TextEdit[] = []
  const [now, later]: [E[], E[]] = [[], []]
  for (const { edit, at, replace } of placed) {
    const whole = { from: at.from, to: at.to, gone: text.slice(at.from, at.to), insert: replace }
    // What others quote too is left as it is, but for the words that change.
    const isQuoted = placed.some((other) => other.at !== at && meet(other.at, whole))
    const own = isQuoted
      ? suggestionEdits(whole.gone, replace).map((one) => ({ ...one, from: at.from + one.from, to: at.from + one.to }))
      : [whole]
    const isFree = !own.some((one) => changes.some((other) => meet(one, other)))
    if (isFree) changes.push(...own)
    ;(isFree ? now : later).push(edit)
  }
  changes.sort((a, b) => a.from - b.from || a.to - b.to)
  const { lines, done } = withEdits(linesOf(withEditsMade(text, changes)), later)
  return { lines, done: [...now, ...done] }
}

/** The book's pages that a review names, with its changes. It was made on what these are now if no copy of them was kept. */
async function pagesNamed(project: ProjectRecord, review: Review): Promise<CopyPage[]> {
  const edits = (await withFiles(project, review)).filter(({ file }) => file)
  const pages = [...groupBy(edits, ({ file }) => file ?? '')].map(async ([file, ofPage]) => {
    const was = paragraphsOf(await readPageText(project.folder, file).catch(() => ''), project)
    const name = ofPage[0].page
    const edits = ofPage.filter(isChange)
    const { lines: now, done } = withEdits(was, edits.filter(isUndecided))
    const left = new Set(edits.filter((edit) => !done.includes(edit)).map(({ id }) => id))
    return { name, sentAs: name, file, was, now, edits, left }
  })
  return Promise.all(pages)
}

/** The pages that a review was made on, in its names, each with its changes. */
export function pagesWithEdits(texts: Texts, review: Pick<Review, 'edits' | 'renamed'>) {
  const pages = pagesOfCopy(texts, review)
  const withName = cached((name: string) => pages.filter((page) => samePageName(page.name, name)))
  // A production note may have the name of a chapter.
  const pageOf = ({ page, find }: SuggestedEdit) => {
    const named = withName(page)
    return named.find(({ text }) => named.length === 1 || looseText(text).includes(looseText(find))) ?? named[0]
  }
  const editsOn = groupBy(review.edits.filter(isChange), pageOf)
  return pages.map((page) => ({ ...page, edits: editsOn.get(page) ?? [] }))
}

async function pagesSent(project: ProjectRecord, review: Review, asSent: Texts, returned?: Texts): Promise<CopyPage[]> {
  const now = new Map([...(returned ?? [])].map(([file, text]) => [file, paragraphsOf(text, project)]))
  const standing = new Set([...now.values()].flat())
  const { filesOf } = await pageFinder(project, review)
  return pagesWithEdits(asSent, review).map(({ name, sentAs, folder, text, edits }) => {
    const was = paragraphsOf(text, project)
    const files = filesOf(name)
    const file = files.find((one) => folderOf(one) === folder) ?? files[0] ?? ''
    // A review tells of it in no other way.
    const isRemoved = review.notPlaceable.some((sentence) => sentence.includes(`the page “${name}”`))
    if (!returned) return { name, sentAs, file, was, now: made(was, edits), edits, isRemoved }
    // Of a page that is removed, only what stands elsewhere goes.
    const left = now.get(`${folder}/${name}.md`) ?? was.filter((line) => !standing.has(line))
    return { name, sentAs, file, was, now: left, isRemoved }
  })
}

async function copyInWord(project: ProjectRecord, review: Review, { pages, sent }: WordCopy): Promise<EditorsCopy> {
  const { filesOf } = await pageFinder(project, review)
  const inBook = pages.map((page) => ({ ...page, sentAs: page.name, file: filesOf(page.name)[0] ?? '' }))
  return { pages: inBook, sent: sent ? [sent] : [], goesOn: !!sent, renamed: [] }
}

/** What a return was, as it is stored for the next one. */
export const returnedPages = (copy: readonly CopyPage[]): ReturnedPage[] =>
  copy.flatMap(({ sentAs, name, file, isNew, comes, was, now }) => {
    if (isNew) return { name, lines: now, isNew, added: comes && !file ? undefined : file }
    return was === now ? [] : { name: sentAs, lines: now }
  })

/** Earlier versions of the application stored no copy. */
const pagesReturned = (project: ProjectRecord, sent: CopyPage[], last: ReviewConversation): ReturnedPage[] =>
  last.copy ?? [
    ...sent.flatMap(({ name, sentAs, was }) => {
      const edits = editsOf(last).filter((edit) => isChange(edit) && samePageName(edit.page, name))
      return edits.length > 0 ? { name: sentAs, lines: made(was, edits) } : []
    }),
    ...last.messages.flatMap(({ pages = [] }) =>
      pages.map(({ name, text, added }) => ({ name, lines: paragraphsOf(text, project), isNew: true as const, added })),
    ),
  ]

/** Whether the editor went on in the copy that he had returned. */
function isReturnedAgain(copy: readonly CopyPage[], returned: readonly ReturnedPage[]): boolean {
  const isNamed = cached((page: CopyPage) =>
    returned.some(({ name, isNew }) => !isNew && samePageName(page.sentAs, name)),
  )
  const changed = copy.filter((page) => page.now !== page.was || isNamed(page))
  const last = [...returned.map(({ lines }) => lines), ...changed.flatMap((page) => (isNamed(page) ? [] : [page.was]))]
  const [sent, now] = [changed.flatMap(({ was }) => was), changed.flatMap(({ now }) => now)]
  return returned.length > 0 && goesOn(sent, last.flat(), now)
}

export interface EditorsCopy {
  pages: CopyPage[]
  /** The pages as they were sent, if he has returned the copy since. */
  sent: string[][]
  /** He went on in the copy that he had returned before. */
  goesOn: boolean
  /** Pages that came as new with an earlier return, and have another name in his copy now. */
  renamed: RenamedPage[]
}

/** `asSent` are the texts of the pages that were sent, by file, if they are known, and `last` is the return before. */
export async function editorsCopy(
  project: ProjectRecord,
  review: Review,
  { asSent, asReturned, fromWord }: { asSent: Texts; asReturned?: Texts; fromWord?: WordCopy },
  last?: ReviewConversation,
): Promise<EditorsCopy> {
  if (fromWord) return copyInWord(project, review, fromWord)
  const kept = await pagesSent(project, review, asSent, asReturned)
  const sent = kept.length > 0 ? kept : await pagesNamed(project, review)
  const staying = new Set(sent.flatMap(({ file, isRemoved }) => (isRemoved ? [] : file)))
  const come: CopyPage[] = []
  for (const page of review.pages ?? []) {
    if (page.section === 'notes') continue
    const file = (await fileOfNewPage(project, page, staying)) ?? ''
    if (file) staying.add(file)
    const { name } = page
    // She may have made the same page, with another title.
    const isHers = file !== '' && (await hasSameWords(project.folder, file, page))
    const text = isHers ? await readPageText(project.folder, file) : page.text
    come.push({ name, sentAs: name, file, isNew: true, comes: page, was: [], now: paragraphsOf(text, project) })
  }
  const returned = last && kept.length > 0 ? pagesReturned(project, sent, last) : []
  if (!isReturnedAgain([...sent, ...come], returned))
    return { pages: [...sent, ...come], sent: [], goesOn: false, renamed: [] }

  const names = new Map(allPages(project).map(({ file, name }) => [file, name]))
  const renamed: RenamedPage[] = []
  const left = new Set(come)
  const isNamed = (page: CopyPage) => returned.some(({ name, isNew }) => isNew && samePageName(page.name, name))
  // What could not be added comes anew.
  const known = returned.flatMap(({ name, lines, added }): CopyPage | [] => {
    if (added === undefined) return []
    const page =
      [...left].find((one) => samePageName(one.name, name)) ??
      [...left].find((one) => !isNamed(one) && hasMostOf(one.now.join('\n'))(lines.join('\n')))
    if (page) left.delete(page)
    const inBook = names.get(added)
    const file = inBook === undefined ? '' : added
    if (page && inBook !== undefined && page.name !== name && samePageName(inBook, name))
      renamed.push({ file, from: inBook, to: page.name })
    const now = page?.now ?? []
    return { name: page?.name ?? name, sentAs: name, file, isNew: true, was: lines, now, isRemoved: !page }
  })
  const pages = [
    ...sent.map((page) => {
      const last = returned.find(({ name, isNew }) => !isNew && name === page.sentAs)
      return last ? { ...page, was: last.lines, edits: undefined } : page
    }),
    ...left,
    ...known,
  ]
  // Of a page that he has removed, only what stands elsewhere in his copy goes.
  const standing = new Set(pages.flatMap(({ now }) => now))
  const now = (page: CopyPage) =>
    page.isNew && page.isRemoved ? page.was.filter((line) => !standing.has(line)) : page.now
  return {
    pages: pages.map((page) => ({ ...page, now: now(page) })),
    sent: sent.map(({ was }) => was),
    goesOn: true,
    renamed,
  }
}
