// A copy that its editor has returned before. His next return is compared with what he had made of it then, so that only what is
// new is offered.

import { samePageName } from '../../shared/book/names'
import { allPages, type ProjectRecord } from '../../shared/book/project'
import { editsOf, type ReturnedPage } from '../../shared/reviews/conversation'
import { goesOn } from '../../shared/reviews/goesOn'
import { samePages } from '../../shared/reviews/merge/samePages'
import { isChange, type RenamedPage } from '../../shared/reviews/review'
import type { WordCopy } from '../../shared/word/wordReview'
import type { ReviewConversation } from './conversations'
import { type CopyPage, editorsCopy, pagesInWord, type SentReview, type Texts } from './editorsCopy'
import { made, paragraphsOf } from './pageParagraphs'

/** What a return was, as it is stored for the next one. */
export const returnedPages = (copy: readonly CopyPage[]): ReturnedPage[] =>
  copy.flatMap(({ sentAs, name, file, isNew, comes, was, now }) => {
    if (isNew) return { name, lines: now, isNew, added: comes && !file ? undefined : file }
    return was === now ? [] : { name: sentAs, lines: now }
  })

/** The pages that he had changed or added with the return before. Earlier versions of the application stored none. */
const lastReturned = (project: ProjectRecord, sent: CopyPage[], before: ReviewConversation): ReturnedPage[] =>
  before.copy ?? [
    ...sent.flatMap(({ name, sentAs, was }) => {
      const edits = editsOf(before).filter((edit) => isChange(edit) && samePageName(edit.page, name))
      return edits.length > 0 ? { name: sentAs, lines: made(was, edits) } : []
    }),
    ...before.messages.flatMap(({ pages = [] }) =>
      pages.map(({ name, text, added }) => ({ name, lines: paragraphsOf(text, project), isNew: true as const, added })),
    ),
  ]

export interface ReturnedCopy {
  pages: CopyPage[]
  /** The pages as they were sent, if he has returned the copy since. */
  sent: string[][]
  /** He went on in the copy that he had returned before. */
  goesOn: boolean
  /** Pages that came as new with an earlier return, and have another name in his copy now. */
  renamed: RenamedPage[]
}

/** A new page may be called otherwise each time. */
const withoutTitle = (name: string, [title = '', ...lines]: readonly string[]) =>
  samePageName(title, name) ? lines : [title, ...lines]

/** `before` is the return before. */
export async function returnedCopy(
  project: ProjectRecord,
  review: SentReview,
  { asReturned, fromWord }: { asReturned?: Texts; fromWord?: WordCopy },
  before?: ReviewConversation,
): Promise<ReturnedCopy> {
  if (fromWord) {
    const sent = fromWord.pages.flatMap(({ sent }) => (sent ? [sent] : []))
    return { pages: await pagesInWord(project, review, fromWord), sent, goesOn: sent.length > 0, renamed: [] }
  }
  const { sent, come } = await editorsCopy(project, review, asReturned)
  const last = before && review.asSent.size > 0 ? lastReturned(project, sent, before) : []
  const linesOf = ({ sentAs, was }: CopyPage) =>
    last.find(({ name, isNew }) => !isNew && samePageName(sentAs, name))?.lines ?? was
  const added = last.filter(({ isNew }) => isNew)
  const changed = sent.filter((page) => page.now !== page.was || linesOf(page) !== page.was)
  const [was, then, now] = [
    changed.flatMap((page) => page.was),
    [...changed.flatMap(linesOf), ...added.flatMap(({ name, lines }) => withoutTitle(name, lines))],
    [...changed.flatMap((page) => page.now), ...come.flatMap(({ name, now }) => withoutTitle(name, now))],
  ]
  // The author may open a later return first.
  const isLater = (before?.fromEditor.returnedAt ?? 0) <= review.returnedAt
  // He may have begun anew in another one.
  if (last.length === 0 || !(isLater ? goesOn(was, then, now) : goesOn(was, now, then)))
    return { pages: [...sent, ...come], sent: [], goesOn: false, renamed: [] }

  const { known, left, renamed } = knownPages(project, come, added)
  const pages = [
    ...sent.map((page) => (linesOf(page) === page.was ? page : { ...page, was: linesOf(page), edits: undefined })),
    ...left,
    ...known,
  ]
  // Of a page that he has removed, only what stands elsewhere in his copy goes.
  const standing = new Set(pages.flatMap(({ now }) => now))
  const nowOn = (page: CopyPage) =>
    page.isNew && page.isRemoved ? page.was.filter((line) => !standing.has(line)) : page.now
  return {
    pages: pages.map((page) => ({ ...page, now: nowOn(page) })),
    sent: sent.map(({ was }) => was),
    goesOn: true,
    renamed,
  }
}

/** Those that he had `added` with an earlier return, as they are in the copy now. One that could not come into the book comes anew. */
function knownPages(project: ProjectRecord, come: readonly CopyPage[], added: readonly ReturnedPage[]) {
  const names = new Map(allPages(project).map(({ file, name }) => [file, name]))
  const renamed: RenamedPage[] = []
  const left = new Set(come)
  const isNamed = (page: CopyPage) => added.some(({ name }) => samePageName(page.name, name))
  const alike = samePages(
    added.map(({ lines }) => lines),
    come.map((page) => (isNamed(page) ? [] : page.now)),
  )
  const known = added.flatMap(({ name, lines, added: file }, index): CopyPage | [] => {
    if (file === undefined) return []
    const page = [
      ...come.filter((one) => samePageName(one.name, name)),
      ...alike.flatMap(([was, now]) => (was === index && come[now]) || []),
    ].find((one) => left.has(one))
    if (page) left.delete(page)
    const inBook = names.get(file)
    // One of her own that reads the same by now has another title.
    const isOther = page && page.file !== file
    if (page && inBook !== undefined && page.name !== name && samePageName(inBook, name))
      renamed.push({ file, from: inBook, to: page.name })
    return {
      name: page?.name ?? name,
      sentAs: name,
      file: inBook === undefined ? '' : file,
      isNew: true,
      was: lines,
      now: isOther ? paragraphsOf(page.comes?.text ?? '', project) : (page?.now ?? []),
      isRemoved: !page,
    }
  })
  return { known, left, renamed }
}
