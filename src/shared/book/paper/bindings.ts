// Which trim sizes a binding comes in, and what becomes of a page setup when either changes.

import { compact, listText } from '../../values'
import { DEFAULT_PAGE_SETUP, type Margins, type PageSetup } from './pageSetup'
import { PAGE_SIZES, type PageSizeId, sizeName } from './pageSizes'

export const BINDING_LABELS = { paperback: 'Paperback', hardcover: 'Hardcover', spiral: 'Spiral' } as const
export type Binding = keyof typeof BINDING_LABELS

const COMMON_SIZE_ORDER: readonly PageSizeId[] = ['novel5x8', 'digest55x85', 'trade6x9', 'letter']

const SPIRAL_INSIDE_MARGIN = 1
const USUAL_TYPE_SIZE = 11

type Fit = Pick<PageSetup, 'margins' | 'fontSize'>

export interface BindingSwitch {
  setup: PageSetup
  /** The setup from before a binding first forced another size, to go back to. */
  kept: PageSetup | null
  /** What to tell the author before the change is applied. */
  changes: string | null
}

export function bindingOf(setup: Pick<PageSetup, 'binding'>): Binding {
  return setup.binding ?? 'paperback'
}

export function isSpiral(setup: Pick<PageSetup, 'binding'>): boolean {
  return setup.binding === 'spiral'
}

export function isOneSidedSpiral(setup: Pick<PageSetup, 'binding' | 'sides'>): boolean {
  return isSpiral(setup) && setup.sides === 'one'
}

export function sizesForBinding(binding: Binding): PageSizeId[] {
  if (binding === 'spiral') return ['letter', 'a4']
  return (Object.keys(PAGE_SIZES) as PageSizeId[]).filter((size) => PAGE_SIZES[size][binding])
}

/** Authors are spared the unusual sizes, but for the one that their book has. */
export function sizeChoices(binding: Binding, role: 'author' | 'editor', current?: PageSizeId): PageSizeId[] {
  // A4 is not marked as common, so without the exception for spirals an author would be offered
  // Letter alone.
  const all = role === 'editor' || binding === 'spiral'
  const sizes = sizesForBinding(binding).filter((size) => all || PAGE_SIZES[size].common || size === current)
  // A Set keeps the first place of a duplicate, so the common sizes lead in their fixed order and
  // the others follow in the order of `PAGE_SIZES`.
  return [...new Set([...COMMON_SIZE_ORDER.filter((size) => sizes.includes(size)), ...sizes])]
}

/**
 * The limits fall between the widths in `PAGE_SIZES`: 5.25 is still in the first group, 6.14 in
 * the second and 7.5 in the third. The default margins are copied, so that a change to one setup
 * cannot reach the shared constant.
 */
function fitForWidth(width: number): Fit {
  if (width <= 5.3) return { margins: { top: 0.7, right: 0.55, bottom: 0.7, left: 0.7 }, fontSize: '10.5pt' }
  if (width <= 6.2) return { margins: { ...DEFAULT_PAGE_SETUP.margins }, fontSize: '11pt' }
  if (width <= 7.6) return { margins: { top: 0.85, right: 0.75, bottom: 0.85, left: 0.9 }, fontSize: '11pt' }
  return { margins: { top: 1, right: 0.9, bottom: 1, left: 1 }, fontSize: '12pt' }
}

/**
 * Only raises the left margin: 0.7 becomes 1, while 1.2 stays. Other bindings get the same object
 * back.
 */
function marginsForBinding(margins: Margins, binding?: Binding): Margins {
  return binding === 'spiral' ? { ...margins, left: Math.max(margins.left, SPIRAL_INSIDE_MARGIN) } : margins
}

/** The margins and the type size that suit a trim. */
export function setupForTrim(size: PageSizeId, binding?: Binding): Fit {
  const { margins, fontSize } = fitForWidth(PAGE_SIZES[size].width)
  return { margins: marginsForBinding(margins, binding), fontSize }
}

export function withTrimSize(setup: PageSetup, size: PageSizeId): PageSetup {
  // Returning early keeps margins that were set by hand; a real change of trim replaces them.
  if (size === setup.size) return setup
  const { margins, fontSize } = setupForTrim(size, setup.binding)
  // A type size counts as set by hand if it differs from what the old trim suggests. Someone who
  // picked exactly the suggested size is treated as having picked none.
  const setByHand = setup.fontSize !== '' && setup.fontSize !== setupForTrim(setup.size).fontSize
  return { ...setup, size, margins, fontSize: setByHand ? setup.fontSize : fontSize }
}

