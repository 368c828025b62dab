// The two pages drawn to scale, in the place of the page's text. Boxes are chosen, moved and sized here.

import { type KeyboardEvent, type PointerEvent, type RefObject, useEffect, useLayoutEffect, useState } from 'react'
import { shallow } from 'zustand/shallow'
import { hasBleed, type PageSetup } from '../../shared/book/paper/pageSetup'
import { PIXELS_PER_INCH } from '../../shared/book/paper/pageSizes'
import { bookFileUrl, screenUrl } from '../../shared/book/pictures/assetUrl'
import { isPicture, otherSide, type SpreadDesign, type SpreadSide } from '../../shared/spread/design'
import { isFreeBox, layerOf, moveSpreadBox, removeSpreadLayer, resizeSpreadBox } from '../../shared/spread/edits'
import {
  type SpreadGeometry,
  type SpreadPrintBox,
  spreadGeometry,
  spreadPrintBoxes,
  wordsArea,
} from '../../shared/spread/sheet'
import { ARROWS } from '../design/arrows'
import {
  Board,
  type DragMode,
  Guide,
  type Movement,
  PickedFrame,
  pressedLayerId,
  scaleToFit,
  useBoxDrag,
  useStageSize,
} from '../design/Board'
import { Button } from '../design/Button'
import { Icon } from '../design/Icon'
import { useLocal } from '../design/localStorage'
import { Choices } from '../design/OneOf'
import { forPlatform } from '../design/platform'
import { useGetRoot } from '../root/useRoot'
import { PLACE_LABELS } from './labels'
import { spreadsOf } from './state'
import { type SpreadDesigner, useSpreadDesign } from './useSpreadDesign'
import { placeOfWords, type WordsFault, wordsFault } from './wordsFault'
import './spread.css'

const SIDES = ['left', 'right'] as const

/**
 * Fault and side in one string, such as "low left". faultSays builds the same string to look it
 * up, so order and single space must agree in both places.
 */
type FaultOnSide = `${WordsFault} ${SpreadSide}`

/** In inches. */
const NUDGE_STEP = 0.02
/**
 * Keeps the scale above zero in a narrow window. In One Page the margins take 56 + 212 = 268
 * pixels, so a narrower stage would leave a negative width to fit into.
 */
const LEAST_ZOOM = 0.08
/** These three in pixels. */
const STAGE_MARGIN = 56
const THUMBNAIL_WIDTH = 96
/** Room for the thumbnail on both sides, so that the page stays in the middle. */
const BESIDE_ONE_PAGE = 2 * THUMBNAIL_WIDTH + 20

/**
 * The values must be among those given to useLocal for "spread.view", as the picked one is what
 * gets stored there.
 */
const VIEWS = [
  { value: 'both', children: 'Both Pages', title: 'Both pages, as they face each other in the printed book' },
  {
    value: 'one',
    children: 'One Page',
    title:
      'One page at a time; the other page is a thumbnail in the corner that swaps them. The book prints the same either way.',
  },
] as const

/**
 * Designer is mounted only once there is a spread, so its hooks can read the design and the first
 * side without a check.
 */
export default function SpreadCanvas({ setup }: { setup: PageSetup }) {
  const root = useGetRoot()
  const spread = useSpreadDesign()
  useEffect(() => {
    root().setPageEstimate(2)
    // The choice lives in the book's store and would outlast the canvas, so it is cleared on
    // leaving.
    return () => spreadsOf(root()).set({ chosenBox: null })
  }, [root])
  return spread && <Designer spread={spread} setup={setup} />
}

/**
 * Two designs are in play: `design` is the committed one, `dragged` a draft that exists only
 * during a drag. Drawing uses the draft when there is one, while edits start from the committed
 * design and go through `commit`. The measured faults come back into the same render as marks on
 * boxes and as the toolbar's note.
 */
