// Turns what the editor has changed in the paragraphs of a Word file into edits of the book's pages.

import { fewerEdits } from '../reviews/fromCopy/fewerEdits'
import { editsOfParagraphs } from '../reviews/fromCopy/pageEdits'
import { merged } from '../reviews/merge/merge'
import { changesNothing, rebased } from '../reviews/merge/rebase'
import type { DraftEdit } from '../reviews/review'
import { findPlaces, isWordless, type TextBlock } from '../reviews/text/locate'
import { changeOnPage, oneLine, withoutMarker } from './asRead'
import type { BookPage, BookParagraph } from './bookParagraphs'

interface PageChange {
  /** By a block's index, the words that the editor left of it. */
  wanted: Map<number, string>
  /** Changes of a part of a block, which the author has added to since. */
  partEdits: DraftEdit[]
}

export class PageChanges {
  private readonly byPage = new Map<BookPage, PageChange>()

  constructor(private readonly pages: readonly BookPage[]) {}

  /** Made for a whole page at once, since the find of a repeated line such as "Yes." must include its neighbours. */
  edits(): DraftEdit[] {
    const pages = [...this.byPage].map(([{ name, blocks }, { wanted, partEdits }]) => {
      const whole = editsOfParagraphs(name, blocks, wanted).edits.map((edit) => ({ ...edit, reason: '' }))
      return { paragraphs: blocks.map(({ text }) => text), edits: [...whole, ...partEdits] }
    })
    return fewerEdits(pages)
  }

  private changeOf(page: BookPage): PageChange {
    return this.byPage.get(page) ?? { wanted: new Map(), partEdits: [] }
  }

  /**
   * Returns the paragraph's words after the change, and whether a new line break in them was lost. Undefined when the
   * change has no words of the page to stand on.
   */
  add(found: BookParagraph, typedWas: string, typedNow: string): { now: string; lostBreak: boolean } | undefined {
    const isListItem = !found.read.includes(oneLine(typedWas))
    const typed = (text: string) => (isListItem ? withoutMarker(text) : text)
    const texts = besideAccepted(found.read, typed(typedWas), typed(typedNow))
    if (!texts) return undefined
    const [was, now] = texts
    const change = changeOnPage(found.pieces, found.read.indexOf(oneLine(was)), was, now)
    if (!change) return undefined
    const { name, blocks } = found.page
    const { wanted, partEdits } = this.changeOf(found.page)
    const edits = change.edits.map((edit) => ({ ...edit, index: found.blocks[edit.block] ?? -1 }))
    // Another paragraph of the Word file has taken it.
    if (edits.some(({ index }) => wanted.has(index))) return undefined
    if (edits.some((edit) => mayTakeTwin(blocks, wanted, edit))) return undefined
    for (const { index, find, replace } of edits) {
      const text = blocks[index]?.text ?? ''
      const whole = text.replace(find, () => replace)
      if (text === find || findPlaces(blocks, find).length > 1) wanted.set(index, whole)
      else partEdits.push({ page: name, find, replace, reason: '' })
    }
    this.byPage.set(found.page, { wanted, partEdits })
    return { now, lostBreak: change.lostBreak }
  }

  /**
   * For a paragraph in which the author has written since, maybe after she has accepted the change. It is put into her
   * words on its page: as the file has it, it is known when the file is opened again. `isAnother` tells the paragraphs
   * that belong to others of the Word file, whose own changes are made.
   */
  addAmongOwnWords(typedWas: string, typedNow: string, isAnother: (words: string) => boolean): boolean {
    const [find, replace] = withoutSameMarker(oneLine(typedWas), oneLine(typedNow))
    const edit = { find, replace }
    if (this.pages.some(({ blocks }) => findPlaces(blocks, find).length > 0)) return false
    const found = this.pages.flatMap((page) => {
      const own = rebased(page.blocks, edit)
      return own && own !== 'changed' ? { page, ...own } : []
    })
    const [first, second] = found
    if (!first || second) return false
    if (changesNothing(first)) return true
    const { page, at } = first
    if (isAnother(at.original)) return false
    const { wanted, partEdits } = this.changeOf(page)
    const isTaken = ({ pos, text }: TextBlock, index: number) =>
      wanted.has(index) && pos <= at.to && at.from <= pos + text.length
    if (page.blocks.some(isTaken)) return false
    // Within her words, the new ones would show it as made.
    const isWithin = replace && findPlaces(page.blocks, replace).length > 0
    const own = isWithin ? { find: at.original, replace: first.replace } : edit
    partEdits.push({ page: page.name, ...own, reason: '' })
    this.byPage.set(page, { wanted, partEdits })
    return true
  }
}

/** Without it, where it is the same in both. A cut has it on one side only. */
function withoutSameMarker(was: string, now: string): [string, string] {
  const bare = [withoutMarker(was), withoutMarker(now)] as [string, string]
  const isSame = was.slice(0, -bare[0].length) === now.slice(0, -bare[1].length)
  return isSame || !now ? bare : [was, now]
}

/**
 * For a paragraph that holds more than the editor's words. What she has accepted of an earlier change of his may stand
 * beside them, and would come twice. Undefined where that cannot be told.
 */
function besideAccepted(read: string, was: string, now: string): [string, string] | undefined {
  const [old, wished] = [oneLine(was), oneLine(now)]
  if (read === old) return [was, now]
  const both = merged([old], [wished], [read])?.join(' ')
  if (both === undefined) return undefined
  return both === oneLine(read.replace(old, () => wished)).trim() ? [was, now] : [read, both]
}

/** On a title page, lines that hold only a field are all alike, and a cut or a second change could take the wrong one. */
function mayTakeTwin(
  blocks: TextBlock[],
  wanted: ReadonlyMap<number, string>,
  { index, find, replace }: { index: number; find: string; replace: string },
): boolean {
  if (!isWordless(find)) return false
  const twins = [...blocks.keys()].filter((at) => at !== index && blocks[at]?.text === find)
  return twins.length > 0 && (!replace || twins.some((at) => wanted.has(at)))
}
