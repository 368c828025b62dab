// What the author has made of the paragraphs that an edit quotes, told by their places on the page as it was sent. Their
// words would not do for a line such as “Yes.”, which may stand there twice.

import type { ProjectRecord } from '../../shared/book/project'
import { heirsInPlace } from '../../shared/reviews/align'
import { lcsPairs } from '../../shared/reviews/lcs'
import { type Change, linesOf, PARAGRAPH_BREAK } from '../../shared/reviews/lines'
import type { SuggestedEdit } from '../../shared/reviews/review'
import type { PageTexts } from '../../shared/reviews/tellingPassages'
import { cached, groupBy } from '../../shared/values'
import { type CopyPage, paragraphsOf } from './copyPages'
import { samePageName } from './reviewedFiles'

/** A paragraph that an edit quotes. */
export interface Quoted {
  line: string
  isTaken: boolean
  /** What the author has in its place. Undefined where that cannot be told. */
  own?: string[]
}

/** Returns what an edit quotes if all it does is to take paragraphs. */
export function quoteSearch(project: ProjectRecord, texts: PageTexts, copy: readonly CopyPage[]) {
  const pageOf = cached(({ accepted, file }: CopyPage) => ({
    starts: groupBy([...accepted.keys()], (index) => accepted[index]),
    heirs: heirsInPlace(accepted, paragraphsOf(texts.get(file) ?? '', project)),
  }))
  return ({ page, file, find, replace }: SuggestedEdit): Quoted[] => {
    const [was, now] = [linesOf(find), linesOf(replace)]
    const kept = new Set(lcsPairs(was, now).map(([index]) => index))
    if (kept.size < now.length || kept.size === was.length) return []
    const sent = file ? copy.find((one) => one.file === file && samePageName(one.name, page)) : undefined
    const { starts, heirs } = sent?.sent.length ? pageOf(sent) : {}
    const isQuoted = (start: number) => was.every((line, k) => sent?.accepted[start + k] === line)
    const [start, second] = starts?.get(was[0])?.filter(isQuoted) ?? []
    const isTold = start !== undefined && second === undefined
    return was.map((line, k) => ({ line, isTaken: !kept.has(k), own: isTold ? heirs?.[start + k] : undefined }))
  }
}

/** What such an edit does in the author's words. Undefined if that is the same, or if they cannot be told. */
export function inOwnWords(quoted: readonly Quoted[]): Change | undefined {
  const textOf = (lines: readonly Quoted[]) => lines.flatMap(({ own = [] }) => own).join(PARAGRAPH_BREAK)
  const [find, replace] = [textOf(quoted), textOf(quoted.filter(({ isTaken }) => !isTaken))]
  const isSame = quoted.every(({ line, own }) => own?.join('\n') === line)
  return isSame || find === replace || quoted.some(({ own }) => !own) ? undefined : { find, replace }
}
