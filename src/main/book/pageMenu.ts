/*
 * Builds the context menu of one page from the project record, changing nothing. The page is
 * looked up by file in the chapters, the journal and the notes, and where it is found decides
 * which groups of items it gets. Small helpers return a list for each group, empty when nothing
 * applies, and `pageMenu` spreads them between the fixed items.
 */
import type { PageChoice } from '../../shared/book/pages/pageChoices'
import {
  type PageEntry,
  readsAsChapter,
  SIDE_KINDS,
  SIDE_LABELS,
  usualSide,
  usualSideLabel,
} from '../../shared/book/pages/pages'
import type { ProjectRecord } from '../../shared/book/project'
import { numbersOn } from '../../shared/bookStyle/chapterNumbers'

type Item = { id: PageChoice; label: string } | 'separator'

function item(id: PageChoice, label: string): Item {
  return { id, label }
}

/**
 * `shown` may be undefined, since marks such as `spaced` can be missing from a page.
 */
function when(shown: boolean | undefined, ...items: Item[]): Item[] {
  return shown ? items : []
}

function kindItems({ kind }: PageEntry, { chapters }: ProjectRecord): Item[] {
  // While any page of the chapters list is the prologue, no other chapter is offered that place.
  const hasPrologue = chapters.some((page) => page.kind === 'prologue')
  return [
    ...when(
      kind === 'chapter' || kind === 'part' || kind === 'plain',
      'separator',
      item('chapter-before', 'New Chapter Before This'),
      item('chapter-after', 'New Chapter After This'),
      'separator',
    ),
    ...when(
      kind === 'chapter',
      item('make-part', 'Make This a Section Heading'),
      item('make-plain', 'Make This a Plain Page'),
    ),
    ...when(kind === 'chapter' && !hasPrologue, item('make-prologue', 'Make This the Prologue')),
    ...when(kind === 'part' || kind === 'plain' || kind === 'prologue', item('make-chapter', 'Make This a Chapter')),
  ]
}

function sideItems({ kind, side: own }: PageEntry, { style }: ProjectRecord, leftShown: boolean): Item[] {
  if (!SIDE_KINDS.includes(kind)) return []
  const usual = usualSide(kind, style)
  const as = readsAsChapter(kind) || kind === 'plain' ? 'as the Book Does' : 'as Usual'
  // Leaves out the sides that would change nothing or that `side-book` already covers. With
  // `right` as usual and `left` set on the page, the menu has `side-book` and `side-next`.
  const others = (['right', 'left', 'next'] as const).filter(
    (side) => side !== own && side !== usual && (side !== 'left' || leftShown),
  )
  return [
    ...when(own !== undefined, item('side-book', `Open on ${usualSideLabel(kind, usual)}, ${as}`)),
    ...others.map((side) => item(`side-${side}`, `Open on ${SIDE_LABELS[side]}`)),
  ]
}

/**
 * Indenting is offered as the way back from a page's own mark. In a book that spaces its
 * paragraphs anyway, an unmarked page gets neither item.
 */
function textItems({ kind, spaced, unnumbered }: PageEntry, { style }: ProjectRecord): Item[] {
  if (!readsAsChapter(kind)) return []
  return [
    ...when(spaced, item('indented', 'Indent Paragraphs, as the Book Does')),
    ...when(!spaced && style.paragraphs === 'indent', item('spaced', 'Space Between Paragraphs')),
    ...when(
      kind === 'chapter' && numbersOn(style),
      unnumbered ? item('number', 'Number This Chapter') : item('no-number', 'Do Not Number This Chapter'),
    ),
  ]
}

function bookPageItems(page: PageEntry, project: ProjectRecord, leftShown: boolean): Item[] {
  // A left-out page keeps the items for its kind, but side, spacing and number are offered only
  // once it is back.
  if (page.leftOut) return [...kindItems(page, project), item('put-back', 'Put Back in the Book')]
  return [
    ...kindItems(page, project),
    item('leave-out', 'Leave Out of the Book'),
    ...sideItems(page, project, leftShown),
    ...textItems(page, project),
  ]
}

/** Everything that can be done with a page where it stands. */
export function pageMenu(project: ProjectRecord, file: string, leftShown: boolean): Item[] {
  const among = (pages: PageEntry[]) => pages.find((page) => page.file === file)
  const page = among(project.chapters)
  // The journal's list also has the working pages of the chapters folder, which stay there.
  const isEntry = among(project.journal) && file.startsWith(`${project.folders.journal}/`)
  // Plain pages, the prologue and other front matter are not offered this move, nor is anything in
  // a journal-only book.
  const mayBecomeNote = !project.journalOnly && (isEntry || page?.kind === 'chapter' || page?.kind === 'part')
  return [
    item('rename', 'Rename…'),
    ...(page ? bookPageItems(page, project, leftShown) : []),
    ...when(mayBecomeNote, item('to-notes', 'Move to Production Notes')),
    ...when(among(project.notes) !== undefined, item('to-journal', 'Move to Journal')),
    item('history', 'History…'),
    'separator',
    item('delete', 'Move to Trash…'),
  ]
}
