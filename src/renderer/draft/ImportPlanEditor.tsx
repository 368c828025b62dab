// The draft's folders and files, each with what it is to become.

import { memo, type ReactNode, useState } from 'react'
import { FRONT_MATTER_LABELS } from '../../shared/book/pages/pageLabels'
import type { FrontKind } from '../../shared/book/pages/pages'
import { type DraftFile, type DraftGroup, IMPORT_ROLES, shownName, unitOf } from '../../shared/draft/draft'
import {
  type FileRole,
  type ImportPlan,
  inBookRole,
  type PlanFile,
  type PlanGroup,
  repeatedFront,
  roleOfFile,
} from '../../shared/draft/importPlan'
import { countText } from '../../shared/values'
import { Field, Input, Select, type SelectOption } from '../design/fields'
import { Icon } from '../design/Icon'
import { Problem } from '../design/Problem'
import { ChapterSplit } from './ChapterSplit'

const GROUP_ROLES = IMPORT_ROLES.map(({ id, label }) => ({ value: id, label }))
/**
 * `book` is a choice in the list but is not stored as such: picking it clears the file's own role,
 * so that the file goes with its folder again.
 */
const FILE_ROLES: SelectOption<FileRole>[] = [
  { value: 'book', label: 'In the book' },
  { value: 'journal', label: 'Journal' },
  { value: 'notes', label: 'Production Notes' },
  { value: 'skip', label: 'Not included' },
]

/**
 * The title page's label is used without an added word; the other kinds get “ page” after theirs,
 * so that the notes can say “a second …” of any of them.
 */
const pageLabel = (kind: FrontKind) => FRONT_MATTER_LABELS[kind] + (kind === 'title' ? '' : ' page')

interface Props {
  groups: readonly DraftGroup[]
  plan: ImportPlan
  /** Takes an edit, not a plan: a chapter search may answer after the author has changed something else. */
  onChange(edit: (plan: ImportPlan) => ImportPlan): void
}

/** Memoised: a novel has hundreds of rows, and the title is typed in the same dialog. */
export const ImportPlanEditor = memo(function ImportPlanEditor({ groups, plan, onChange }: Props) {
  /** The path of the one file whose box of chapter headings is open. */
  const [searching, setSearching] = useState<string | null>(null)
  // Draft and plan are separate lists matched by folder path. A group without an entry in the plan
  // counts as skipped in the next line and is not drawn at all.
  const plannedOf = (group: DraftGroup) => plan.groups.find(({ folder }) => folder === group.folder)
  // Worked out from the roles as they stand now, so leaving out one folder can change which file
  // counts as the first of its kind in another.
  const repeated = repeatedFront(groups.map((group) => ({ ...group, role: plannedOf(group)?.role ?? 'skip' })))

  // Says where the earlier page of the same kind is. Within one folder the folder's name would
  // tell nothing, so the file is named; otherwise the other folder is.
  function firstOfItsKind(file: DraftFile, group: DraftGroup): string | undefined {
    const first = repeated.get(file.path)
    // `includes` compares by identity. This holds because the groups handed to `repeatedFront` are
    // shallow copies that still share their `files` arrays with `groups`.
    const holder = first && groups.find(({ files }) => files.includes(first))
    return holder && `from ${holder === group ? first.name : holder.name}`
  }

  function drawGroup(group: DraftGroup, planned: PlanGroup): ReactNode {
    // Edits the plan that is current when the edit is applied, not the one this row was drawn
    // from. Only the group with this folder is replaced; the others pass through untouched, so two
    // edits made close together both survive.
    const editGroup = (edit: (group: PlanGroup) => PlanGroup) =>
      onChange((plan) => ({ groups: plan.groups.map((each) => (each.folder === group.folder ? edit(each) : each)) }))

    // `defaultPlan` lists the files in the group's own order.
    const rows = planned.files.map((entry, at) => {
      // Entry and file are paired by position: the third entry in the plan is the third file of
      // the group. Reordering either list alone would put roles beside the wrong names.
      const file = group.files[at]
      if (!file) return null
      // Unlike the pairing above, the edit finds its file by path, and it merges into the newest
      // entry. A late answer from a chapter search therefore keeps a role chosen in the meantime.
      const changeFile = (change: Partial<PlanFile>) =>
        editGroup((now) => ({
          ...now,
          files: now.files.map((each) => (each.path === file.path ? { ...each, ...change } : each)),
        }))
      // The role shown is the resulting one, worked out from folder and file together. In a folder
      // whose role is not one of the book's, `onRole` is false and the row has no list of its own.
      // Since one path is held in `searching`, opening the box of one file closes that of another.
      return (
        <FileRow
          key={file.path}
          file={file}
          role={roleOfFile(planned, entry)}
          first={firstOfItsKind(file, group)}
          onRole={inBookRole(planned.role) && ((role) => changeFile({ role: role === 'book' ? undefined : role }))}
        >
          <ChapterSplit
            file={file}
            planned={entry}
            onChange={changeFile}
            searching={searching === file.path}
            setSearching={(open) => setSearching(open ? file.path : null)}
          />
        </FileRow>
      )
    })
    return (
      <li key={group.folder} data-role={planned.role}>
        <GroupHead group={group} planned={planned} onChange={(change) => editGroup((now) => ({ ...now, ...change }))} />
        <ul>{rows}</ul>
      </li>
    )
  }

  return (
    <ul className="import-plan" aria-label="The draft’s folders and files">
      {groups.map((group) => {
        const planned = plannedOf(group)
        return planned && drawGroup(group, planned)
      })}
    </ul>
  )
})

