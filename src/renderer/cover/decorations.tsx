// The settings of fades, borders and lines, for the Settings page and for the picked layer.
import { useState } from 'react'
import { boundOf, fadeEdgeLabel } from '../../shared/cover/boundSide'
import { layerColor } from '../../shared/cover/colors'
import {
  type BorderLayer,
  type CoverDesign,
  FADE_EDGES,
  type FadeLayer,
  type LineLayer,
} from '../../shared/cover/design'
import { trimOf } from '../../shared/cover/geometry'
import { borderLayer, fadeAway, fadeLayer } from '../../shared/cover/layers'
import { capitalized } from '../../shared/values'
import { Button, IconButton, LinkButton } from '../design/Button'
import { Icon } from '../design/Icon'
import { Choices } from '../design/OneOf'
import { SettingsRow } from '../design/SettingsRow'
import { ColorRow, OpenPicker, SwatchRow, setColor, Well } from './ColorRow'
import { innerLineKey } from './colorEdits'
import { type DesignerState, designOf, hasWrap, sizeOf } from './designer'
import {
  BORDER_PRESET,
  borderOf,
  fadeOf,
  inkFor,
  type LayerChanges,
  type Side,
  setBorder,
  setFade,
  startingFade,
} from './edits'
import { templateDesign } from './layoutCommands'
import { Dimmed, FoldingPanel, RangeRow } from './parts'
import { useCover, useDesigner } from './useDesigner'

/**
 * The hint only advises: the inset slider starts at 0, and below the quarter inch named here its
 * row just adds "near the trim".
 */
export const BORDER_HELP =
  'A border is a frame of one line or two round the front or the back, a set distance inside the trim, so it sits the same on every trim size. It goes over the pictures and under the words (move it in Layers). KDP trims up to an eighth of an inch either way, so keep it at least a quarter inch in. A line is a rule across part of the cover, under a title, say: drag it into place. Both are part of the design, so a cover template carries them.'
const FADE_HELP =
  "A soft band of color across the front, a layer of its own (Fade, in Layers: over the cover photo and under the words to begin with). Location is the edge it sits against; the arrows say which way the color thins out, away from that edge or towards it; Distance is how far it reaches; the color is the back and spine's unless you choose one."

/**
 * The part of a border that can be compared, reset or copied to the other panel; which layer it is
 * and whether it is hidden stay out.
 */
type BorderLook = Pick<BorderLayer, 'inset' | 'weight' | 'color' | 'double'>

/**
 * A missing number counts as 0, so two missing values agree, while a missing gap and one of 0.08
 * do not. The tolerance of 0.001 absorbs rounding from the sliders and is a tenth of their finest
 * step, 0.01.
 */
const near = (a = 0, b = 0) => Math.abs(a - b) <= 0.001
const inchesShown = (inches: number) => `${inches.toFixed(2)} in`

/**
 * Pairs the reader of each kind with its writer, so that one set of tabs serves both groups. A new
 * kind needs both halves here, and its key also appears in the labels that are read aloud.
 */
const KINDS = { fade: { of: fadeOf, set: setFade }, border: { of: borderOf, set: setBorder } }

/**
 * Gives each panel two buttons: its name picks the side to edit, its eye shows or hides the
 * decoration there. The picked side is kept by the group around it, which also picks the layer for
 * the controls below.
 */
function SideTabs({ name, side, choose }: { name: keyof typeof KINDS; side: Side; choose(side: Side): void }) {
  const designer = useDesigner()
  const design = useCover(designOf)
  // Without a wrap there is no back to decorate, so only the front is offered.
  const sides: Side[] = useCover(hasWrap) ? ['front', 'back'] : ['front']
  const { of, set } = KINDS[name]

  function show(side: Side, on: boolean): void {
    // Chosen before the commit, so the controls below move to the panel whose eye was pressed,
    // even if the commit is refused.
    choose(side)
    // The view turns to the wrap only after a commit that went through and only when showing, not
    // hiding. A border on the front leaves the view as it is; a fade on either side, or anything
    // on the back, switches it.
    if (designer.commit(set(design, side, on)) && on && (name === 'fade' || side === 'back'))
      designer.set({ view: 'wrap' })
  }

  return (
    <fieldset className="cover-sides" aria-label={`The ${name} on each panel`}>
      {sides.map((own) => {
        const layer = of(design, own)
        // A panel with no such layer and one with a hidden layer look the same here: both have the
        // closed eye, and pressing it shows the decoration.
        const shown = !!layer && !layer.hidden
        // The two pressed states differ: on the name it means this side is being edited, on the
        // eye that the decoration is visible.
        return (
          <span key={own}>
            <button type="button" aria-pressed={own === side} onClick={() => choose(own)}>
              {capitalized(own)}
            </button>
            <IconButton
              icon={shown ? 'eye' : 'eye-off'}
              label={`${shown ? 'Hide' : 'Show'} the ${name} on the ${own}`}
              aria-pressed={shown}
              onClick={() => show(own, !shown)}
            />
          </span>
        )
      })}
    </fieldset>
  )
}

