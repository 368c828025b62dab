// The one-click arrangements of a whole spread and of one of its pages.

import { newId } from '../cover/layers'
import {
  isPicture,
  isShown,
  isWords,
  MAX_SPREAD_PARAGRAPH,
  numbersFrom,
  otherSide,
  type SpreadDesign,
  type SpreadLayer,
  type SpreadLook,
  type SpreadPicture,
  type SpreadPlace,
  type SpreadSide,
  type SpreadWords,
  spreadParagraphs,
} from './design'
import { addSpreadText, FREE_PICTURE_BOX, type LayerFields, layerOf, withSpreadLayers, wordsPlace } from './edits'

/**
 * The ids steer `arrangeSpread`, and `as const` keeps them literal so that `SpreadLayout` can be
 * derived from the list.
 */
export const SPREAD_LAYOUTS = [
  {
    id: 'above',
    label: 'Picture above words',
    text: 'Each page’s picture in a box, its words under it',
    pictures: true,
  },
  {
    id: 'band',
    label: 'Picture fills the page',
    text: 'Each page’s picture out to the edge, its words on a plain ground over it',
    pictures: true,
  },
  {
    id: 'across',
    label: 'One picture across',
    text: 'The first picture across both pages, the words on a plain ground over it. Any other picture is hidden, not removed.',
    pictures: true,
  },
  {
    id: 'words',
    label: 'Words only',
    text: 'The words alone on each page. The pictures are hidden, not removed.',
    pictures: false,
  },
] as const

export const PAGE_LAYOUTS = [
  { id: 'above', label: 'Picture above words', text: 'The page’s picture in a box, its words under it', picture: true },
  {
    id: 'band',
    label: 'Picture fills the page',
    text: 'The page’s picture out to the edge, its words on a plain ground over it',
    picture: true,
  },
  {
    id: 'words',
    label: 'Words only',
    text: 'The page’s words alone. Its picture is hidden, not removed.',
    picture: false,
  },
  {
    id: 'picture',
    label: 'Picture only',
    text: 'The page’s picture out to the edge, no words. Its words go to the other page.',
    picture: true,
  },
] as const

export type SpreadLayout = (typeof SPREAD_LAYOUTS)[number]['id']
export type PageLayout = (typeof PAGE_LAYOUTS)[number]['id']

const TEXT_LOOK_FIELDS = ['font', 'size', 'color', 'align', 'bold', 'italic', 'caps', 'spacing'] as const

/**
 * Hidden pictures are included, in stacking order, so a layout can bring back one that an earlier
 * layout hid.
 */
function picturesOn({ layers }: SpreadDesign, panel: SpreadPlace): SpreadPicture[] {
  return layers.filter(isPicture).filter((layer) => layer.panel === panel)
}

function wordsOn({ layers }: SpreadDesign, side: SpreadSide): SpreadWords[] {
  return layers.filter(isWords).filter((layer) => layer.panel === side)
}

/**
 * Hidden boxes do not count. The numbers are neither sorted nor made unique, so two boxes that
 * show the same paragraph give it twice.
 */
function sideParagraphs(design: SpreadDesign, side: SpreadSide): number[] {
  return wordsOn(design, side).filter(isShown).flatMap(spreadParagraphs)
}

/**
 * Read from what is visible on the page itself, so a picture across both pages does not count. A
 * boxed picture without words matches no layout and gives undefined.
 */
export function pageLayoutOf(design: SpreadDesign, side: SpreadSide): PageLayout | undefined {
  const picture = picturesOn(design, side).find(isShown)
  if (sideParagraphs(design, side).length === 0) return picture?.fill ? 'picture' : undefined
  return picture ? (picture.fill ? 'band' : 'above') : 'words'
}

/** How many paragraphs the page that is read first has now. One without a box counts with the one before it. */
function firstPageShare({ layers }: SpreadDesign, count: number, first: SpreadSide): number {
  // No box names a paragraph, so the text is halved and the first page takes the odd one: 3 of 5.
  if (layers.flatMap(spreadParagraphs).length === 0) return Math.ceil(count / 2)
  let side: SpreadPlace = first
  let share = 0
  for (const number of numbersFrom(1, count)) {
    // Hidden boxes count here too. With 1–2 on the first page, 4–5 on the second and 3 in no box,
    // 3 stays with the first page and the share is 3.
    side = layers.find((layer) => spreadParagraphs(layer).includes(number))?.panel ?? side
    if (side === first) share++
  }
  return share
}

