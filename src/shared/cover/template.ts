// The cover template: the wrap's exact sheet with its zones marked, to lay under a design made in another program.

import { inch } from '../bookStyleCss/rules'
import { stamp } from '../exportName'
import { SAFE, SPINE_SAFE } from '../print/targets'
import { decimal } from '../values'
import { boundOf, spineSide } from './boundSide'
import { type Box, type CoverSpec, geometryOf, insetBox, targetOf } from './geometry'
import { boxStyle, gradientStyle, type Style } from './layerStyle'
import { dimensions, type SpreadFigures, spreadFigures } from './printedCover'
import type { Sheet } from './sheet'

/**
 * Marks the sheet's edges: the dashed trim, the folds and the main text. The spine's tint,
 * rgba(28,76,116), is this same colour written in decimal, so change both together.
 */
const INK = '#1c4c74'
/**
 * Marks what must stay clear: the safe zones, the dotted spine lines and the barcode box, whose
 * rgba(156,76,52) fill repeats this value.
 */
const WARM = '#9c4c34'
const STRIPES = 'repeating-linear-gradient(45deg, #e9e3d8 0 0.04in, #f4efe6 0.04in 0.08in)'
const MAIN = { font: '9pt/1.3 Helvetica, Arial, sans-serif', color: INK }
const SMALL = { font: '7.5pt/1.3 Helvetica, Arial, sans-serif', color: WARM }

const figure = (inches: number) => decimal(inches, 3)

/** What stands in the file's name after the title. */
export function templateParts(spec: CoverSpec): string[] {
  // Any binding other than hardcover is named `pb`. A 200-page spec on cream paper ends in
  // `200pgs` and `cream`.
  const { binding, printer } = targetOf(spec)
  return [
    'cover-template',
    binding === 'hardcover' ? 'hc' : 'pb',
    printer.toLowerCase(),
    `${spec.pages}pgs`,
    spec.paper,
  ]
}

/**
 * The paragraphs of help printed on the back panel. The measurements come from the same figures
 * and constants that place the zones, so words and drawing agree.
 */
function notesFor(spec: CoverSpec, figures: SpreadFigures): string[] {
  const { binding, bleed, trim, spine, printer } = figures
  // This `barcode` is the printer's own requirement, a size with an inset from the trim. The one
  // in `templateSheet` is a box already placed on the sheet.
  const { barcode } = targetOf(spec)
  const fate = binding === 'hardcover' ? 'cut off or wrapped round the boards' : 'cut off'
  const thin = spine < 0.3 ? ' Too thin for words on the spine.' : ''
  return [
    `Whole spread, bleed included: ${dimensions(figures)} in. Make your file exactly this size.`,
    `Bleed (striped, ${fate}): ${figure(bleed)} in on every outer edge. Run backgrounds and pictures out to the edge of the page.`,
    `Trim (dashed): ${dimensions(trim)} in for the back and for the front.`,
    `Spine (shaded): ${figure(spine)} in wide for ${spec.pages} pages on ${spec.paper} paper. Keep words ${figure(SPINE_SAFE)} in clear of each fold (the dotted lines).${thin}`,
    `Safe zone (dotted): keep words and anything that must not be cut ${figure(SAFE)} in inside the trim.`,
    barcode
      ? `Barcode box (back, lower ${spineSide('back', boundOf(spec))}): ${dimensions(barcode)} in, ${figure(barcode.inset)} in from the trim. ${printer} prints its barcode there: leave it clear.`
      : 'This printer adds no barcode of its own.',
    'If the page count or paper changes after this template was made, make a new one: the spine width changes with them.',
  ]
}

/**
 * Builds the sheet as a flat list of blocks measured in inches, the zones first and the words over
 * them. The geometry is always that of the whole wrap.
 */