export function FadeGroup() {
  const [side, setSide] = useState<Side>('front')
  const design = useCover(designOf)
  // A side without a fade still needs values for its controls, so a hidden one is made up from the
  // starting fade. It is not added to the design here; being hidden, it dims the controls until
  // the eye is pressed.
  const fade = fadeOf(design, side) ?? fadeLayer({ ...startingFade(design, side), hidden: true })
  return (
    <FoldingPanel id="fade" title="Fade" hint={FADE_HELP}>
      <SideTabs name="fade" side={side} choose={setSide} />
      <Dimmed off={!!fade.hidden}>
        <FadeControls key={side} fade={fade} />
      </Dimmed>
    </FoldingPanel>
  )
}

/**
 * Edits one fade layer, whichever panel it is on. Every control reads from the layer passed in and
 * writes by its id, so nothing is kept here between renders.
 */
export function FadeControls({ fade }: { fade: FadeLayer }) {
  const designer = useDesigner()
  const design = useCover(designOf)
  const trim = trimOf(useCover(sizeOf))
  const { edge, panel, inset = 0, w } = fade
  const change = (changes: LayerChanges) => designer.updateLayer(fade.id, changes)
  // Inset and reach are stored as fractions of the side that the fade runs across: the width from
  // a left or right edge, the height otherwise. On a trim 9 in high, a reach of 0.33 from the top
  // shows as 2.97 in. Changing the edge can therefore change the inches shown while the fraction
  // stays.
  const span = edge === 'left' || edge === 'right' ? trim.width : trim.height
  const color = layerColor(design, fade)
  // False for a fade whose stored direction is not the one that leads away from its edge. That
  // brings up the note below, and a press on a location then stores edge and direction together.
  const runsAway = fade.direction === fadeAway(edge)
  const start = startingFade(design, panel)
  // Decides whether Reset has anything to do. The direction is part of it, so an older fade can be
  // reset even if all its figures match. Colors are compared as drawn, not as stored.
  const asStarted =
    runsAway && edge === start.edge && near(inset, start.inset) && near(w, start.w) && color === start.color

  return (
    <>
      <ColorRow colorKey={fade.id} color={color} label="The fade’s color" pickerTitle="Fade color" />
      {!runsAway && (
        <p className="note">
          This fade is the older kind, clear at its edge and solid inside. Press a location and it fades away from its
          edge, as fades do now.
        </p>
      )}
      <SettingsRow label="Location">
        <Choices
          label="The edge the fade sits against"
          options={FADE_EDGES.map((value) => {
            // The name of an edge is worked out from the panel and the bound side as well as the
            // edge itself, so it can't be a fixed label for each value.
            const title = `Against the ${fadeEdgeLabel(value, panel, boundOf(design)).toLowerCase()} edge`
            return { value, title, 'aria-label': title, children: <Icon name="edge" className={`edge-${value}`} /> }
          })}
          value={edge}
          onChange={(edge) => change({ edge, direction: fadeAway(edge) })}
        />
      </SettingsRow>
      <RangeRow
        name="Inset from the edge"
        label="How far in from the edge the fading starts"
        min={0}
        max={0.9}
        step={0.01}
        value={inset}
        shows={inchesShown(inset * span)}
        onChange={(inset) => change({ inset })}
      />
      <RangeRow
        name="Blur length"
        label="How far across the front the fade reaches"
        min={0.05}
        max={1}
        step={0.01}
        value={w}
        shows={inchesShown(w * span)}
        onChange={(w) => change({ w })}
      />
      <p className="note">
        <LinkButton
          disabled={asStarted}
          title={
            asStarted
              ? 'Nothing to reset: the fade is as it started'
              : "Back to the fade as it started: from the spine's edge, rightwards, set a little in from the edge, a third of the way across, in the back and spine's color"
          }
          onClick={() => change(start)}
        >
          Reset
        </LinkButton>
      </p>
    </>
  )
}

