// Whether a draft file becomes one page or a page for each chapter, and the author's own search for its chapters.

import { useState } from 'react'
import { type ChaptersFound, type DraftFile, shownName } from '../../shared/draft/draft'
import type { FrontTo, PlanFile } from '../../shared/draft/importPlan'
import { refuse } from '../../shared/errors'
import { countText, firstFew } from '../../shared/values'
import { Button, LinkButton } from '../design/Button'
import { bringIntoView } from '../design/bringIntoView'
import { Check, Field, Select, type SelectOption, TextArea } from '../design/fields'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
import { useRoot } from '../root/useRoot'

const FRONT_PLACES: SelectOption<FrontTo>[] = [
  { value: 'page', label: 'A page of the book, before the chapters' },
  { value: 'notes', label: 'Production Notes, as “Front Matter”' },
  { value: 'skip', label: 'Left out' },
]

/**
 * `file` is the draft file as it was read, and `planned` is what has been decided about it.
 * `onChange` gets just the fields that change, so the owner has to merge them into its own copy.
 */
interface FileProps {
  file: DraftFile
  planned: PlanFile
  onChange(change: Partial<PlanFile>): void
}

/**
 * Up to four titles are listed in full. From five on, the first three and the last stand for the
 * rest: One, Two, Three, Four, Five reads “One · Two · Three … Five”.
 */
function chapterListText(titles: string[]): string {
  return titles.length <= 4 ? titles.join(' · ') : `${titles.slice(0, 3).join(' · ')} … ${titles.at(-1)}`
}

function frontNote(frontTo: FrontTo, frontTitle?: string): string {
  if (frontTo === 'skip') return 'Not brought in. The original file keeps them.'
  if (frontTo === 'notes')
    return 'Kept in Production Notes, not a page of the book: a title, an author, a contents list.'
  return frontTitle
    ? `It opens with its own heading, “${frontTitle}”, so it is the first chapter of this file.`
    : 'It comes into the book as a page of its own, ahead of the chapters found.'
}

/**
 * Whether the search box is open is kept by the owner; this component asks for it to open or close
 * through `setSearching`.
 */
interface Props extends FileProps {
  searching: boolean
  setSearching(open: boolean): void
}

export function ChapterSplit({ file, planned, onChange, searching, setSearching }: Props) {
  // The author’s own search, once made, replaces the first reading as a whole, so the titles, the
  // word count and the opening heading come from the same source and cannot be mixed.
  const { chapters, frontWords, frontTitle } = planned.found ?? file
  const several = chapters.length > 1
  const opener = !searching && (
    <LinkButton onClick={() => setSearching(true)}>
      {several ? 'Wrong chapters? Change…' : 'Look for chapters…'}
    </LinkButton>
  )
  // The place for the opening words is asked for only when the file is split and has such words.
  // The note about headings inside one page gives way as soon as the author ticks the split or has
  // made a search of their own.
  return (
    <>
      {several && (
        <Check checked={planned.split} note={chapterListText(chapters)} onChange={(split) => onChange({ split })}>
          Make it {countText(chapters.length, 'chapter')}, a page each
        </Check>
      )}
      {!planned.split && !planned.found && frontTitle && file.subheadings && (
        <p className="note">
          These are headings inside the page “{frontTitle}”, so it comes in as one page. Tick to make each a page.
        </p>
      )}
      {planned.split && frontWords > 0 && (
        <Field
          label={`The ${countText(frontWords, 'word')} before the first chapter`}
          note={frontNote(planned.frontTo, frontTitle)}
        >
          <Select
            label={`Where the words before the first chapter of ${shownName(file)} go`}
            options={FRONT_PLACES}
            value={planned.frontTo}
            onChange={(frontTo) => onChange({ frontTo })}
          />
        </Field>
      )}
      <p className="note">
        {!several && 'One page: no more than one chapter was found in it. '}
        {opener}
      </p>
      {searching && (
        <HeadingsBox file={file} planned={planned} onChange={onChange} onClose={() => setSearching(false)} />
      )}
    </>
  )
}

/** Empty when the search went well. */
function searchNote({ chapters, missing }: ChaptersFound, headings: string[]): string {
  // Fewer than two chapters counts as none found, since there is nothing to split. The advice
  // depends on whether the author gave any lines, and each text ends in a space so that the list
  // of missing lines can follow it.
  const noneFound =
    headings.length > 0
      ? 'None of these lines were found as chapter headings. '
      : 'No chapter headings were found. Paste them below, one per line, as they are in the file (its contents list will do). '
  const notFound = missing.length > 0 ? `Not found in the file: ${firstFew(missing, 5, ' · ')}` : ''
  return (chapters.length > 1 ? '' : noneFound) + notFound
}

function HeadingsBox({ file, planned, onChange, onClose }: FileProps & { onClose(): void }) {
  const api = useRoot((root) => root.api)
  const { chapters } = planned.found ?? file
  // Starts from the headings last searched for, else from the chapters found if there are several,
  // else empty. State takes its first value only on mounting, so a new result does not overwrite
  // what is typed; closing the box unmounts it, and reopening starts from the plan again.
  const [typed, setTyped] = useState((planned.headings ?? (chapters.length > 1 ? chapters : [])).join('\n'))
  const { busy, problem, attempt } = useAttempt()

  async function find(): Promise<void> {
    // Trims the lines and drops blank ones, as an empty array adds nothing in `flatMap`: “One”, an
    // empty line and “ Two ” give One and Two.
    const headings = typed.split('\n').flatMap((line) => line.trim() || [])
    const found = await api.importFindChapters(file.path, headings)
    // The result decides the split afresh, whatever was ticked before. Words the author chose to
    // leave out stay left out; otherwise they become a page if they open with a heading, and go to
    // the notes if not.
    onChange({
      headings: headings.length > 0 ? headings : undefined,
      found,
      split: found.chapters.length > 1,
      frontTo: planned.frontTo === 'skip' ? 'skip' : found.frontTitle ? 'page' : 'notes',
    })
    // The plan has already been changed by now, so a search that missed some lines still counts.
    // `refuse` does not return, which leaves the box open with the note for another try.
    const note = searchNote(found, headings)
    if (note) refuse(note)
    onClose()
  }

  return (
    <div className="stack" ref={bringIntoView}>
      <p className="note">
        The chapter headings, one per line, as they are in the file (pasting its contents list will do). The file is
        split at each line that reads as one of them. Leave the box empty to let the app look by itself.
      </p>
      <TextArea autoFocus label={`Chapter headings in ${shownName(file)}`} rows={6} value={typed} onChange={setTyped} />
      <Problem says={problem} />
      <div className="actions">
        <Button disabled={busy} onClick={() => attempt(find)}>
          {busy ? 'Looking…' : 'Find Chapters'}
        </Button>
        <Button look="quiet" disabled={busy} onClick={onClose}>
          Close
        </Button>
      </div>
    </div>
  )
}
