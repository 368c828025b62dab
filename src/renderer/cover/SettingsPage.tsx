/*
 * Renders the cover's settings as a stack of panels: the book's details are built here, and
 * background, fade and borders come in ready made. Values are read from the designer's state
 * through useCover and changes go back through the designer, so no part of the design is held
 * locally; the only local state is the note left by the last refresh. What the words row would
 * change is worked out at render by comparing the boxes with the details, and that one result
 * fills the tooltip, enables the button and is committed on a press. Warnings about empty details
 * only inform and disable no control.
 */
import { useState } from 'react'
import { turnedFromBarcode } from '../../shared/cover/barcode'
import { boundOf, withBound } from '../../shared/cover/boundSide'
import { BOUND_LABELS, BOUND_SIDES, type BoundSide, type TextSource } from '../../shared/cover/design'
import { BACK_SOURCES, COVER_FIELDS, followDetails, TEXT_SOURCE_LABELS } from '../../shared/cover/words'
import { capitalized } from '../../shared/values'
import { IconButton, LinkButton } from '../design/Button'
import { HintIcon } from '../design/HintIcon'
import { Choices } from '../design/OneOf'
import { Problem } from '../design/Problem'
import { SettingsRow } from '../design/SettingsRow'
import { BackgroundGroup } from './BackgroundGroup'
import { BordersGroup, FadeGroup } from './decorations'
import { designOf, hasWrap, sizeOf } from './designer'
import { addTextBoxes, sourcesToAdd } from './edits'
import { countPages } from './fileCommands'
import { FoldingPanel, SizeLines } from './parts'
import { useBusy, useCover, useDesigner } from './useDesigner'

/**
 * Counted in words. The test is strictly greater, so 150 words pass silently and 151 show the
 * note. The note's own text says 90 to 150, so change the two together.
 */
const LONGEST_DESCRIPTION = 150

/**
 * The const assertion keeps the values as the literals white and cream instead of plain string, so
 * a mistyped paper is caught by the type checker.
 */
const PAPERS = [
  { value: 'white', children: 'White' },
  { value: 'cream', children: 'Cream' },
] as const

/**
 * PagesRow picks between counted and uncounted by whether a page count is known; the other texts
 * are fixed to their rows.
 */
const HINTS = {
  group:
    "The page count the spine is set from, the paper, and the cover's boxes from Book Details. Every theme places the boxes; the refresh arrow beside the heading adds a box for any detail that has words and no box yet (a tagline, About the author, a back cover line, the ISBN), and brings every box that follows Book Details back to what it says now (Undo puts typed words back). A box whose detail is empty keeps its words, and boxes of your own words are left alone.",
  text: "The cover's words come from Book Details: the title, subtitle, author, description, publisher and the rest, each in its box. After changing them there, press the arrow and the boxes follow; a detail with words and no box yet gets one. Words typed into a box on the cover are left alone until Undo.",
  counted:
    'The page count comes from the book itself and sets the width of the spine. Open Proof Book again after big changes to the text.',
  uncounted:
    'The spine’s width comes from the book’s page count. Press Count Pages, above the cover (or open Proof Book once), and it is set; until then the print covers wait.',
  paper: 'Cream paper is a little thicker, so the spine is a little wider for the same pages.',
  bound:
    'The side the spine is on when the front cover faces you. A book read left to right is bound on the left. A book read right to left (Hebrew, Arabic, Persian, Urdu, Yiddish) is bound on the right: its printed cover is the front, the spine, then the back, and the barcode box moves to the back’s lower left. Nothing on the front, the back or the spine changes.',
}

export function SettingsPage() {
  return (
    <>
      <DetailsGroup />
      <BackgroundGroup />
      <FadeGroup />
      <BordersGroup />
    </>
  )
}

/**
 * Holds the rows that shape the whole cover and the notes on what Book Details lack. The two notes
 * on the back cover's text appear only when hasWrap says that there is a wrap, while the warning
 * about empty details shows for every cover.
 */
function DetailsGroup() {
  const designer = useDesigner()
  const design = useCover(designOf)
  const meta = useCover((state) => state.meta)
  const wraps = useCover(hasWrap)
  // Trimmed first, so a detail of nothing but spaces counts as empty. The labels serve twice:
  // their number goes in the panel's title and their names in the warning.
  const missing = COVER_FIELDS.filter(({ field }) => !meta[field].trim()).map(({ label }) => label)
  // Counts runs of characters that are not white space, so double spaces and line breaks add
  // nothing: "A  quiet house" gives 3. A match without results is null and not an empty list,
  // hence the fallback to 0.
  const descriptionWords = meta.description.match(/\S+/g)?.length ?? 0

  // Pressing the side that the design already has commits nothing. Otherwise the new side is set
  // first and turnedFromBarcode works on that result, with the size and details it needs; both
  // changes go into one commit, so the cover is never stored with only the first of them made.
  function bind(side: BoundSide): void {
    if (side !== design.bound) designer.commit(turnedFromBarcode(withBound(design, side), sizeOf(designer.state), meta))
  }

  return (
    <FoldingPanel
      id="details"
      title={missing.length ? `Book Details (${missing.length} empty)` : 'Book Details'}
      hint={HINTS.group}
    >
      <WordsRow />
      <PagesRow />
      <SettingsRow label="Paper:" end={<HintIcon text={HINTS.paper} />}>
        <Choices
          label="Paper"
          options={PAPERS}
          value={design.paper}
          onChange={(paper) => paper !== design.paper && designer.update({ paper })}
        />
      </SettingsRow>
      <SettingsRow label="Bound:" end={<HintIcon text={HINTS.bound} />}>
        <Choices
          label="Bound"
          options={BOUND_SIDES.map((value) => ({ value, title: BOUND_LABELS[value], children: capitalized(value) }))}
          value={boundOf(design)}
          onChange={bind}
        />
      </SettingsRow>
      <SizeLines title="The printed cover's size for this book, as the printer wants the file" />
      {missing.length > 0 && (
        <Problem
          tone="warning"
          says={
            <>
              Fill in Book Details first. The cover shows these, and they are empty:{' '}
              <b className="strong">{missing.join(', ')}</b>.{' '}
              <LinkButton onClick={() => designer.root().goToArea('details')}>Open Book Details</LinkButton>
            </>
          }
        />
      )}
      {wraps && descriptionWords > LONGEST_DESCRIPTION && (
        <p className="note">
          The description is {descriptionWords.toLocaleString()} words; a back cover reads best at 90 to 150.
        </p>
      )}
      {wraps && !meta.authorBio.trim() && (
        <p className="note">No “About the author” in Book Details yet, so the back carries no bio.</p>
      )}
    </FoldingPanel>
  )
}

