// An AI app quotes only some words of a paragraph, also where it begins a new one behind them. An editor's edit quotes
// whole paragraphs, so that a new one goes beside them and never into what the author has joined since.

import type { ProjectRecord } from '../../shared/book/project'
import { pageBlocks } from '../../shared/pageHtml/pageBlocks'
import { findPlaces, type TextBlock } from '../../shared/reviews/locate'
import { isChange, type Review, type SuggestedEdit } from '../../shared/reviews/review'
import { linesOf } from '../../shared/reviews/suggestionEdits'
import { groupBy } from '../../shared/values'
import { readPageText } from '../book/pages/pageStore'
import { pageFinder, withFiles } from './reviewedFiles'

const addsParagraph = (edit: SuggestedEdit) =>
  isChange(edit) && linesOf(edit.replace).length > linesOf(edit.find).length

/** The review with whole paragraphs quoted wherever it adds one. */
export async function quotingParagraphs(project: ProjectRecord, review: Review): Promise<Review> {
  const adding = review.edits.filter(addsParagraph)
  if (adding.length === 0) return review
  const named = await withFiles(project.folder, adding, await pageFinder(project, review))
  const whole = new Map<string, SuggestedEdit>()
  for (const [file = '', edits] of groupBy(named, ({ file }) => file)) {
    const blocks = pageBlocks(await readPageText(project.folder, file).catch(() => ''), project.format)
    for (const edit of edits) whole.set(edit.id, inWholeParagraphs(blocks, edit))
  }
  return {
    ...review,
    edits: review.edits.map((edit) => {
      const { find, replace } = whole.get(edit.id) ?? edit
      return { ...edit, find, replace }
    }),
  }
}

function inWholeParagraphs(blocks: readonly TextBlock[], edit: SuggestedEdit): SuggestedEdit {
  const [at, second] = /^\n|\n$/.test(edit.find) ? [] : findPlaces(blocks, edit.find)
  const first = blocks.findLast(({ pos }) => at && pos <= at.from)
  const last = blocks.findLast(({ pos }) => at && pos <= at.to)
  if (!at || second || !first || !last) return edit
  const before = first.text.slice(0, at.from - first.pos).trimStart()
  const after = last.text.slice(at.to - last.pos).trimEnd()
  const [find, replace] = [edit.find, edit.replace].map((words) => before + words + after) as [string, string]
  return { ...edit, find, replace }
}
