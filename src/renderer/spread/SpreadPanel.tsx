// The Spread tab of the right pane: the arrangements, and the boxes of each page.
import { type DragEvent, useState } from 'react'
import {
  arrangePage,
  arrangeSpread,
  PAGE_LAYOUTS,
  pageLayoutOf,
  SPREAD_LAYOUTS,
} from '../../shared/spread/arrangements'
import {
  isPicture,
  type SpreadDesign,
  type SpreadLayer,
  type SpreadPlace,
  type SpreadSide,
} from '../../shared/spread/design'
import { layerOf, moveSpreadLayer, setSpreadPaper, updateSpreadLayer } from '../../shared/spread/edits'
import { onlyTrue } from '../../shared/values'
import { Button, IconButton } from '../design/Button'
import { Fold } from '../design/Fold'
import { ColorField } from '../design/fields'
import { Icon } from '../design/Icon'
import { Tiles } from '../design/OneOf'
import { SettingsRow } from '../design/SettingsRow'
import { ChosenBox } from './ChosenBox'
import { boxName, KIND_LABELS, PLACE_LABELS, SPREAD_PANELS, shortLabel } from './labels'
import { PageLayoutSketch, SpreadLayoutSketch } from './sketches'
import { type SpreadDesigner, useSpreadDesign } from './useSpreadDesign'
import './spread.css'

const KIND_ICONS = { image: 'picture', line: 'minus', text: 'type' } as const

interface Props {
  spread: SpreadDesigner
}

/**
 * Controls here build a new design from the current one and hand it to `commit`; apart from the
 * state of a drag, BoxLists and its siblings keep no copy. The fieldset disables the buttons and
 * fields inside it together when the page cannot be edited, but not dragging, which the rows
 * switch off themselves.
 */
export default function SpreadPanel() {
  const spread = useSpreadDesign()
  if (!spread) return null
  const { design, paras, unplaced, commit } = spread
  return (
    <fieldset className="spread-panel" disabled={!spread.canEdit}>
      <Fold title="Arrange">
        <div className="stack">
          <SpreadTiles spread={spread} />
          <p className="note">Sets out every picture and paragraph at once. Undo puts your boxes back.</p>
        </div>
      </Fold>
      <BoxLists spread={spread} />
      <Fold title="Not placed yet">
        <div className="stack">
          {unplaced.length === 0 && <p className="note">Every paragraph of this page has a box.</p>}
          {unplaced.map((para) => (
            <p key={para} className="inline">
              <span className="cut spacer">“{shortLabel(paras[para - 1] ?? '')}”</span>
              <Button
                title="Give this paragraph a box on the spread. Until it has one, it will not print."
                onClick={() => spread.addWords(para)}
              >
                Place
              </Button>
            </p>
          ))}
        </div>
      </Fold>
      <Fold title="Paper">
        <div className="stack">
          <SettingsRow label="Color">
            <ColorField
              label="The paper’s color, behind everything on both pages"
              value={design.background}
              onChange={(color) => commit(setSpreadPaper(design, color), false)}
            />
          </SettingsRow>
        </div>
      </Fold>
      <ChosenBox spread={spread} />
    </fieldset>
  )
}

/**
 * An arrangement may drop or hide the chosen box, and a choice left on it would point at nothing
 * drawn. The look-up is in `arranged` because the design held by `spread` is still the one from
 * before the commit.
 */
function commitArranged({ chosen, choose, commit }: SpreadDesigner, arranged: SpreadDesign): void {
  commit(arranged)
  const after = chosen && layerOf(arranged, chosen.id)
  if (!after || after.hidden) choose(null)
}

function SpreadTiles({ spread }: Props) {
  const { design, paras, book } = spread
  return (
    <div className="tiles">
      {SPREAD_LAYOUTS.map(({ id, label, text, pictures }) => {
        // A picture anywhere will do here, since the whole spread is set out anew; PageTiles is
        // stricter.
        const lacksPicture = pictures && !design.layers.some(isPicture)
        return (
          <button
            key={id}
            type="button"
            disabled={lacksPicture}
            title={lacksPicture ? 'This spread has no picture yet. Add one first.' : tip(text, 'your boxes')}
            onClick={() => commitArranged(spread, arrangeSpread(design, id, paras.length, book))}
          >
            <SpreadLayoutSketch how={id} />
            {label}
          </button>
        )
      })}
    </div>
  )
}

/**
 * Takes off a final period before adding its own, so "Words only." and "Words only" both give
 * "Words only. Undo puts it back." when `what` is "it".
 */
const tip = (text: string, what: string) => `${text.replace(/\.$/, '')}. Undo puts ${what} back.`

function PageTiles({ spread, side }: Props & { side: SpreadSide }) {
  const { design, paras, book } = spread
  // A picture across both pages counts for either side, but one on the facing page does not.
  const hasPicture = design.layers.some((layer) => isPicture(layer) && [side, 'spread'].includes(layer.panel))
  const options = PAGE_LAYOUTS.map(({ id, label, text, picture }) => ({
    value: id,
    disabled: picture && !hasPicture,
    title: picture && !hasPicture ? 'This page has no picture yet. Add one first.' : tip(text, 'it'),
    children: (
      <>
        <PageLayoutSketch how={id} />
        {label}
      </>
    ),
  }))
  // The marked tile is worked out from the design at each render and not stored, so it keeps up
  // with Undo and with boxes changed by hand.
  return (
    <Tiles
      label={`${PLACE_LABELS[side]} layout`}
      options={options}
      value={pageLayoutOf(design, side)}
      onChange={(how) => commitArranged(spread, arrangePage(design, side, how, paras.length, book))}
    />
  )
}