/**
 * Lists all four fields even where one is undefined. Applied as a change, a look from a single
 * line therefore carries an undefined second line, just as the Single line choice does, rather
 * than leaving the old one unmentioned.
 */
function lookOf({ inset, weight, color, double }: BorderLook): BorderLook {
  return { inset, weight, color, double }
}

/**
 * Tells whether Match the front and Reset would change anything. Measures may differ by rounding
 * and colors by letter case, so #FFFFFF and #ffffff are the same look.
 */
function sameLook(a: BorderLook, b: BorderLook): boolean {
  // Takes either a whole look, for the outer line, or its second line. Two missing second lines
  // agree; a missing one against one of 0.5 pt differs, since the missing weight counts as 0.
  const sameLine = (a?: { weight: number; color?: string }, b?: typeof a) =>
    near(a?.weight, b?.weight) && a?.color?.toLowerCase() === b?.color?.toLowerCase()
  return near(a.inset, b.inset) && sameLine(a, b) && sameLine(a.double, b.double) && near(a.double?.gap, b.double?.gap)
}

/** The border of the template that the cover came from, or else the preset. */
function startingBorder(state: DesignerState, side: Side): BorderLook {
  const template = templateDesign(state)
  // The preset also steps in where there is a template but it has no border on this side. Its
  // color is then picked for the cover as it is now, not for the template. A hidden border in the
  // template still gives its look.
  return lookOf((template && borderOf(template, side)) ?? { ...BORDER_PRESET, color: inkFor(designOf(state), side) })
}

export function BordersGroup() {
  const [side, setSide] = useState<Side>('front')
  const { state } = useDesigner()
  const design = useCover(designOf)
  // As with the fade, a side without a border gets a hidden one to fill the controls. It starts
  // from the same look that Reset goes back to, so the figures shown are those of the starting
  // border.
  const border = borderOf(design, side) ?? borderLayer(side, '', { ...startingBorder(state, side), hidden: true })
  return (
    <FoldingPanel id="borders" title="Borders and lines" hint={BORDER_HELP}>
      <SideTabs name="border" side={side} choose={setSide} />
      <Dimmed off={!!border.hidden}>
        <BorderControls key={side} border={border} />
      </Dimmed>
    </FoldingPanel>
  )
}

/**
 * Only a border on the back has a front to match. A missing front border and a hidden one both
 * give undefined, which leaves the Match the front button out.
 */
function frontBorderToMatch(design: CoverDesign, { panel }: BorderLayer): BorderLayer | undefined {
  const front = borderOf(design, 'front')
  return panel === 'back' && !front?.hidden ? front : undefined
}