export function templateSheet(title: string, size: string, spec: CoverSpec): Sheet {
  const geometry = geometryOf(size, spec, 'wrap')
  const figures = spreadFigures(size, spec)
  const { width, height, bleed, panels, barcode } = geometry
  const { spine, whole } = panels
  const [back, front] = [insetBox(panels.back, SAFE), insetBox(panels.front, SAFE)]
  // Negative in width when the spine is narrower than twice `SPINE_SAFE`. The test for more than
  // 0.05 in below then leaves the dotted lines out.
  const betweenFolds = { ...spine, x: spine.x + SPINE_SAFE, w: spine.w - 2 * SPINE_SAFE }
  // At least 1.2 in, so that the words have room under a thin spine. The label is centred on the
  // spine: for a 0.4 in spine it starts 0.4 in to its left and ends 0.4 in to its right.
  const spineLabel = Math.max(1.2, spine.w)

  const zone = (box: Box, style: Style) => ({ style: { ...boxStyle(box), ...style } })
  // The height follows the text. `pre-line` keeps the blank lines between the notes, and `style`
  // comes last so that the title can replace it with `nowrap`.
  const label = (text: string, x: number, y: number, w: number, style: Style) => ({
    text,
    style: { ...boxStyle({ x, y, w, h: 0, hAuto: true }), whiteSpace: 'pre-line', ...style },
  })
  // Keeps 0.1 in free at both sides of the box; `down` is inches from its top.
  const inPanel = (text: string, { x, y, w }: Box, down: number, style: Style) =>
    label(text, x + 0.1, y + down, w - 0.2, style)
  const trim = `${dimensions(figures.trim)} in trim`
  // The order matters: the stripes cover the whole sheet, and the plain box inset by the bleed
  // then hides them everywhere but in the bleed.
  const blocks = [
    zone(whole, gradientStyle(STRIPES)),
    zone(insetBox(whole, bleed), { background: '#fffdf8', border: `1.5px dashed ${INK}` }),
    zone(spine, { background: 'rgba(28,76,116,0.06)', borderInline: `1px solid ${INK}` }),
    ...(betweenFolds.w > 0.05 ? [zone(betweenFolds, { borderInline: `1px dotted ${WARM}` })] : []),
    ...[back, front].map((safe) => zone(safe, { border: `1px dotted ${WARM}` })),
    ...(barcode ? [zone(barcode, { background: 'rgba(156,76,52,0.08)', border: `1px solid ${WARM}` })] : []),
    inPanel(`BACK COVER · ${trim}`, back, 0.1, MAIN),
    inPanel(`FRONT COVER · ${trim}`, front, 0.1, MAIN),
    inPanel(title.trim() || 'Untitled', front, 0.3, {
      ...MAIN,
      fontWeight: 700,
      whiteSpace: 'nowrap',
      overflow: 'hidden',
      textOverflow: 'ellipsis',
    }),
    inPanel(
      `Made ${stamp(new Date()).day} for ${figures.printer} ${figures.binding}: ${spec.pages} pages on ${spec.paper} paper`,
      front,
      0.5,
      SMALL,
    ),
    inPanel(notesFor(spec, figures).join('\n\n'), back, 0.45, MAIN),
    label(`↔ ${figure(width)} in`, width / 2 - 1.2, 0.01, 2.4, { ...SMALL, textAlign: 'center', lineHeight: 1.1 }),
    label(`↕ ${figure(height)} in`, 0.02, height / 2 - 0.1, 0.1, {
      ...SMALL,
      lineHeight: inch(0.1),
      writingMode: 'vertical-rl',
      rotate: '180deg',
    }),
    label(`spine ${figure(spine.w)}`, spine.x + (spine.w - spineLabel) / 2, height - bleed + 0.01, spineLabel, {
      ...SMALL,
      textAlign: 'center',
      lineHeight: 1.1,
    }),
  ]
  // The position in the list serves as the key, so a zone that is left out shifts the keys after
  // it.
  return { width, height, background: '#ffffff', blocks: blocks.map((block, key) => ({ ...block, key: `${key}` })) }
}