/**
 * An empty list gives an empty string, and WordsRow relies on that: the same value is both the
 * text to show and the test for whether there is anything to do.
 */
const labelsOf = (sources: TextSource[]) => sources.map((source) => TEXT_SOURCE_LABELS[source]).join(', ')
/**
 * Empty parts are dropped before joining, so no stray full stop is left: an empty part, "Added:
 * Tagline" and "Undo puts the cover back." give "Added: Tagline. Undo puts the cover back."
 */
const sentences = (...parts: string[]) => parts.filter(Boolean).join('. ')

/**
 * Works out on every render what a refresh would do: layers is the list with the followed words
 * brought up to date, updated names the sources that differ, and toAdd names those still without a
 * box. With neither, due is empty and the button is disabled.
 */
function WordsRow() {
  const designer = useDesigner()
  const busy = useBusy()
  const design = useCover(designOf)
  const meta = useCover((state) => state.meta)
  const [note, setNote] = useState('')
  const { layers, updated } = followDetails(design.layers, meta)
  const toAdd = sourcesToAdd(design, meta)
  const [differing, added] = [labelsOf(updated), labelsOf(toAdd)]
  const due = sentences(
    added && `Adds a box for ${added}`,
    differing &&
      `The cover’s ${differing} differ from Book Details: they follow it again (Undo puts the typed words back)`,
  )

  // Works on the values of the render whose button was pressed, so what is committed is what the
  // tooltip announced.
  function refresh(): void {
    // Existing boxes are brought up to date before new ones are added, and both end in one commit,
    // so a single undo takes back the whole refresh. With nothing differing, the design's own
    // layers are kept.
    const next = addTextBoxes(differing ? { ...design, layers } : design, toAdd, hasWrap(designer.state))
    // When the commit is turned down, nothing else may happen: no box is picked, the view stays,
    // and no note claims an update.
    if (!designer.commit(next)) return
    // Picks the last layer of the list, which is a new box only as long as addTextBoxes puts its
    // boxes at the end.
    if (added) designer.select(next.layers.at(-1)?.id)
    // A box added for a source of the back cover would be out of sight in the front view, so the
    // view turns to the whole wrap. Additions to the front alone leave the view as it is.
    if (toAdd.some((source) => BACK_SOURCES.includes(source))) designer.set({ view: 'wrap' })
    // The names still come from the render before the commit; in the next render they are empty.
    // The note is shown only while nothing is due, so a later edit in Book Details hides it.
    setNote(
      sentences(
        differing && `Updated from Book Details: ${differing}`,
        added && `Added: ${added}`,
        'Undo puts the cover back.',
      ),
    )
  }

  return (
    <>
      <div className="set cover-words-row">
        <span className="name">
          Text <small className="count">(from Book Details)</small>
        </span>
        <IconButton
          icon="refresh"
          label="Update the cover’s words from Book Details"
          title={`Update the cover’s words from Book Details. ${due || 'Nothing to update: every box shows Book Details as they are, and every detail with words has a box'}`}
          disabled={busy || !due}
          onClick={refresh}
        />
        <HintIcon text={HINTS.text} />
      </div>
      {note && !due && (
        <p className="note" role="status">
          {note}
        </p>
      )}
    </>
  )
}

/**
 * An unknown count shows as a dash and changes the hint and the button's wording. The button is
 * disabled during any running task, but is marked as busy only while that task is the count
 * itself.
 */
function PagesRow() {
  const designer = useDesigner()
  const { pageCount, busy } = useCover(({ pageCount, busy }) => ({ pageCount, busy }))
  return (
    <SettingsRow label="Pages:" end={<HintIcon text={pageCount ? HINTS.counted : HINTS.uncounted} />}>
      <span className="inline">
        <span
          className="num"
          title={
            pageCount
              ? 'From the last Proof Book, or the count beside'
              : 'Not known yet: the button beside counts the pages (so does Proof Book)'
          }
        >
          {pageCount ?? '–'}
        </span>
        <IconButton
          icon="refresh"
          label={pageCount ? 'Count the pages again' : 'Count the pages'}
          title={
            pageCount
              ? 'Count the pages again: the book is laid out unseen, as Proof Book lays it out, and the count updates the spine'
              : 'Count the pages: the book is laid out unseen, as Proof Book lays it out, and the count sets the spine'
          }
          aria-busy={busy === 'count'}
          disabled={busy !== null}
          onClick={() => countPages(designer)}
        />
      </span>
    </SettingsRow>
  )
}
