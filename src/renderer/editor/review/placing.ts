// Suggested edits meet a page: as suggestions in the editor, as changes of a closed page's document, or as Notes.

import type { Editor } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import type { Node } from '@tiptap/pm/model'
import { TextSelection } from '@tiptap/pm/state'
import { Transform } from '@tiptap/pm/transform'
import { formatNote, noteColor } from '../../../shared/book/text/notes'
import { piecesLastFirst } from '../../../shared/reviews/fromCopy/remarks'
import { type Placement, placeEdit, placeEdits } from '../../../shared/reviews/placing/placeEdits'
import { type SuggestedEdit, shortEditorName } from '../../../shared/reviews/review'
import { italicRanges } from '../../../shared/reviews/text/emphasis'
import { BREAK, isSceneBreak, linesCut } from '../../../shared/reviews/text/lines'
import { type FindPlace, HEADING_MARKER, locateFind } from '../../../shared/reviews/text/locate'
import { withoutNewObjects } from '../../../shared/reviews/text/suggestionEdits'
import { onlyInserts } from '../../../shared/reviews/text/wordDiff'
import { groupsOf } from '../../../shared/values'
import { is } from '../model/nodeQueries'
import { noteOf } from '../model/note'
import { applySuggestions, applySuggestionsToDoc, editsAt } from './accepting/applySuggestion'
import { hasParagraphStyle } from './accepting/paragraphStyles'
import { liveIds, suggestionItems } from './liveSuggestions'
import { clash, isAlone, type SuggestionItem, writeInOnePlace } from './suggestionItem'
import { acceptSuggestions, addSuggestions, scrollToMiddle } from './suggestions'
import { type PageBlock, textBlocksOf } from './textBlocks'

type Status = Placement['status']

/** An edit, with what is known of the other pages from which its words come. */
export type PlaceableEdit = SuggestedEdit & Pick<SuggestionItem, 'takenFrom' | 'brings' | 'decision' | 'where'>

/**
 * Pass a page's edits together, without remarks. An edit that overlaps a live one is `placed` though it does not show:
 * place it again once the other is decided. Of those that are `isBold`, the ones that only add words go in at once.
 */
export function placeOnOpenPage(
  editor: Editor,
  suggested: readonly PlaceableEdit[],
  isBold: (id: string) => boolean = () => false,
): Record<string, Status> {
  const { doc } = editor.state
  const blocks = textBlocksOf(doc)
  const edits = suggested.map(asItWillStand)
  const live = liveIds(editor.state)
  const statuses: Record<string, Status> = {}
  const items: SuggestionItem[] = []
  for (const { edit, status, item } of settled(doc, edits, placeEdits(blocks, edits)).flat()) {
    statuses[edit.id] = live.has(edit.id) ? 'placed' : status
    if (!item || live.has(edit.id)) continue
    const isBolded = isAlone(item) && isBold(edit.id) && onlyInserts(item.original, item.replace)
    items.push(isBolded ? { ...item, bold: true } : item)
  }
  addSuggestions(editor, items)

  const shown = liveIds(editor.state)
  const bold = items.flatMap(({ id, bold }) => (bold && shown.has(id) ? id : []))
  acceptSuggestions(editor, bold)
  for (const id of bold) statuses[id] = 'accepted'
  return statuses
}

/** Those of which the author has changed a part herself. What moves goes along with her words, so pass both ends of it. */
function madeInPart(blocks: readonly PageBlock[], edits: readonly PlaceableEdit[]): string[] {
  const asSent = edits.map(({ rebased, ...edit }) => edit)
  const isPart = (found?: Placement) => found?.status === 'placed' && found.inPart !== undefined
  const isWhole = (found?: Placement) => found?.status === 'placed' && found.inPart === undefined
  const together = placeEdits(blocks, asSent)
  return asSent.flatMap((edit, index) => (!isWhole(together[index]) && isPart(placeEdit(blocks, edit)) ? edit.id : []))
}

/**
 * Accepts placed edits in one undo step, those too that show no mark because another of them overlaps. But where two editors
 * have written other words in one place, and neither has moved them there, the second's wait until the author sees them.
 * Returns the ids of those that could be made only in part.
 */