const hidden = (picture: SpreadPicture): SpreadPicture => ({ ...picture, hidden: true })

/**
 * For a boxed picture the fields of `FREE_PICTURE_BOX` come last, so they replace its old ones. A
 * filled picture keeps its own.
 */
function shownOn(picture: SpreadPicture, panel: SpreadPlace, fill: boolean): SpreadPicture {
  return { ...picture, panel, fill, hidden: undefined, ...(!fill && FREE_PICTURE_BOX) }
}

interface ParagraphRange {
  para: number
  to: number
}

/**
 * The list must not be empty, or the ends would be infinite; callers check first. Gaps are lost: 1
 * and 4 become 1 to 4.
 */
function rangeOf(numbers: number[]): ParagraphRange {
  return { para: Math.min(...numbers), to: Math.max(...numbers) }
}

/** Each page's one box would print what lies between the other's paragraphs. */
function interlock(a: ParagraphRange, b: ParagraphRange): boolean {
  // Ends are included: 1–3 and 3–5 interlock, 1–2 and 3–4 do not.
  return a.para <= b.to && b.para <= a.to
}

interface NewWords {
  side: SpreadSide
  numbers: number[]
  /** The box whose look it takes over. */
  like: SpreadWords | undefined
  /** The ids to try, so that the chosen box stays chosen. */
  ids?: string[]
  place: LayerFields
}

/**
 * Adds one box for the numbers, or returns the design untouched when there are none. The `place`
 * fields win over the inherited look. An id is reused only if no layer of `design` still has it,
 * so old boxes must be removed beforehand.
 */
function withWords(design: SpreadDesign, look: SpreadLook, { side, numbers, like, ids = [], place }: NewWords) {
  if (numbers.length === 0) return design
  const id = [...ids, `${side}-words`].find((id) => !layerOf(design, id)) ?? newId()
  const inherited = like && Object.fromEntries(TEXT_LOOK_FIELDS.map((field) => [field, like[field]]))
  const { para, to } = rangeOf(numbers)
  return addSpreadText(design, side, para, to, look, { ...inherited, ...place, id }).design
}

/** The picture that each page gets. */
function picturesTaken(design: SpreadDesign, how: SpreadLayout, first: SpreadSide) {
  // Each place offers its first picture, hidden or not. The one across both pages fills in for the
  // first page if that has none, otherwise for the second.
  const second = otherSide(first)
  const [[across], [onFirst], [onSecond]] = [
    picturesOn(design, 'spread'),
    picturesOn(design, first),
    picturesOn(design, second),
  ]
  if (how === 'words') return []
  if (how !== 'across') return [onFirst ?? across, onSecond ?? (onFirst && across)]
  // The same picture stands for both pages, so the words on each are placed as over a picture,
  // while `indexOf` still finds the layer once.
  const picture = across ?? onFirst ?? onSecond
  return [picture, picture]
}

/** `count` is the number of the page's paragraphs. */
export function arrangeSpread(design: SpreadDesign, how: SpreadLayout, count: number, look: SpreadLook): SpreadDesign {
  // In reading order, which `taken` and the shares of paragraphs follow by index.
  const sides = [look.first, otherSide(look.first)]
  const taken = picturesTaken(design, how, look.first)
  const fill = how !== 'above'
  const layers = design.layers.flatMap((layer): SpreadLayer[] => {
    // Words boxes are dropped here and built anew below, from the boxes of the untouched `design`.
    // Lines stay as they are.
    if (!isPicture(layer)) return isWords(layer) ? [] : [layer]
    // A picture that was not taken has index -1, which gives no side. It is then hidden, except
    // that a page's spare picture is left alone under `above` and `band`.
    const side = sides[taken.indexOf(layer)]
    if (side) return [shownOn(layer, how === 'across' ? 'spread' : side, fill)]
    return [how === 'across' || how === 'words' || layer.panel === 'spread' ? hidden(layer) : layer]
  })

  const all = numbersFrom(1, Math.min(count, MAX_SPREAD_PARAGRAPH))
  const share = firstPageShare(design, all.length, look.first)
  let arranged = withSpreadLayers(design, layers)
  // With five paragraphs and a share of 3, the first page gets 1–3 and the second 4–5. A page
  // without a box borrows the look of the first words box in the design.
  for (const [index, side] of sides.entries()) {
    const old = wordsOn(design, side)
    arranged = withWords(arranged, look, {
      side,
      numbers: index === 0 ? all.slice(0, share) : all.slice(share),
      like: old[0] ?? design.layers.find(isWords),
      ids: old.map(({ id }) => id),
      place: wordsPlace(taken[index] && { fill }, old[0]?.band),
    })
  }
  return arranged
}

