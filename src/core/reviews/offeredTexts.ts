// A review brings the author of a house's book words and Notes. What else the house has changed, she is told, and may leave as it
// is: that she lacks it is no change of hers.

import { inFolder } from '../../shared/book/folders'
import type { ProjectRecord } from '../../shared/book/project'
import { parseNote } from '../../shared/book/text/notes'
import type { RenamedPage } from '../../shared/reviews/review'
import { alignedStretches } from '../../shared/reviews/text/align'
import { PARAGRAPH_BREAK } from '../../shared/reviews/text/lines'
import { readPageText } from '../book/pages/pageStore'
import type { Texts } from './editorsCopy'
import { footnoteReader } from './newPages/footnotes'
import { newPageWriter } from './newPages/newPageText'
import { editsTo, made, paragraphsOf } from './pageParagraphs'
import { pagesOfCopy } from './reviewedFiles'

const isNote = (paragraph: string) => !!parseNote(paragraph.trim())

/** Before and after all of a page's paragraphs. */
const EDGE = '\0'

/** The text as it `was`, with the Notes that it has `now`, and with what she has by herself as it is now. */
function withOwn(was: string, now: string, hers: string, gap: string): string {
  const [before, after] = [was.trimEnd().split(gap), now.trimEnd().split(gap)]
  const own = [EDGE, hers.trimEnd(), EDGE].join(gap)
  const paragraphs = alignedStretches(before, after).flatMap(({ gone, came }) => {
    const [old, current] = [before.slice(...gone), after.slice(...came)]
    const withNeighbours = [EDGE, ...after, EDGE].slice(came[0], came[1] + 2).join(gap)
    if (own.includes(withNeighbours)) return current
    return [...old.filter((paragraph) => !isNote(paragraph)), ...current.filter(isNote)]
  })
  return paragraphs.join(gap) + was.slice(was.trimEnd().length)
}

/** The house's pages as their author has them once she accepts all that she is offered. `was` has them as they were before. */
export async function offeredTexts(
  project: ProjectRecord,
  { was, now, renamed }: { was: Texts; now: Texts; renamed?: RenamedPage[] },
): Promise<Texts> {
  const write = newPageWriter(project, [...was.values()], [...was.values()])
  const { bodyOf, withBody } = footnoteReader(project)
  const gap = project.format === 'classic' ? '\n' : PARAGRAPH_BREAK
  const editsNow = editsTo(project, now)
  const offered = new Map(now)
  for (const { name, folder, text } of pagesOfCopy(was, { renamed })) {
    const file = inFolder(folder, `${name}.md`)
    const theirs = now.get(file)
    const hers = await readPageText(project.folder, file).catch(() => undefined)
    if (theirs === text || (theirs ?? hers) === undefined) continue
    const page = withBody(text, withOwn(bodyOf(text), bodyOf(theirs ?? text), bodyOf(hers ?? ''), gap)).text
    offered.set(file, write(page, made(paragraphsOf(page, project), editsNow(name, folder, page))))
  }
  return offered
}