export function acceptOnOpenPage(editor: Editor, edits: readonly PlaceableEdit[]): string[] {
  const { doc } = editor.state
  const blocks = textBlocksOf(doc)
  const live = suggestionItems(editor.state)
  const marked = new Set(live.map(({ id }) => id))
  const inPart = madeInPart(
    blocks,
    edits.filter(({ id }) => marked.has(id)),
  )
  const hidden = edits.filter(({ id }) => !marked.has(id)).map(asItWillStand)
  const mayWait = ({ edit, item }: Settled) =>
    !!item &&
    isAlone(item) &&
    live.some((other) => other.by !== edit.by && isAlone(other) && writeInOnePlace(item, other))
  const placements = hidden.length > 0 ? placeEdits(blocks, hidden) : []
  const unmarked = settled(doc, hidden, placements).flatMap((together) =>
    together.some(mayWait) ? [] : together.map(({ edit }) => edit),
  )
  acceptSuggestions(
    editor,
    edits.map(({ id }) => id),
    (tr) => {
      const result = acceptIn(tr, unmarked)
      inPart.push(...result.findInPart())
      return Object.entries(result.statuses).map(([id, status]) => ({
        id,
        outcome: status === 'accepted' ? status : 'gone',
      }))
    },
  )
  return inPart
}

/**
 * Accepts a closed page's edits. `applied` are those that changed the document; others may have been made already. Which of
 * them could be made only in part takes a search of its own.
 */
export function acceptInDoc(doc: Node, edits: readonly PlaceableEdit[]) {
  return acceptIn(new Transform(doc), edits)
}

function acceptIn(tr: Transform, edits: readonly PlaceableEdit[]) {
  const statuses: Record<string, Exclude<Status, 'placed'>> = {}
  const applied: string[] = []
  const made: Parameters<typeof madeInPart>[] = []
  let waiting = edits.map(asItWillStand)
  // An edit that overlaps another, or builds on an earlier one, is looked for again in the text that the other left.
  // Any other would only find a line that is like the one that the author has changed.
  while (waiting.length > 0) {
    const { doc } = tr
    const blocks = textBlocksOf(doc)
    const items: SuggestionItem[] = []
    const buildOnEarlier = new Set(waiting.filter(buildsOnEarlier()))
    const next = new Set<PlaceableEdit>()
    for (const together of settled(doc, waiting, placeEdits(blocks, waiting, { inTurn: true }))) {
      const own = together.flatMap(({ item }) => item ?? [])
      const overlaps = own.some((one) => items.some((other) => clash(one, other)))
      if (!overlaps) items.push(...own)
      const builds = together.some(({ status, edit }) => status === 'not_found' && buildOnEarlier.has(edit))
      for (const { edit, status, item } of together) {
        statuses[edit.id] = status === 'placed' ? 'accepted' : status
        if (overlaps || (builds && !item)) next.add(edit)
      }
    }
    if (items.length === 0) break
    const placed = new Set(items.map(({ id }) => id))
    made.push([blocks, waiting.filter(({ id }) => placed.has(id))])
    applySuggestions(tr, items)
    applied.push(...items.map(({ id }) => id))
    waiting = waiting.filter((edit) => next.has(edit))
  }
  const findInPart = () => made.flatMap((ofTurn) => madeInPart(...ofTurn))
  return { tr, doc: tr.doc, statuses, applied, findInPart }
}

/**
 * For edits in order: whether one quotes a line that an earlier one has written. Scene breaks are all alike, and nobody
 * writes a line in order to cut it.
 */
function buildsOnEarlier(): (edit: PlaceableEdit) => boolean {
  const newLines = new Set<string>()
  return (edit) => {
    const { find, replace } = edit
    const lines = new Set(find.split(BREAK))
    const cut = linesCut(edit)
    const builds = [...lines].some((line) => newLines.has(line) && !isSceneBreak(line) && !cut.includes(line))
    for (const line of replace.split(BREAK)) if (!lines.has(line)) newLines.add(line)
    return builds
  }
}

/** Selects the words and brings them to the middle of the view. Returns false unless they occur exactly once. */
export function showWords({ state, view }: Editor, words: string): boolean {
  const found = locateFind(textBlocksOf(state.doc), words)
  if (found.status !== 'placed') return false
  const { from, to } = found.at
  view.dispatch(state.tr.setSelection(TextSelection.create(state.doc, from, to)).setMeta('addToHistory', false))
  view.focus()
  const block = view.nodeDOM(state.doc.resolve(from).before())
  scrollToMiddle(() => (block instanceof Element ? block : null))
  return true
}

/** The edit as accepting would make it. With its new line breaks, it would never be recognised as made. */
export function asItWillStand(edit: PlaceableEdit): PlaceableEdit {
  const { find, replace, brings, rebased } = edit
  if (brings === undefined) return { ...edit, replace: withoutNewObjects(find, replace) }
  const own = rebased?.find ?? find
  return { ...edit, find: own, replace: withoutNewObjects(own, brings), rebased: undefined }
}

interface Settled {
  edit: PlaceableEdit
  status: Status
  item?: SuggestionItem
}