/** Pictures always lie under words and lines, so the two sorts cannot change places. */
function mayDrop(dragged: SpreadLayer, panel: SpreadPlace, row?: SpreadLayer): boolean {
  // Words and lines belong to one page, so only a picture may go across both.
  if (panel === 'spread' && !isPicture(dragged)) return false
  // Without a row the drop is on the list itself, which is allowed. On a row, a line may go onto
  // words, but not onto a picture or onto itself.
  return !row || (row.id !== dragged.id && isPicture(row) === isPicture(dragged))
}

/**
 * The drag is kept here, above the three lists, because a row taken from one may be dropped in
 * another.
 */
function BoxLists({ spread }: Props) {
  const { design, commit, choose } = spread
  const [dragged, setDragged] = useState<SpreadLayer>()
  // A place when the pointer is over a list as a whole, a layer when it is over that row; the one
  // marks the list, the other the row.
  const [over, setOver] = useState<SpreadPlace | SpreadLayer>()

  function endDrag(): void {
    setDragged(undefined)
    setOver(undefined)
  }

  // Gives the handlers for a list or, with `row`, for one row in it. Rows sit inside their list,
  // so an event on a row would go on to the list's handlers and replace the row by the list as
  // target; stopping it in `accepts` prevents that.
  function dropTarget(panel: SpreadPlace, row?: SpreadLayer) {
    function accepts(event: DragEvent): boolean {
      event.stopPropagation()
      const allowed = !!dragged && mayDrop(dragged, panel, row)
      // The browser refuses a drop unless its dragover is prevented, so a row that may not land
      // here shows as refused and sends no drop event.
      if (allowed) event.preventDefault()
      return allowed
    }
    return {
      onDragOver: (event: DragEvent) => setOver(accepts(event) ? (row ?? panel) : undefined),
      onDragLeave: () => setOver(undefined),
      onDrop(event: DragEvent) {
        // The row may move to another list, and then hears no `dragend`.
        endDrag()
        // `dragged` is still the layer here, since endDrag changes the state for the next render
        // and not this constant. Asking again also stops the browser from handling the drop in its
        // own way.
        if (!dragged || !accepts(event)) return
        // The id is undefined when the drop was on the list and not on a row.
        commit(moveSpreadLayer(design, dragged.id, panel, row?.id))
        choose(dragged.id)
      },
    }
  }

  return SPREAD_PANELS.map((panel) => {
    // The design keeps its layers from the lowest to the topmost, and the list shows the topmost
    // first. Filtering makes a new array, so reversing it leaves the design's own order alone.
    const layers = design.layers.filter((layer) => layer.panel === panel).reverse()
    const none = panel === 'spread' ? 'No picture across both pages.' : 'Nothing on this page yet.'
    return (
      <Fold key={panel} title={PLACE_LABELS[panel]} data-drop={over === panel || undefined} {...dropTarget(panel)}>
        <div className="stack">
          {panel !== 'spread' && <PageTiles spread={spread} side={panel} />}
          {layers.length === 0 && <p className="note">{none}</p>}
          {layers.length === 0 && panel === 'spread' && (
            <div>
              <Button onClick={() => spread.addPicture(panel)}>Add a Picture Across Both…</Button>
            </div>
          )}
          <ul hidden={layers.length === 0}>
            {layers.map((layer) => (
              <li
                key={layer.id}
                className={`row${layer.hidden ? ' is-out' : ''}${over === layer ? ' drop-before' : ''}`}
                aria-current={layer === spread.chosen || undefined}
                draggable={spread.canEdit}
                onDragStart={(event) => {
                  // Of a type that no text field takes.
                  event.dataTransfer.setData('application/x-spread-box', layer.id)
                  // The state, not the data set above, is what the drop reads; dragover needs the
                  // layer too, and the browser withholds the data until the drop.
                  setDragged(layer)
                }}
                onDragEnd={endDrag}
                {...dropTarget(panel, layer)}
              >
                <BoxRow spread={spread} layer={layer} />
              </li>
            ))}
          </ul>
        </div>
      </Fold>
    )
  })
}

/**
 * A hidden box keeps its row, because hiding leaves it in the design and this is where it is shown
 * again. The name sits in a `bdi` element so that right-to-left text in it does not reorder the
 * label beside it.
 */
function BoxRow({ spread: { design, paras, choose, commit }, layer }: Props & { layer: SpreadLayer }) {
  const { id, kind, hidden } = layer
  const name = boxName(layer, paras)
  return (
    <>
      <Icon name={KIND_ICONS[kind]} />
      <button
        type="button"
        className="name cut"
        title="Choose this box on the spread. Drag it to another page, or onto a row to lay it over that one."
        onClick={() => choose(id)}
      >
        <span className="quiet">{KIND_LABELS[kind]}</span> <bdi>{name}</bdi>
      </button>
      <IconButton
        icon={hidden ? 'eye-off' : 'eye'}
        label={`${hidden ? 'Show' : 'Hide'} ${name}`}
        title={
          hidden
            ? 'Hidden: not drawn and not printed. Press to show it.'
            : 'Hide it: kept, but not drawn and not printed'
        }
        onClick={() => commit(updateSpreadLayer(design, id, { hidden: onlyTrue(!hidden) }))}
      />
    </>
  )
}
