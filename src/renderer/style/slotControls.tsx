// The controls for a theme's five numbered styles: their tiles, and the Reset and Save Style buttons.
import { type ReactNode, useCallback, useState } from 'react'
import { type SlotView, slotChanged } from '../../shared/bookStyle/slots'
import { fontLabel } from '../../shared/fonts/fontGroups'
import { clamp } from '../../shared/values'
import { Button } from '../design/Button'
import { Icon } from '../design/Icon'
import { Problem } from '../design/Problem'
import { FoldingRow } from '../design/SettingsRow'
import { useRoot } from '../root/useRoot'
import { useBookSettings } from './BookSettings'
import { PANE_TILE_WIDTH, Tile, TileGroup, withName } from './controls'
import { SaveStyleDialog, StyleSlotEditor } from './lookDialogs'
import { SampleSheet } from './samples'

export const RESET_SAYS =
  'Back to the look every new book starts with: theme, font, text and chapter titles. The page size and margins stay.'

/** The gap between tiles, and the padding of each, as in style.css. */
const TILE_GAP = 10
const TILE_PADDING = 14

/**
 * Shares the room among the tiles after taking off the gaps, then takes off each tile's padding.
 * Five tiles in 640 pixels: 640 less 40 is 600, a fifth is 120, less 14 gives 106. The limits keep
 * samples between 72 and 136, so in a very narrow panel the tiles need more than its width.
 */
function previewCardWidth(count: number, room: number): number {
  return clamp(Math.floor((room - (count - 1) * TILE_GAP) / count) - TILE_PADDING, 72, 136)
}

/**
 * A slot without a base has nothing to differ from, so it counts as unchanged.
 */
const differsFromBase = (slot: SlotView) => !!slot.base && slotChanged(slot, slot.base)

function SlotTiles({ width }: { width: number }) {
  const { views, slot, theme, look, setup, asPane, applySlot, keepInSlot, restoreSlot, emptySlot } = useBookSettings()
  const ask = useRoot((root) => root.ask)

  // The two words must be tested before the last branch, since they are truthy too and have
  // neither name nor look. A falsy answer changes nothing.
  async function edit(view: SlotView): Promise<void> {
    const answer = await ask(StyleSlotEditor, { view, bookLook: look, size: setup.size })
    if (answer === 'restore') restoreSlot(view)
    else if (answer === 'empty') emptySlot(view)
    else if (answer) keepInSlot(view.n, answer.name, answer.look)
  }

  function tile(view: SlotView) {
    const { n, label, name, look } = view
    // The slot's name comes first, then the font of its look. An empty slot without a name gets
    // the invitation.
    const caption = name || (look ? fontLabel(look.fontFamily) : 'Make your own')
    const sets = asPane
      ? `${label}: ${caption}. Set this book in it`
      : `Set this book in ${label}${name && `, “${name}”`}`
    // In the pane only the slot the book is set in has a pencil; in the window every filled one
    // has. An empty slot needs none, as pressing its tile opens the editor. The comparison is by
    // identity, so `slot` has to be one of the objects in `views`.
    const editable = look && (!asPane || view === slot)
    return (
      <Tile
        key={n}
        label={asPane ? label : undefined}
        title={look ? sets : `${label} is empty: make a style of your own here`}
        checked={view === slot}
        onPress={() => (look ? applySlot(view) : void edit(view))}
        pencil={editable ? { label: `Edit ${label}`, onPress: () => void edit(view) } : undefined}
      >
        <SampleSheet look={look} page="plain" size={setup.size} width={width} />
        {!look && <Icon name="plus" />}
        {asPane ? (
          <span className="strong">{n}</span>
        ) : (
          <>
            <span className="strong slot-name">
              <span className="cut">{theme.tab}</span> #{n}
            </span>{' '}
            <span className="cut note">{caption}</span>
          </>
        )}
      </Tile>
    )
  }

  return (
    <TileGroup label={`${theme.label} styles`} width={width}>
      {views.map(tile)}
    </TileGroup>
  )
}