/** Edits that move words between them are together. They cannot be made where they change the same words. */
function settled(doc: Node, edits: readonly PlaceableEdit[], placements: readonly Placement[]): Settled[][] {
  const decisions = new Map(
    edits.flatMap(({ decision }, index) => (decision ? [[placements[index]?.move, decision]] : [])),
  )
  const all = edits.map((edit, index) => {
    const at = placements[index]?.move
    const move = edits[at ?? -1]?.id
    const decision = edit.decision ?? (at === undefined ? undefined : decisions.get(at))
    const { status, item } = settle(doc, edit, placements[index])
    return { edit, status, item: item && { ...item, move, decision }, move }
  })
  return groupsOf(all, ({ edit, move }) => move ?? edit).map((together) => {
    const items = together.flatMap(({ item }) => item ?? [])
    const isTangled = items.some((item, k) => items.slice(k + 1).some((other) => clash(item, other)))
    return isTangled ? together.map(({ edit }) => ({ edit, status: 'ambiguous' })) : together
  })
}

function settle(doc: Node, edit: PlaceableEdit, placement?: Placement): { status: Status; item?: SuggestionItem } {
  if (placement?.status !== 'placed') return { status: placement?.status ?? 'not_found' }
  const item = itemFor(doc, { ...edit, replace: placement.replace }, placement.at)
  return changesNothing(doc, item) ? { status: 'accepted' } : { status: 'placed', item }
}

/** The search sees only words, so it cannot tell that a style or italics are there already. */
function changesNothing(doc: Node, item: SuggestionItem): boolean {
  if (item.style) return hasParagraphStyle(doc, item.from, item.style)
  return item.edits.length === 0 && applySuggestionsToDoc(doc, [item]).eq(doc)
}

function itemFor(doc: Node, edit: PlaceableEdit, at: FindPlace): SuggestionItem {
  const { id, find, replace, reason, by, color, style, movesTo, standsOn, where, takenFrom, brings, rebased } = edit
  const item = { id, ...at, reason, by, color, movesTo, standsOn, where, takenFrom, brings, rebased }
  if (style) return { ...item, style, replace: at.original, edits: [] }
  const changed = (replace: string) => ({ ...item, replace, edits: editsAt(doc, at, replace) })
  const quotesHeading = HEADING_MARKER.test(find) && !HEADING_MARKER.test(at.original)
  const words = quotesHeading ? replace.replace(HEADING_MARKER, '') : replace
  // Where the page's own words have asterisks, as in "d*mn", those of the replacement are no markers either.
  if (/[^\s*]\*|\*[^\s*]/.test(at.original)) return changed(words)
  const { text, ranges } = italicRanges(words)
  return { ...changed(text), emph: ranges }
}

/** One undo step. Returns how many Notes were placed. */
export function placeRemarksOnOpenPage(editor: Editor, remarks: readonly SuggestedEdit[], editorName: string): number {
  const { tr } = editor.state
  const placed = insertNotes(tr, remarks, editorName)
  if (placed > 0) editor.view.dispatch(closeHistory(tr))
  return placed
}

export function insertNoteBlocks(doc: Node, remarks: readonly SuggestedEdit[], editorName: string) {
  const tr = new Transform(doc)
  const placed = insertNotes(tr, remarks, editorName)
  return { doc: tr.doc, placed }
}

function insertNotes(tr: Transform, remarks: readonly SuggestedEdit[], editorName: string): number {
  const blocks = textBlocksOf(tr.doc)
  // Of those at one place, each goes above the one before.
  const notes = piecesLastFirst(remarks).flatMap((remark) => remarkNoteFor(tr.doc, blocks, remark, editorName) ?? [])
  for (const { pos, node } of notes.sort((a, b) => b.pos - a.pos)) tr.insert(pos, node)
  return notes.length
}

function remarkNoteFor(doc: Node, blocks: PageBlock[], remark: SuggestedEdit, editorName: string) {
  const { find, rebased, reason, color } = remark
  const text = reason.trim()
  const found = locateFind(blocks, rebased?.find ?? find)
  if (!text || found.status !== 'placed') return undefined
  const $end = doc.resolve(found.at.to)
  // In a cell, a Note would have the whole table written as HTML.
  const pos = $end.after(is($end.node(1), 'table') ? 1 : undefined)
  const attrs = { by: shortEditorName(editorName), role: 'editor', color: noteColor(color) } as const
  // Compared as they are written, since a saved Note cannot hold every text.
  const written = formatNote({ ...attrs, text })
  // Not only its siblings: on a classic page, a Note in a quotation is read back as one after it.
  for (const next of blocks.filter((block) => block.pos > pos)) {
    if (!next.note) break
    if (formatNote({ ...attrs, text: noteOf(next.node).text.trim() }) === written) return undefined
  }
  return { pos, node: doc.type.schema.node('note', attrs, doc.type.schema.text(text)) }
}
