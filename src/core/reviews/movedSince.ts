// The author may have moved paragraphs to other pages since the book was sent, as by splitting a chapter or joining two.

import type { ProjectRecord } from '../../shared/book/project'
import { looseText } from '../../shared/reviews/locate'
import type { SuggestedEdit } from '../../shared/reviews/review'
import { linesBrought, linesOf, linesTaken } from '../../shared/reviews/suggestionEdits'
import { cached, groupBy } from '../../shared/values'
import { readAllChapters } from '../book/pages/pageStore'
import type { AcceptedPage, ArrivedReview } from './conversations'
import { paragraphsOf } from './copyPages'
import { pagesOfCopy, samePageName } from './reviewedFiles'

/** Each paragraph stands between two line feeds. */
const joinLines = (paragraphs: string[]) => ['', ...paragraphs.flatMap((text) => looseText(text) || []), ''].join('\n')

/** The whole paragraphs that hold the words. Undefined when there are none, or others too. */
function paragraphsWith(page: string, words: string): string | undefined {
  const at = page.indexOf(words)
  const end = page.indexOf('\n', at + words.length)
  return at < 0 || page.includes(words, end) ? undefined : page.slice(page.lastIndexOf('\n', at), end + 1)
}

async function pagesAsSent(project: ProjectRecord, review: ArrivedReview): Promise<AcceptedPage[]> {
  const pages = await pagesOfCopy(project.folder, review)
  return pages.map(({ name, text }) => {
    const before = paragraphsOf(text, project)
    return { name, before, paragraphs: before }
  })
}

/**
 * Moves an edit to the page that has its paragraphs now. The words alone would not do: they may be gone from their page
 * and occur on another by chance. So the whole paragraphs must have been on the edit's page before, and on no other. On
 * `newPages`, which the editor has made, they stand where he put them.
 */
export async function afterMovedParagraphs(
  project: ProjectRecord,
  review: ArrivedReview,
  edits: SuggestedEdit[],
  newPages: ReadonlySet<string>,
) {
  if (!review.handoffId) return edits
  const chapters = await readAllChapters(project)
  const pages = new Map(chapters.map(({ file, text }) => [file, joinLines(paragraphsOf(text, project))]))
  const wordsOf = ({ find }: SuggestedEdit) => joinLines(linesOf(find)).slice(1, -1)
  const pagesWith = (words: string) =>
    [...pages].flatMap(([file, text]) => (!newPages.has(file) && text.includes(words) ? file : []))
  const isAstray = (edit: SuggestedEdit) =>
    !edit.file || (pages.get(edit.file)?.includes(wordsOf(edit)) === false && pagesWith(wordsOf(edit)).length > 0)
  const astray = new Set(edits.filter(isAstray))
  if (astray.size === 0) return edits

  const copy = (review.accepted ?? (await pagesAsSent(project, review))).map(
    ({ name, file = '', before, paragraphs }) => ({
      name,
      file,
      before: joinLines(before),
      text: joinLines(paragraphs),
    }),
  )
  /** The page that has most of one that is gone. All its edits go there, or a move would be made by half. */
  const heirOf = cached((own: (typeof copy)[number]) => {
    const others = new Set(copy.flatMap((page) => (page === own ? [] : page.text.split('\n'))))
    const telling = own.text.split('\n').filter((paragraph) => !others.has(paragraph))
    const held = (text: string) => telling.filter((paragraph) => text.includes(`\n${paragraph}\n`)).length
    const isHeir = (text: string) => held(text) > 0 && held(text) * 2 >= telling.length
    return [...pages].find(([file, text]) => !newPages.has(file) && isHeir(text))?.[0] ?? ''
  })
  const inPlace = edits.filter((edit) => !astray.has(edit))
  const onPages = groupBy(inPlace, ({ file }) => file)
  /** Where the editor has put the paragraph there himself, or cuts it there too, the edit is not for that page. */
  const movedTo = (file: string, edit: SuggestedEdit) => {
    const taken = linesTaken(edit)
    const isHis = (other: SuggestedEdit) =>
      linesBrought(other).some((line) => taken.includes(line)) ||
      (!edit.replace && !other.replace && other.find === edit.find)
    return onPages.get(file)?.some(isHis) ? edit : { ...edit, file }
  }
  return edits.map((edit) => {
    const own = astray.has(edit) && copy.find(({ name }) => samePageName(name, edit.page))
    if (!own) return edit
    const heir = !edit.file && own.text.includes(wordsOf(edit)) && heirOf(own)
    if (heir) return movedTo(heir, edit)
    const whole = paragraphsWith(own.text, wordsOf(edit))
    const isAnothers = (page: typeof own) => page !== own && !newPages.has(page.file)
    if (!whole || copy.some((page) => isAnothers(page) && page.before.includes(whole))) return edit
    // What the author has accepted on its new page is not there by her own hand.
    const accepted = copy.flatMap(({ file, text }) => (text.includes(whole) ? file : []))
    const [file, other] = pagesWith(whole).filter((file) => !accepted.includes(file))
    return file && !other ? movedTo(file, edit) : edit
  })
}
