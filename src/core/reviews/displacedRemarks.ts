// Where a remark goes if its words do not stand just once on its page: with the sentence that the author has made of them, or
// into the letter.

import { samePageName } from '../../shared/book/names'
import type { ProjectRecord } from '../../shared/book/project'
import { type Sentence, sameSentences, sentencesOf } from '../../shared/reviews/merge/passages'
import type { SuggestedEdit } from '../../shared/reviews/review'
import { blocksOf, findPlaces, locateFind } from '../../shared/reviews/text/locate'
import { readPageText } from '../book/pages/pageStore'
import type { CopyPage } from './editorsCopy'
import type { OpeningPlan } from './openingPlan'
import { paragraphsOf } from './pageParagraphs'
import { chapterTexts } from './reviewedFiles'

/** By the ids of such remarks: the words that she has in their place, or `byHand`. */
export async function displacedRemarks(
  project: ProjectRecord,
  edits: readonly SuggestedEdit[],
  copy: readonly CopyPage[],
  { newPages, renames }: Pick<OpeningPlan, 'newPages' | 'renames'>,
): Promise<Map<string, Pick<SuggestedEdit, 'rebased' | 'byHand' | 'file'>>> {
  const displaced: { remark: SuggestedEdit; isGone: boolean }[] = []
  for (const remark of edits.filter(({ noteDue }) => noteDue)) {
    const newPage = newPages.find(({ name }) => samePageName(name, remark.page))
    const file = remark.file || renames.find(({ to }) => samePageName(to, remark.page))?.page.file
    const text = file ? await readPageText(project.folder, file).catch(() => '') : (newPage?.text ?? '')
    const { status } = locateFind(blocksOf(paragraphsOf(text, project)), remark.find)
    if (status !== 'placed') displaced.push({ remark, isGone: status === 'not_found' })
  }
  if (displaced.length === 0) return new Map()
  const texts = [...(await chapterTexts(project))]
  const own = sentencesOf(texts.map(([, text]) => paragraphsOf(text, project)))
  const heirs = sameSentences(sentencesOf(copy.map(({ now }) => now)), own)
  return new Map(
    displaced.map(({ remark, isGone }) => {
      const page = copy.findIndex(({ name }) => samePageName(name, remark.page))
      const isAbout = ({ page: its, text }: Sentence) =>
        its === page && (remark.find.includes(text) || findPlaces(blocksOf([text]), remark.find).length > 0)
      const about = isGone ? heirs.filter(([one]) => isAbout(one)) : []
      // A short one may be anywhere.
      const [heir] = about.map(([, own]) => own).sort((a, b) => b.text.length - a.text.length)
      const [file] = texts[heir?.page ?? -1] ?? []
      const isOnce = heir && own.filter(({ text }) => text.includes(heir.text)).length === 1
      return [remark.id, isOnce ? { file, rebased: { find: heir.text, replace: heir.text } } : { byHand: true }]
    }),
  )
}
