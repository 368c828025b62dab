// Turns each spread of a picture book into its two pages. Both hold the whole sheet, and each shows its half.

import { ATTRIBUTE, CLASS } from '../../shared/book/markup'
import type { PageSetup } from '../../shared/book/paper/pageSetup'
import { inch } from '../../shared/bookStyleCss/rules'
import { boxStyle, cssText, type Style, sheetStyle } from '../../shared/cover/layerStyle'
import { bleedCuts } from '../../shared/print/figures'
import type { PodSpec } from '../../shared/print/podSpec'
import { PAPER } from '../../shared/print/sheets'
import type { FilledPageMark } from '../../shared/print/survey'
import { cleanSpread, type SpreadSide, WHITE, withRatios } from '../../shared/spread/design'
import {
  isOnSide,
  reachesEdge,
  type SpreadPrintBox,
  type SpreadToLay,
  spreadGeometry,
  spreadPrintBoxes,
  wordsArea,
} from '../../shared/spread/sheet'
import { asRecord, asTexts, parseJson } from '../../shared/values'
import { all, block } from './dom'
import { pictureRatios } from './loading'

/**
 * Gives null where `cleanSpread` accepts no design. `laySpreads` then takes the place out of the
 * book without putting a page there.
 */
function readSpread(place: Element): SpreadToLay | null {
  const stored = asRecord(parseJson(place.getAttribute(ATTRIBUTE.spread) ?? ''))
  const design = cleanSpread(stored.design)
  return design && { design, words: asTexts(stored.words), src: asTexts(stored.src) }
}

/**
 * Replaces the element's whole inline style, so it must come before any single property is set.
 * Strings are appended as text, never read as markup. Returning the element lets calls nest.
 */
function styled(element: HTMLElement, style: Style, ...content: (Node | string)[]): HTMLElement {
  element.style.cssText = cssText(style)
  element.append(...content)
  return element
}

/** None for a box that has nothing to show. */
function drawBox(box: SpreadPrintBox, { words, src }: SpreadToLay): HTMLElement[] {
  if (box.kind === 'line') return [styled(block(''), box.box)]
  if (box.kind === 'text') {
    // Paragraphs that are missing or empty leave no blank line: “a”, nothing and “b” give two
    // lines, not three.
    const text = box.paras.flatMap((number) => words[number] || []).join('\n')
    return text ? [styled(block(PAPER.spreadText), box.box, text)] : []
  }
  if (!src[box.file]) return []
  // Without a class, the picture is passed over by `drawFillingPicturesWhole`, which would
  // overwrite the style given here.
  const picture = Object.assign(document.createElement('img'), { alt: '', src: src[box.file] })
  return [styled(block(''), box.box, styled(picture, box.inner))]
}

function drawPage(spread: SpreadToLay, side: SpreadSide, setup: PageSetup, pod?: PodSpec): HTMLElement {
  const geometry = spreadGeometry(setup, pod)
  const { inside } = bleedCuts(setup, pod)
  const boxes = spreadPrintBoxes(spread.design, geometry).filter((box) => isOnSide(box, side, geometry, inside))
  const canvas = styled(block(''), sheetStyle(geometry), ...boxes.flatMap((box) => drawBox(box, spread)))
  canvas.append(styled(block(PAPER.spreadWordsArea), boxStyle(wordsArea(side, geometry, setup, pod))))
  // From the page's lower left, by a transform, which unlike `left` is not rounded to whole pixels.
  const translate = `${inch(side === 'left' ? 0 : inside - geometry.half)} ${inch(-geometry.height)}`
  // The left page shows the sheet from its left edge. With a half of 8 inches and an inside cut of
  // 0.125, the right page moves it by 0.125 - 8, which is 7.875 inches to the left.
  const shift = { position: 'absolute', inset: 'auto 0 0', translate }
  const { background } = spread.design
  const page = block(`${PAPER.filledPage} ${PAPER.spreadPage}`)
  const hasPictureToEdge = boxes.some((box) => box.kind === 'image' && reachesEdge(box, geometry))
  // A picture at the edge outranks a coloured background. As `boxes` holds only this side's, the
  // two pages of one spread can be marked differently.
  const toEdge: FilledPageMark['toEdge'] = hasPictureToEdge ? 'picture' : background === WHITE ? undefined : 'color'
  page.setAttribute(PAPER.toEdge, toEdge ?? '')
  return styled(page, { background }, styled(block(''), shift, canvas))
}

export async function laySpreads(root: ParentNode, setup: PageSetup, pod?: PodSpec): Promise<void> {
  const places = all(root, `.${CLASS.spreadDesign}`).map((place) => ({ place, spread: readSpread(place) }))
  // The sizes of all pictures are awaited together before any place is replaced, since the boxes
  // are worked out from designs that already hold the ratios.
  const ratios = await pictureRatios(places.flatMap(({ spread }) => Object.values(spread?.src ?? {})))
  // The pages go into the document in reading order, so a book that runs from right to left has
  // its right page first.
  const sides: SpreadSide[] = document.dir === 'rtl' ? ['right', 'left'] : ['left', 'right']
  for (const { place, spread } of places) {
    const measured = spread && { ...spread, design: withRatios(spread.design, (file) => ratios.get(spread.src[file])) }
    place.replaceWith(...(measured ? sides.map((side) => drawPage(measured, side, setup, pod)) : []))
  }
}