function GroupHead(props: { group: DraftGroup; planned: PlanGroup; onChange(change: Partial<PlanGroup>): void }) {
  const { group, planned, onChange } = props
  // Inside this component the name hides the imported `shownName` function and is a plain string.
  // A group with an empty folder path is shown by its name.
  const shownName = group.folder || group.name
  // True for a group with no files as well. It picks the wording for front matter, and in a
  // section it takes away the Part page field, which is for folders that hold chapters.
  const allFront = group.files.every(({ frontKind }) => frontKind)
  return (
    <>
      <div className="inline">
        <Icon name="folder" />
        <b className="cut" title={shownName}>
          {shownName}
        </b>
        <span className="count spacer">{countText(group.files.length, unitOf(group.files))}</span>
        <Select
          label={`What ${group.name} is`}
          options={GROUP_ROLES}
          value={planned.role}
          onChange={(role) => onChange({ role })}
        />
      </div>
      {planned.role === 'front' && (
        <p className="note">
          {allFront
            ? 'These are your book’s front matter. Each page is used as it is, as what its name says; the app adds only the front-matter pages that are missing.'
            : 'Pages named for front matter (title page, copyright, dedication, epigraph, contents) are used as those pages; any other page here (a prologue) opens the book, ahead of the chapters.'}
        </p>
      )}
      {planned.role === 'section' && !allFront && (
        <Field
          label="Part page"
          note={planned.part.trim() ? 'A page with this title opens the section.' : 'Leave empty for no Part page.'}
        >
          <Input
            label="Part page name"
            placeholder="none: its chapters only"
            value={planned.part}
            onChange={(part) => onChange({ part })}
          />
        </Field>
      )}
    </>
  )
}

/**
 * Names the page a left-out file seems to be. The kind already found for the file wins; failing
 * that, what was read from it decides, a title or author first. A file with both an author and a
 * dedication is thus called a title page, and one with none of these gets the general sentence.
 */
function whyLeftOut({ front = {}, frontKind }: DraftFile): string {
  const { title, author, dedication, epigraph } = front
  const named = title || author ? 'title page' : dedication ? 'dedication' : epigraph && 'epigraph'
  const page = frontKind ? pageLabel(frontKind).toLowerCase() : named
  return page
    ? `Your draft’s ${page}: the book gets one of its own. Choose “In the book” to keep both.`
    : 'From the front of your draft. Choose “In the book” to have it printed.'
}

interface FileRowProps {
  file: DraftFile
  role: FileRole
  /** Where the book has this kind of front page from already. */
  first?: string
  /** False when the file simply goes with its folder. */
  onRole: false | ((role: FileRole) => void)
  /** Shown for a chapter of the book. */
  children: ReactNode
}

function FileRow({ file, role, first, onRole, children }: FileRowProps) {
  const kind = file.frontKind
  // The picture count is turned into a boolean before it is used, since React would print a bare
  // 0. A front page in the book shows a note in place of `children`, as it is used whole and not
  // split into chapters. A repeated one gets its own note besides, worded by whether it is left
  // out.
  return (
    <li data-role={role}>
      <div className="inline">
        <span className="cut" title={file.from ? `${shownName(file)} (from ${file.from})` : file.name}>
          {shownName(file)}
        </span>
        <span className="count spacer">{countText(file.words, 'word')}</span>
        {onRole && (
          <Select label={`Where ${shownName(file)} goes`} options={FILE_ROLES} value={role} onChange={onRole} />
        )}
      </div>
      {!!file.pictures?.count && <PicturesNote {...file.pictures} />}
      {file.titlePage && role === 'notes' && <p className="note">{whyLeftOut(file)}</p>}
      {kind && first && (
        <p className="note">
          {role === 'skip'
            ? `A second ${pageLabel(kind)}: left out, since the book has one already, ${first}. Choose “In the book” to keep both.`
            : `A second ${pageLabel(kind)}: the book will have two, the first ${first}.`}
        </p>
      )}
      {role === 'book' &&
        (kind ? <p className="note">Front matter: the book’s {pageLabel(kind)}, used as it is.</p> : children)}
    </li>
  )
}

/**
 * `soft` counts the pictures among `count` that may print poorly. None gives a plain note; 2 out
 * of 5 gives the warning “5 pictures, 2 may print soft”, with the reason in the tooltip.
 */
function PicturesNote({ count, soft }: { count: number; soft: number }) {
  const pictures = countText(count, 'picture')
  if (soft === 0)
    return (
      <p
        className="note"
        title="The pictures come into the book, each on a line of its own at the size Word showed it."
      >
        {pictures}
      </p>
    )
  const why = `${countText(soft, 'picture')} may look soft in print: KDP asks for 300 dots to the inch at the size a picture is printed, on a 6 × 9 page. The Picture tab shows each one's figure once the book is made; a smaller size, or a larger original, sharpens it.`
  return <Problem tone="warning" says={<span title={why}>{`${pictures}, ${soft} may print soft`}</span>} />
}