/** The paragraphs of this page and of the other, once this page has the layout. */
function sharedOut(design: SpreadDesign, side: SpreadSide, how: PageLayout, count: number, first: SpreadSide) {
  const here = sideParagraphs(design, side)
  const there = [...new Set(sideParagraphs(design, otherSide(side)))].sort((a, b) => a - b)
  // If neither page shows a paragraph, the page's whole text is shared out, up to the highest
  // number a box may name.
  const all = here.length + there.length ? [...there, ...here] : numbersFrom(1, Math.min(count, MAX_SPREAD_PARAGRAPH))
  if (how === 'picture') return { here: [], there: all }
  if (here.length > 0) {
    // Ranges that do not interlock stay as they are, even if the later paragraphs stand on the
    // page read first.
    if (there.length === 0 || !interlock(rangeOf(here), rangeOf(there))) return { here, there }
    const numbers = [...new Set(all)].sort((a, b) => a - b)
    // The page read first keeps its count, but at least one number is left for the other. With 1–3
    // there and 2–3 on the other, the share is 2, giving 1–2 and 3.
    const share = Math.min((side === first ? here : there).length, numbers.length - 1)
    const [before, after] = [numbers.slice(0, share), numbers.slice(share)]
    return side === first ? { here: before, there: after } : { here: after, there: before }
  }
  if (there.length === 0) return { here: all, there }
  // An empty page takes the nearer half and the odd paragraph stays behind. From 1–5, the page
  // read first takes 1–2, the other page 4–5. A single paragraph does not move.
  const half = Math.floor(there.length / 2)
  const taken = there.splice(side === first ? 0 : there.length - half, half)
  return { here: taken, there }
}

export function arrangePage(
  design: SpreadDesign,
  side: SpreadSide,
  how: PageLayout,
  count: number,
  look: SpreadLook,
): SpreadDesign {
  const other = otherSide(side)
  const fill = how !== 'above'
  // The page's own picture comes first, even a hidden one; a picture across both pages is taken
  // only while it shows.
  const picture = picturesOn(design, side)[0] ?? picturesOn(design, 'spread').find(isShown)
  const shown = how === 'words' ? undefined : picture && { fill }
  const { here, there } = sharedOut(design, side, how, count, look.first)
  // A visible box is preferred, but a hidden one will do, and is shown again with its id and look.
  const box = wordsOn(design, side).find(isShown) ?? wordsOn(design, side)[0]
  const otherBox = wordsOn(design, other).find(isShown)
  const place = wordsPlace(shown, box?.band)

  // The order of the tests matters. The chosen picture may itself lie across both pages, and the
  // second test would hide it. The two kept boxes are changed in place, and the last line drops
  // the remaining words boxes, including a kept one left without paragraphs.
  const layers = design.layers.flatMap((layer): SpreadLayer[] => {
    if (layer === picture) return [shown ? shownOn(picture, side, fill) : hidden(picture)]
    if (layer.panel === 'spread') return [hidden(layer)]
    if (layer === box && here.length > 0) return [{ ...box, ...rangeOf(here), ...place, hidden: undefined }]
    if (layer === otherBox && there.length > 0) return [{ ...otherBox, ...rangeOf(there) }]
    return isWords(layer) ? [] : [layer]
  })

  // Taken from the original design, because its box may be gone from `arranged`.
  const anyBox = design.layers.find(isWords)
  let arranged = withSpreadLayers(design, layers)
  if (!box) arranged = withWords(arranged, look, { side, numbers: here, like: otherBox ?? anyBox, place })
  if (otherBox) return arranged
  // New words on the other page start lower when a picture shows there. That page's pictures were
  // not changed above.
  const y = picturesOn(arranged, other).some(isShown) ? 0.8 : 0.4
  return withWords(arranged, look, { side: other, numbers: there, like: box ?? anyBox, place: { y } })
}
