// An editor's copy of the book: as he had it, and as he has it now. A review tells only what he has changed since it was sent.

import { folderOf } from '../../shared/book/folders'
import { samePageName } from '../../shared/book/names'
import type { ProjectRecord } from '../../shared/book/project'
import { isChange, isUndecided, type Review, type ReviewPage, type SuggestedEdit } from '../../shared/reviews/review'
import { looseText } from '../../shared/reviews/text/locate'
import { cached, groupBy, squeeze } from '../../shared/values'
import type { WordCopy } from '../../shared/word/wordReview'
import { readPageText } from '../book/pages/pageStore'
import { editsTo, paragraphsOf, withEdits } from './pageParagraphs'
import { pageFinder, pagesOfCopy, withFiles } from './reviewedFiles'
import { fileOfNewPage, withoutTitle } from './reviewPages'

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

export interface SentReview extends Review {
  /** What the sentences call whoever has made it. */
  sender: string
  /** The texts that went out with it, by file. None of a review that was made on the book as it is. */
  asSent: Texts
}

/** What his changes make of a page. */
function withHis(was: string[], edits: SuggestedEdit[]): Pick<CopyPage, 'was' | 'now' | 'edits' | 'left'> {
  const { lines, done } = withEdits(was, edits.filter(isUndecided))
  const left = new Set(edits.filter((edit) => !done.includes(edit)).map(({ id }) => id))
  return { was, now: lines, edits, left }
}

/** The book's pages that a review names, with its changes. It was made on what these are now if no copy of them was kept. */
async function pagesNamed(project: ProjectRecord, review: Review): Promise<CopyPage[]> {
  const edits = (await withFiles(project, review)).filter(({ file }) => file)
  const pages = [...groupBy(edits, ({ file }) => file ?? '')].map(async ([file, ofPage]) => {
    const was = paragraphsOf(await readPageText(project.folder, file).catch(() => ''), project)
    const name = ofPage[0].page
    return { name, sentAs: name, file, ...withHis(was, ofPage.filter(isChange)) }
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

async function pagesSent(project: ProjectRecord, review: SentReview, asReturned?: Texts) {
  const editsNow = asReturned && editsTo(project, asReturned, review.sender)
  const { filesOf } = await pageFinder(project, review)
  return pagesWithEdits(review.asSent, review).map(({ name, sentAs, folder, text, edits: told }): CopyPage => {
    const was = paragraphsOf(text, project)
    const files = filesOf(name)
    const file = files.find((one) => folderOf(one) === folder) ?? files[0] ?? ''
    // A review tells of it in no other way.
    const isRemoved = review.notPlaceable.some((sentence) => sentence.includes(`the page “${name}”`))
    return { name, sentAs, file, ...withHis(was, editsNow?.(name, folder, text) ?? told), isRemoved }
  })
}

export async function pagesInWord(project: ProjectRecord, review: Review, { pages }: WordCopy): Promise<CopyPage[]> {
  const { filesOf } = await pageFinder(project, review)
  return pages.map((page) => ({ ...page, sentAs: page.name, file: filesOf(page.name)[0] ?? '' }))
}

/** Its pages that were `sent`, and those that `come` with it. `asReturned` are the texts that came back, if they are known. */
export async function editorsCopy(project: ProjectRecord, review: SentReview, asReturned?: Texts) {
  const kept = await pagesSent(project, review, asReturned)
  const sent = kept.length > 0 ? kept : await pagesNamed(project, review)
  const staying = new Set(sent.flatMap(({ file, isRemoved }) => (isRemoved ? [] : file)))
  const come: CopyPage[] = []
  for (const page of review.pages ?? []) {
    if (page.section === 'notes') continue
    const { name } = page
    const file = (await fileOfNewPage(project, page, staying)) ?? ''
    if (file) staying.add(file)
    const own = file && (await readPageText(project.folder, file).catch(() => ''))
    const bodyOf = (text: string) => paragraphsOf(withoutTitle(text), project).map(squeeze).join('\n')
    // She may have made the same page, with another title.
    const text = own && bodyOf(own) === bodyOf(page.text) ? own : page.text
    come.push({ name, sentAs: name, file, isNew: true, comes: page, was: [], now: paragraphsOf(text, project) })
  }
  return { sent, come }
}