function Designer({ spread, setup }: { spread: SpreadDesigner; setup: PageSetup }) {
  const { design, paras, canEdit, chosen, choose, commit } = spread
  const [view, setView] = useLocal('spread.view', ['both', 'one'])
  // The book's first side is just the starting value; afterwards the corner button changes it.
  const [side, setSide] = useState(spread.book.first)
  const [dragged, setDragged] = useState<SpreadDesign>()
  const { stage, room } = useStageSize()
  const geometry = spreadGeometry(setup)
  const { half, height, width } = geometry
  const one = view === 'one'
  // Pixels left for the drawing. A stage of 1000 by 700 gives both pages 944 by 644, and one page
  // 732 by 644.
  const free = { width: room.width - STAGE_MARGIN - (one ? BESIDE_ONE_PAGE : 0), height: room.height - STAGE_MARGIN }
  const zoom = Math.max(LEAST_ZOOM, scaleToFit({ width: one ? half : width, height }, free))
  const startDrag = useBoxDrag(zoom)

  const shown = dragged ?? design
  const boxes = spreadPrintBoxes(shown, geometry)
  // Taken from the boxes as drawn, so the frame follows a drag. It is undefined when the chosen
  // layer has no printed box, and then no frame appears.
  const picked = boxes.find(({ id }) => id === chosen?.id)
  const faults = useWordsFaults(stage, geometry, setup, zoom)
  const stripOf = (side: SpreadSide) => ({ x: side === 'left' ? 0 : half, w: half })
  // Also decides whether the arrow keys may move the box, not only whether they may size it.
  const sizable = canEdit && chosen && isFreeBox(chosen)

  // Choosing comes before the checks for a drag, so a box that cannot be moved can still be
  // chosen. A press on bare paper finds no layer and clears the choice.
  function onPointerDown(event: PointerEvent): void {
    if (event.button !== 0) return
    const layer = layerOf(design, pressedLayerId(event))
    choose(layer?.id ?? null)
    // The stage must have the focus for onKeyDown to hear the arrow keys and Delete; preventScroll
    // keeps the desk from jumping under the pointer.
    stage.current?.focus({ preventScroll: true })
    if (!layer || !canEdit || !isFreeBox(layer)) return
    // Applies a movement to the design as it was at the press, so the movement must be counted
    // from there and not from the last step. A side handle uses one direction only: 0.5 across and
    // 0.2 down in "width" mode resizes by 0.5 and 0.
    const after = (mode: DragMode, { dx, dy, free }: Movement) =>
      mode === 'move'
        ? moveSpreadBox(design, layer.id, dx, dy, geometry, !free)
        : resizeSpreadBox(design, layer.id, mode === 'width' ? dx : 0, mode === 'height' ? dy : 0, geometry)
    startDrag(event, {
      onMove: (mode, by) => setDragged(after(mode, by)),
      onEnd(mode, by) {
        // A drag is committed once, at its end; the moves before it touch only the draft. Clearing
        // the draft then brings the committed design back into view.
        commit(after(mode, by))
        setDragged(undefined)
      },
      onCancel: () => setDragged(undefined),
    })
  }

  // Keys not handled here return before preventDefault, so Tab and the shortcuts with Ctrl or
  // Command keep their usual effect.
  function onKeyDown(event: KeyboardEvent): void {
    if (!chosen || event.ctrlKey || event.metaKey) return
    const arrow = ARROWS[event.key]
    if (arrow) {
      // 0.02 inch a press, or 0.1 with Shift.
      const step = NUDGE_STEP * (event.shiftKey ? 5 : 1)
      const edit = event.altKey ? resizeSpreadBox : moveSpreadBox
      // A box that is not free ignores the arrows, but the key is still used up below, so the view
      // does not scroll instead.
      if (sizable) commit(edit(design, chosen.id, arrow[0] * step, arrow[1] * step, geometry), false)
    } else if (event.key === 'Delete' || event.key === 'Backspace') {
      // The choice goes with the box, since its id is no longer in the design. Backspace counts
      // too, being what the Delete key of a Mac keyboard sends.
      commit(removeSpreadLayer(design, chosen.id))
      choose(null)
    } else if (event.key === 'Escape') choose(null)
    else return
    event.preventDefault()
  }

  return (
    <div className="spread-canvas">
      <div className="toolbar" role="toolbar" aria-label="Spread layout">
        <AddTools spread={spread} faults={Object.values(faults)} />
        <Choices label="How the spread is shown" options={VIEWS} value={view} onChange={setView} />
      </div>
      <div className="spread-desk">
        <div
          ref={stage}
          className="stage"
          role="application"
          // biome-ignore lint/a11y/noNoninteractiveTabindex: it takes the keys for the chosen box
          tabIndex={0}
          aria-label={forPlatform(
            'The spread’s two pages. Click a box to choose it, drag it to move it, or use the arrow keys; Option and the arrow keys change its size.',
          )}
          onPointerDown={onPointerDown}
          onKeyDown={onKeyDown}
        >
          <Board geometry={geometry} zoom={zoom} background={shown.background} strip={one ? stripOf(side) : undefined}>
            {boxes.map((box) => {
              const layer = layerOf(shown, box.id)
              const movable = canEdit && layer && isFreeBox(layer)
              return <BoxView key={box.id} box={box} paras={paras} movable={movable} faulty={box.id in faults} />
            })}
            <Guides geometry={geometry} setup={setup} />
            {picked && chosen && (
              <PickedFrame
                id={picked.id}
                style={picked.box}
                words={wordsOf(picked, paras)}
                area={!isFreeBox(chosen)}
                widthTitle={sizable && 'Drag to make the box wider or narrower'}
                heightTitle={sizable && isPicture(chosen) && !!chosen.h && 'Drag to make the box taller or shorter'}
              />
            )}
          </Board>
        </div>
        {one && (
          <div className="spread-corner">
            <span className="note">{PLACE_LABELS[side]}</span>
            <button
              type="button"
              className="other-page"
              title={`Show the ${otherSide(side)} page`}
              onClick={() => {
                // The chosen box may lie on the page going out of view, where the keys would still
                // change it unseen.
                choose(null)
                setSide(otherSide(side))
              }}
            >
              <div inert>
                <Board
                  geometry={geometry}
                  zoom={THUMBNAIL_WIDTH / PIXELS_PER_INCH / half}
                  background={shown.background}
                  strip={stripOf(otherSide(side))}
                >
                  {boxes.map((box) => (
                    <BoxView key={box.id} box={box} paras={paras} />
                  ))}
                </Board>
              </div>
              {PLACE_LABELS[otherSide(side)]}
            </button>
          </div>
        )}
      </div>
      <p className="foot note">
        <b>Left page</b> and <b>right page</b>, as they face each other in the printed book. The solid line down the
        middle is the fold; the dotted boxes are the margins words should stay inside
        {hasBleed(setup) && '; the dashed line is where the pages are cut'}. The boxes’ list and settings are in the
        sidebar’s Spread tab; change the words themselves in Writing.
      </p>
    </div>
  )
}