/** In the Settings window the tiles share the panel's width. */
export function WindowSlots() {
  const { views } = useBookSettings()
  // A starting width for the first render. The observer reports once as soon as it begins to
  // observe, and the true width then replaces this one.
  const [room, setRoom] = useState(640)
  // The empty dependency list keeps the ref callback the same between renders. A new function each
  // time would make React disconnect the observer and create another on every render. The returned
  // function is the ref's cleanup.
  const measure = useCallback((element: HTMLDivElement) => {
    const observer = new ResizeObserver(() => setRoom(element.clientWidth))
    observer.observe(element)
    return () => observer.disconnect()
  }, [])
  return (
    <div ref={measure} className="stack set-thumbs">
      <SlotTiles width={previewCardWidth(views.length, room)} />
      <SlotNotes />
    </div>
  )
}

export function PaneSlots() {
  const { slot, departed, restoreSlot } = useBookSettings()
  // `filter(Boolean)` drops an empty name and a false `departed`, so no stray separator is left: a
  // nameless slot that has been departed from reads as its label, a dot and “changed”.
  const summary = slot ? [slot.label, slot.name, departed && 'changed'].filter(Boolean).join(' · ') : 'its own'
  return (
    <FoldingRow label="Style" summary={summary}>
      <SlotTiles width={PANE_TILE_WIDTH} />
      {slot && differsFromBase(slot) && (
        <div className="inline">
          <span className="note">{slot.label}: changed from the app’s own</span>
          <Button
            title={`Back to the app’s own look for ${slot.label}, for this book and every book set in it`}
            onClick={() => restoreSlot(slot)}
          >
            Reset
          </Button>
        </div>
      )}
      <SlotNotes />
    </FoldingRow>
  )
}

/**
 * Shared by the window and the pane. The update button applies the slot again, which replaces the
 * look the book has with the slot's present one.
 */
function SlotNotes() {
  const { slot, newer, problem, applySlot } = useBookSettings()
  return (
    <>
      {slot && newer && (
        <div className="inline">
          <Problem tone="warning" says={`${slot.label} has changed since this book was set in it.`} />
          <Button onClick={() => applySlot(slot)}>Update This Book</Button>
        </div>
      )}
      <Problem says={problem} />
    </>
  )
}

/**
 * Does one of two things. For a slot with a base it restores that slot, and is disabled while the
 * slot equals its base. For a book in no slot, or in one without a base, it calls `resetLook`
 * instead and is always enabled.
 */
export function ResetButton() {
  const { slot, restoreSlot, resetLook } = useBookSettings()
  return slot?.base ? (
    <Button
      title={`Back to ${slot.label} as the app ships it: its font, text, titles and paragraph styles, for this book and every book set in it`}
      disabled={!differsFromBase(slot)}
      onClick={() => restoreSlot(slot)}
    >
      Reset
    </Button>
  ) : (
    <Button title={RESET_SAYS} onClick={resetLook}>
      Reset
    </Button>
  )
}

/** Which slot the book is set in, and Save Style. */
export function StyleRow({ before }: { before?: ReactNode }) {
  const { views, slot, theme, problem, keepInSlot } = useBookSettings()
  const ask = useRoot((root) => root.ask)

  async function saveStyle(): Promise<void> {
    const answer = await ask(SaveStyleDialog, { views, current: slot })
    // No look is passed here, unlike in the tile editor, which hands over the look it edited. The
    // dialog answers only with a slot number and a name.
    if (answer) keepInSlot(answer.n, answer.name)
  }

  // `before` lets the caller put another control between the sentence and the Save Style button.
  return (
    <>
      <div className="inline style-row">
        <p>
          {slot
            ? `This book is set in ${withName(slot)}.`
            : `This book’s settings are its own: in none of ${theme.tab}’s numbered styles.`}
        </p>
        {before}
        <Button
          title={`Keep this book’s settings as one of ${theme.tab}’s five numbered styles, for the next book`}
          onClick={saveStyle}
        >
          Save Style…
        </Button>
      </div>
      <Problem says={problem} />
    </>
  )
}