export function BorderControls({ border }: { border: BorderLayer }) {
  const designer = useDesigner()
  const { id, inset, weight, color, double } = border
  const front = useCover((state) => frontBorderToMatch(designOf(state), border))
  const start = startingBorder(designer.state, border.panel)
  const change = (changes: LayerChanges) => designer.updateLayer(id, changes)
  // What the Double line choice stores. An existing second line is kept; a new one gets a third of
  // the outer weight, rounded to a quarter point and never under half a point. An outer line of 4
  // pt gives 1.25 pt; one of 1 pt gives 0.5 pt, as its third rounds to 0.25.
  const secondLine = double ?? { gap: 0.08, weight: Math.max(0.5, Math.round((weight / 3) * 4) / 4) }
  // Shared by the outer and inner sliders. The step matches the rounding above, so a derived
  // weight falls on a stop of the slider.
  const points = { min: 0.25, max: 12, step: 0.25 }

  // The border's own color and weight belong to the outer line whether there is a second or not;
  // only the wording changes when the inner line's rows appear.
  return (
    <>
      <ColorRow
        name={double ? 'Outer' : 'Color'}
        colorKey={id}
        color={color}
        label={double ? 'The outer line’s color' : 'The border’s color'}
        pickerTitle={double ? 'Outer line color' : 'Border color'}
      />
      {double && <InnerColor border={border} own={double.color} />}
      <SettingsRow label="Lines">
        <Choices
          label="One line or two"
          options={[
            { value: 'single', title: 'Single line', 'aria-label': 'Single line', children: <Icon name="frame" /> },
            {
              value: 'double',
              title: 'Double line',
              'aria-label': 'Double line',
              children: <Icon name="frame-double" />,
            },
          ]}
          value={double ? 'double' : 'single'}
          onChange={(lines) => change({ double: lines === 'double' ? secondLine : undefined })}
        />
      </SettingsRow>
      <RangeRow
        name="Inside the trim"
        label="How far inside the trim the border sits, in inches"
        min={0}
        max={2}
        step={0.05}
        value={inset}
        shows={inchesShown(inset) + (inset < 0.25 ? ' · near the trim' : '')}
        onChange={(inset) => change({ inset })}
      />
      <RangeRow
        name={double ? 'Outer line' : 'Thickness'}
        label="The line’s thickness, in points"
        {...points}
        value={weight}
        shows={`${weight} pt`}
        onChange={(weight) => change({ weight })}
      />
      {double && (
        <>
          <RangeRow
            name="Space between"
            label="The space between the two lines, in inches"
            min={0}
            max={1}
            step={0.01}
            value={double.gap}
            shows={inchesShown(double.gap)}
            onChange={(gap) => change({ double: { ...double, gap } })}
          />
          <RangeRow
            name="Inner line"
            label="The inner line’s thickness, in points"
            {...points}
            value={double.weight}
            shows={`${double.weight} pt`}
            onChange={(weight) => change({ double: { ...double, weight } })}
          />
        </>
      )}
      <p className="note inline">
        {front && (
          <LinkButton disabled={sameLook(border, front)} onClick={() => change(lookOf(front))}>
            Match the front
          </LinkButton>
        )}
        <LinkButton disabled={sameLook(border, start)} onClick={() => change(start)}>
          Reset
        </LinkButton>
      </p>
    </>
  )
}

/** Without a colour of its `own`, the second line follows the first. */
function InnerColor({ border, own }: { border: BorderLayer; own?: string }) {
  const designer = useDesigner()
  // The inner line is no layer of its own, so its key is the border's id with a suffix, by which a
  // color change ends up in the second line and not in the border.
  const key = innerLineKey(border.id)
  // While linked, this is the outer line's color, and unlinking stores exactly that as the inner
  // line's own. So the press changes nothing on the cover until another color is picked. Linking
  // again clears the stored color.
  const color = own ?? border.color
  return (
    <>
      <div className="set">
        <span className="name inline cover-link">
          Inner
          <IconButton
            icon="link"
            label={own ? 'Link the inner line to the outer’s color' : 'Unlink the inner line: a color of its own'}
            aria-pressed={!own}
            onClick={() => setColor(designer, key, own ? undefined : color)}
          />
        </span>
        <span className="value inline cover-dimmed" inert={!own}>
          <Well colorKey={key} color={color} label="The inner line’s color" />
          <SwatchRow colorKey={key} color={color} />
        </span>
      </div>
      <OpenPicker colorKey={key} title="Inner line color" />
    </>
  )
}

export function LineControls({ line: { id, weight, color, w } }: { line: LineLayer }) {
  const designer = useDesigner()
  return (
    <>
      <RangeRow
        name="Thickness"
        label="The line’s thickness, in points"
        min={0.25}
        max={24}
        step={0.25}
        value={weight}
        shows={`${weight} pt`}
        onChange={(weight) => designer.updateLayer(id, { weight })}
      />
      <ColorRow colorKey={id} color={color} label="The line’s color" pickerTitle="Line color">
        <Button
          title="Put the line in the middle of its panel"
          onClick={() => designer.updateLayer(id, { x: 0.5 - w / 2 })}
        >
          Centre it
        </Button>
      </ColorRow>
    </>
  )
}