function AddTools({ spread, faults }: { spread: SpreadDesigner; faults: FaultOnSide[] }) {
  const { canEdit, unplaced, addPicture, addWords } = spread
  // Undefined when every paragraph is placed, which disables Add Words and leaves the count below
  // unused.
  const [next] = unplaced
  const count = unplaced.length > 1 ? `${unplaced.length} paragraphs are` : '1 paragraph is'
  const unplacedNote = next && `${count} not placed yet, and will not print.`
  // What is lost in the fold or off the page comes first, then what runs low, then what is
  // unplaced. Parts that do not apply are undefined and drop out, so an untroubled spread gives an
  // empty note.
  const note = [faultSays(faults, 'cut'), faultSays(faults, 'low'), unplacedNote].filter(Boolean).join(' ')
  return (
    <>
      <Button
        disabled={!canEdit}
        title="Add a picture from your computer: it is copied into the book’s Illustrations folder"
        onClick={() => addPicture()}
      >
        Add Picture…
      </Button>
      <Button
        disabled={!canEdit || !next}
        title={
          next
            ? `Place paragraph ${next} of this page in a box of its own`
            : 'Every paragraph of this page is placed. Write more words in Writing to place them here.'
        }
        onClick={() => next && addWords(next)}
      >
        Add Words
      </Button>
      {faults.length > 0 && <Icon name="warning" />}
      <p className="say note" role="status" title={note}>
        {note}
      </p>
    </>
  )
}

/**
 * With "low left", "low right" and "cut left" found, asking for "low" speaks of both pages and
 * their boxes, asking for "cut" of the left page and its box. A fault on neither side gives
 * undefined.
 */
function faultSays(faults: FaultOnSide[], fault: WordsFault): string | undefined {
  const sides = SIDES.filter((side) => faults.includes(`${fault} ${side}`))
  if (sides.length === 0) return undefined
  const [where, boxes] = sides.length > 1 ? ['both pages', 'boxes'] : [`the ${sides[0]} page`, 'box']
  return fault === 'low'
    ? `The words on ${where} run below the bottom margin and may be cut off in print: move their ${boxes} up, or make the words smaller.`
    : `The words on ${where} run into the fold or off the page, where some are lost in print: move their ${boxes}, or make the words smaller.`
}