function nearestSize(size: PageSizeId, binding: Binding): PageSizeId {
  if (sizesForBinding(binding).includes(size)) return size
  if (binding !== 'hardcover') return 'letter'
  // Letter and A4 are taller than 10 inches and go to the large hardcover. A height of exactly 10,
  // as in 8 × 10, goes to 6 × 9.
  return PAGE_SIZES[size].height > 10 ? 'k825x11' : 'trade6x9'
}

export function setupForBinding(setup: PageSetup, binding: Binding): PageSetup {
  // Paperback is stored as no binding at all. `sides` is dropped too, since it has a meaning for
  // spirals only.
  const bound = compact({ ...setup, binding: binding === 'paperback' ? undefined : binding, sides: undefined })
  const moved = withTrimSize(bound, nearestSize(setup.size, binding))
  // `withTrimSize` leaves the margins alone when the size stays, so the room for the holes has to
  // be made here as well.
  return { ...moved, margins: marginsForBinding(moved.margins, binding) }
}

function changesSaid(before: PageSetup, after: PageSetup): string {
  const edges = ['top', 'right', 'bottom', 'left'] as const
  const changes = [`the page from ${sizeName(before.size)} to ${sizeName(after.size)}`]
  if (edges.some((edge) => before.margins[edge] !== after.margins[edge])) changes.push('the margins')
  if (after.fontSize && after.fontSize !== before.fontSize)
    changes.push(`the type size to ${after.fontSize.replace('pt', ' pt')}`)
  const [from, to] = [before, after].map((setup) => BINDING_LABELS[bindingOf(setup)])
  return `${to} does not come in ${sizeName(before.size)}. Choosing it changes ${listText(changes)}. Going back to ${from} puts them back.`
}

/**
 * Works out a switch without applying it. The caller passes the `kept` of the last result back in;
 * otherwise there is nothing to return to. `changes` is text only when the page size has to
 * change.
 */
export function switchBinding(setup: PageSetup, binding: Binding, kept: PageSetup | null = null): BindingSwitch {
  if (binding === bindingOf(setup)) return { setup, kept, changes: null }
  // Going back takes the paper fields from the kept setup and the rest, such as the font, from the
  // present one, so edits made in between survive.
  if (kept && bindingOf(kept) === binding) {
    const { size, margins, fontSize, sides } = kept
    const restored = compact({ ...setup, size, margins, fontSize, binding: kept.binding, sides })
    return { setup: restored, kept: null, changes: null }
  }
  const moved = setupForBinding(setup, binding)
  if (moved.size === setup.size) return { setup: moved, kept, changes: null }
  // The oldest setup wins: from 5 × 8 paperback to hardcover to spiral, `kept` is still the 5 × 8
  // paperback.
  return { setup: moved, kept: kept ?? setup, changes: changesSaid(setup, moved) }
}

function textPerPage({ size, margins, fontSize }: PageSetup): number {
  // Wide margins could use up the page: 3 inches on both sides of a 5-inch trim leave -1. The
  // floor of one inch keeps the area positive and the later division sound.
  const width = Math.max(1, PAGE_SIZES[size].width - margins.left - margins.right)
  const height = Math.max(1, PAGE_SIZES[size].height - margins.top - margins.bottom)
  // Larger type takes more room both across and down, hence the square. An empty type size parses
  // to NaN and falls back to 11.
  return (width * height) / (Number.parseFloat(fontSize) || USUAL_TYPE_SIZE) ** 2
}

/** Above 1, a page holds more text afterwards. */
export function textAreaScale(before: PageSetup, after: PageSetup): number {
  return textPerPage(after) / textPerPage(before)
}

export function pageCapacityNote(before: PageSetup, after: PageSetup): string {
  const scale = textAreaScale(before, after)
  if (Math.abs(scale - 1) < 0.08) return 'A page holds about as much text as before.'
  // Text and pages do not change by the same percentage: at a scale of 0.84 a page holds 16% less,
  // and the book needs 1 / 0.84, or 19% more pages.
  const percent = (ratio: number) => Math.round(Math.abs(ratio - 1) * 100)
  const [text, pages] = scale > 1 ? ['more', 'fewer'] : ['less', 'more']
  return `A page now holds about ${percent(scale)}% ${text} text, so the book will have roughly ${percent(1 / scale)}% ${pages} pages.`
}
