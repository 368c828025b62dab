// What heads the chapters of a manuscript: a label or a number that comes again and again, or titles that are set apart.

import { byLook } from './headsByLook'
import { byNumber, byOwnLabel } from './headsCounted'
import { bySetting } from './headsSetApart'
import { isPart, isRepeated, LOWEST_HEADING, type Manuscript, type Paragraph } from './manuscript'
import { kindOfWord, labelOf } from './titles'

/** "Chapter 3", in any language and whatever sets it apart. */
function byChapterWord({ heads }: Manuscript): Paragraph[] {
  return heads.filter(({ form }) => kindOfWord(form?.word) === 'chapter')
}

/** A novel with parts and no chapters is divided at its parts, or else where it says "Prologue" and "Epilogue". */
function byFrame({ heads }: Manuscript): Paragraph[] {
  const parts = heads.filter(isPart)
  return parts.length > 1
    ? parts
    : heads.filter((head) => labelOf(head.label) === 'chapter' && !isRepeated(heads, head))
}

/** In a play, each speech may stand below its speaker. */
function areSpeakers({ paragraphs }: Manuscript, heads: readonly Paragraph[]): boolean {
  const isHead = new Set(heads.map(({ line }) => line))
  const speeches = paragraphs.filter(({ line }, at) => isHead.has(line) && isHead.has(paragraphs[at + 2]?.line ?? -1))
  const speakers = new Set(heads.map(({ label }) => label))
  return 2 * speakers.size < heads.length && 2 * speeches.length > heads.length
}

/** Empty unless there are several. `listed` are those of a contents list. */
export function chapterHeads(manuscript: Manuscript, listed: Paragraph[]): Paragraph[] {
  // A textbook's contents list its parts, chapters and sections alike.
  const levels = new Set(listed.map(({ apart }) => (apart < LOWEST_HEADING ? 0 : apart)))
  const named = levels.size > 1 ? [] : listed
  for (const find of [byChapterWord, () => named, byOwnLabel, byNumber, bySetting, byLook, byFrame]) {
    const found = find(manuscript)
    if (found.length > 1 && !areSpeakers(manuscript, found)) return found
  }
  return []
}