/** The words boxes that would not print as they should, by id. */
function useWordsFaults(
  stage: RefObject<HTMLElement | null>,
  geometry: SpreadGeometry,
  setup: PageSetup,
  zoom: number,
): Record<string, FaultOnSide> {
  const [faults, setFaults] = useState<Record<string, FaultOnSide>>({})
  // Runs after every render, before the browser paints, because the height of the words is known
  // only once they are laid out. It has no dependency list, so a changed box is measured again
  // without being named here.
  useLayoutEffect(() => {
    // The thumbnail's board is outside the stage, so its small copies of the boxes are not
    // measured.
    const board = stage.current?.querySelector('.board')
    if (!board) return
    const boxes = [...board.querySelectorAll<HTMLElement>('.box.text')]
    const measure = () => {
      const sheet = board.getBoundingClientRect()
      const scale = PIXELS_PER_INCH * zoom
      const found = boxes.flatMap((box) => {
        const words = placeOfWords(box)
        // The middle of the words decides their page. With the fold 384 pixels from the sheet's
        // left edge, words from 300 to 500 have their middle at 400 and count as right.
        const side = (words.left + words.right) / 2 < sheet.left + geometry.half * scale ? 'left' : 'right'
        const { x, y, w, h } = wordsArea(side, geometry, setup)
        const area = new DOMRect(sheet.left + x * scale, sheet.top + y * scale, w * scale, h * scale)
        const fault = wordsFault(words, area)
        return fault && box.dataset.layer ? [[box.dataset.layer, `${fault} ${side}`] as const] : []
      })
      // Keeping the old object when nothing changed is what ends the cycle: a new one would render
      // again, run the effect again and so on without end.
      setFaults((old) => {
        const now = Object.fromEntries(found)
        return shallow(old, now) ? old : now
      })
    }
    measure()
    // A font that arrives late changes a box's height without a render.
    const observer = new ResizeObserver(measure)
    for (const box of boxes) observer.observe(box)
    return () => observer.disconnect()
  })
  return faults
}

/**
 * Paragraphs are numbered from 1. For paragraphs "One" and an empty one, a box of 1, 2 and 3 shows
 * "One" and then the message for 3; the empty one is dropped.
 */
function wordsOf(box: SpreadPrintBox, paras: string[]): string | undefined {
  if (box.kind !== 'text') return undefined
  const texts = box.paras.map((number) => paras[number - 1] ?? `(the page has no paragraph ${number})`)
  return texts.filter(Boolean).join('\n')
}

/**
 * Shared by the canvas and the thumbnail, which passes no marks. A false mark becomes undefined so
 * that the attribute is left out; React would otherwise write "false", which a selector for the
 * bare attribute still matches.
 */
function BoxView(props: { box: SpreadPrintBox; paras: string[]; movable?: boolean; faulty?: boolean }) {
  const { box, paras, movable, faulty } = props
  return (
    <div
      className={`box ${box.kind}`}
      data-layer={box.id}
      data-movable={movable || undefined}
      data-faulty={faulty || undefined}
      style={box.box}
    >
      {wordsOf(box, paras)}
      {box.kind === 'image' && (
        <img src={screenUrl(bookFileUrl(box.file))} alt="" draggable={false} style={box.inner} />
      )}
    </div>
  )
}

/** The setup's left margin is the one at the binding. */
function Guides({ geometry: { panels, half, height }, setup }: { geometry: SpreadGeometry; setup: PageSetup }) {
  // The margins are mirrored about the fold. With pages 8 wide, 0.75 inside and 0.5 outside, both
  // text boxes are 6.75 wide; the left one starts 0.5 in and ends 0.75 before the fold, the right
  // one starts 0.75 after it.
  const { top, bottom, left: inside, right: outside } = setup.margins
  const { back, front } = panels
  const textBox = (x: number) => ({ x, y: back.y + top, w: back.w - inside - outside, h: back.h - top - bottom })
  return (
    <>
      <Guide kind="safe" box={textBox(back.x + outside)} />
      <Guide kind="safe" box={textBox(front.x + inside)} />
      {hasBleed(setup) && <Guide box={{ ...back, w: back.w + front.w }} />}
      <Guide kind="crease" box={{ x: half, y: 0, w: 0, h: height }} />
    </>
  )
}
