// Paragraphs that the editor has put on a new page, and in which the author has written since: they stand there as she has
// them now.

import type { ProjectRecord } from '../../shared/book/project'
import { pageBlocks, readWords } from '../../shared/pageHtml/pageBlocks'
import { linesOf, PARAGRAPH_BREAK } from '../../shared/reviews/lines'
import { inWordsOfBoth, movedAmong } from '../../shared/reviews/pageMoves'
import { inOwnParagraphs } from '../../shared/reviews/rebase'
import type { ReviewPage, SuggestedEdit } from '../../shared/reviews/review'
import type { PageTexts } from '../../shared/reviews/tellingPassages'
import { cached } from '../../shared/values'
import { type CopyPage, lookalikeSearch } from './copyPages'

/** A paragraph as it is written in its page's file, or what stands between two, and its words. */
interface Written {
  written: string
  words: string
}

function writtenParagraphs(text: string, { format }: ProjectRecord): Written[] {
  const pieces = text.split(format === 'classic' ? /(\n+)/ : /(\n\s*\n)/)
  return pieces.map((written) => ({ written, words: written.trim() && readWords(written, format).trim() }))
}

/** The only one with these words. A footnote's text is elsewhere, and may be another one on the new page. */
function writtenAs(paragraphs: readonly Written[], words?: string): Written | undefined {
  const [found, second] = paragraphs.filter((paragraph) => paragraph.words === words)
  return found && !second && !found.written.includes('[^') ? found : undefined
}

const isPlain = ({ written, words }: Written) => written.trim() === words

/**
 * The page with `lines`, which the edits cut elsewhere, as the author has them there. `corrected` are those of which that can be
 * told, with her words.
 */
export function withOwnParagraphs(
  project: ProjectRecord,
  texts: PageTexts,
  edits: readonly SuggestedEdit[],
  page: ReviewPage,
  lines: readonly string[],
  copy: readonly CopyPage[],
) {
  const textOf = (file?: string) => texts.get(file ?? '') ?? ''
  const blocksOf = cached((file?: string) => pageBlocks(textOf(file), project.format))
  const paragraphsOf = cached((file?: string) => writtenParagraphs(textOf(file), project))
  const lookalikesOf = lookalikeSearch(project, texts, copy)
  const paragraphs = writtenParagraphs(page.text, project)
  const words = paragraphs.map((paragraph) => paragraph.words)
  // One that he took elsewhere as it was is no other one corrected.
  const taken = new Set(edits.flatMap(({ find, replace }) => (replace ? [] : linesOf(find))))
  const corrected = new Map<string, string>()
  const now = new Map<Written, string>()
  for (const line of lines) {
    const [cut, another] = edits.filter(({ find, replace }) => !replace && linesOf(find).includes(line))
    const own = cut && !another && inOwnParagraphs(blocksOf(cut.file), line, lookalikesOf({ ...cut, find: line }))
    if (!own) continue
    const parts = linesOf(own)
    const others = words.filter((other) => other === line || !taken.has(other))
    const his = writtenAs(paragraphs, movedAmong(others, line))
    const hers = parts.flatMap((part) => writtenAs(paragraphsOf(cut.file), part) ?? [])
    if (!his || hers.length < parts.length || now.has(his)) continue
    const both = inWordsOfBoth(line, his.words, parts)
    // What both have corrected has no marks that tell how it is written.
    const isTold = both === parts || [his, ...hers].every(isPlain)
    if (!both || !isTold) continue
    const written = both === parts ? hers.map((paragraph) => paragraph.written.trim()) : both
    now.set(
      his,
      his.written.replace(his.written.trim(), () =>
        written.join(project.format === 'classic' ? '\n' : PARAGRAPH_BREAK),
      ),
    )
    corrected.set(line, own)
  }
  const ownText = paragraphs.map((paragraph) => now.get(paragraph) ?? paragraph.written).join('')
  return { page: corrected.size > 0 ? { ...page, ownText } : page, corrected }
}
