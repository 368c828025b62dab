// A publishing house and its author go on at the same time. What she has returned is in her text, and in part in that of the
// house: what it has changed since its last send, it has changed in both.

import { inFolder } from '../../shared/book/folders'
import type { ProjectRecord } from '../../shared/book/project'
import { withoutParts } from '../../shared/reviews/longEdits'
import { mergedBook } from '../../shared/reviews/merge/mergedBook'
import { renamedPages } from '../../shared/reviews/merge/samePages'
import type { Review } from '../../shared/reviews/review'
import { pagesWithEdits, type Texts } from './editorsCopy'
import { newPageWriter } from './newPages/newPageText'
import { made, paragraphsOf } from './pageParagraphs'

/**
 * The pages of a send as the author returned them last, and as the house has them `now`, with whatever it has not taken of
 * hers: so these differ only by its own changes. `returned` has the newest first.
 */
export function houseTexts(project: ProjectRecord, sent: Texts, now: Texts, returned: readonly Review[]) {
  // The house may have renamed pages since.
  const renamed = renamedPages(
    [...sent].filter(([file]) => !now.has(file)),
    [...now].filter(([file]) => !sent.has(file)),
  )
  const asSent = new Map([...renamed].map(([file, to]) => [to, file]))
  const texts = { was: sent, now: withFilesOf(asSent, now) }
  const both = returned.reduceRight((texts, review) => sinceReturned(project, texts, review), texts)
  return { ...both, now: withFilesOf(renamed, both.now) }
}

const withFilesOf = (files: ReadonlyMap<string, string>, texts: Texts): Texts =>
  new Map([...texts].map(([file, text]) => [files.get(file) ?? file, text]))

function sinceReturned(project: ProjectRecord, { was, now }: { was: Texts; now: Texts }, review: Review) {
  const read = (text = '') => paragraphsOf(text, project)
  const edited = pagesWithEdits(was, { ...review, edits: withoutParts(review.edits) })
  const hers = new Map(
    [...was.keys()].map((file, index) => [file, made(read(was.get(file)), edited[index]?.edits ?? [])]),
  )
  const added = new Map<string, string>()
  for (const { section, name, text } of review.pages ?? []) {
    const file = inFolder(project.folders[section === 'notes' ? 'notes' : 'chapters'], `${name}.md`)
    if (hers.has(file)) continue
    hers.set(file, read(text))
    added.set(file, text)
  }
  const files = [...new Set([...hers.keys(), ...now.keys()])]
  const { pages } = mergedBook(
    {
      was: files.map((file) => read(was.get(file))),
      his: files.map((file) => hers.get(file) ?? []),
      hers: files.map((file) => read(now.get(file))),
    },
    { knowsHis: true },
  )
  /** The pages that have any of these lines. */
  function written(texts: Texts, linesOf: (file: string, index: number) => readonly string[]): Texts {
    const write = newPageWriter(project, [...was.values()], [...texts.values()])
    return new Map(
      files.flatMap((file, index) => {
        const [text = added.get(file), lines] = [texts.get(file), linesOf(file, index)]
        if (text === undefined || (lines.length === 0 && !texts.has(file))) return []
        return [[file, lines.join('\n') === read(text).join('\n') ? text : write(text, lines)] as const]
      }),
    )
  }
  return { was: written(was, (file) => hers.get(file) ?? []), now: written(now, (_, index) => pages[index] ?? []) }
}
