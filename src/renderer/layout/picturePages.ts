// Pictures that have a page of their own, or fill it, share that page only with words that belong to them.

import { ATTRIBUTE, CLASS, sizeClass } from '../../shared/book/markup'
import { PIXELS_PER_INCH } from '../../shared/book/paper/pageSizes'
import { PAPER } from '../../shared/print/sheets'
import type { PageGeometry } from '../../shared/print/survey'
import { all, outerHeight, textsIn } from './dom'

const MOST_CAPTION_LINES = 8
/** Of a line that is set like the text. A longer one is more likely to be the text that goes on. */
const MOST_PLAIN_LINES = 2
const SPEECH = /^\s*["'„‚\p{Pi}\p{Pf}\p{Pd}]/u
const MARKED = 'em, i, strong, b, small, span[style]'
/** Of a picture that fills its page. */
const MOST_COVERED = 1 / 3
const LEAST_HEIGHT = PIXELS_PER_INCH
const HEADS_A_CHAPTER = `.${CLASS.runningTitle}, .${CLASS.chapterNumber}, h1, p[${ATTRIBUTE.role}]`
const IN_THE_TEXT = `.${CLASS.illus}:not(.${CLASS.full}), .${CLASS.picture}:not(.${CLASS.alone}, .${CLASS.fillsPage})`
/** Of the picture's usual height. Below that it has the next page to itself. */
const LEAST_OPENING = 1 / 2

/** Whether the block that follows a picture reads as its caption: a page's text has no mark of its own for that. */
function isCaption(block: Element | null): block is HTMLElement {
  const text = block?.textContent ?? ''
  if (!block?.matches('p') || !text.trim()) return false
  const { lineHeight, textAlign } = getComputedStyle(block)
  const lines = Math.round(block.getBoundingClientRect().height / Number.parseFloat(lineHeight))
  const isSetApart =
    ['center', 'right', 'end'].includes(textAlign) || textsIn(block, MARKED).every(({ data }) => !data.trim())
  return isSetApart ? lines <= MOST_CAPTION_LINES : lines <= MOST_PLAIN_LINES && !SPEECH.test(text)
}

/** Words that would hide much of a picture go on after its page, but for the caption. */
function uncoverFilledPages(): void {
  for (const words of all(document, `.${PAPER.filledWords}`)) {
    const page = words.parentElement
    if (!page || outerHeight(words) <= page.clientHeight * MOST_COVERED) continue
    const [first, ...others] = words.children
    if (first) page.after(...(isCaption(first) ? others : [first, ...others]))
    if (words.childElementCount === 0) words.remove()
  }
}

/** Makes the picture as much smaller as its caption needs to stand on the same page. */
function fitOwnPages(pageHeight: number): void {
  const alone = `.${CLASS.picture}.${CLASS.alone}`
  const pages = all(document, `${alone}, .${CLASS.illus}.${CLASS.full}`).map((block) => {
    const next = block.matches(`${alone}.${CLASS.keepNext}`) ? block.nextElementSibling : null
    const caption = isCaption(next) ? next : undefined
    return { block, caption, height: outerHeight(block) + (caption ? outerHeight(caption) : 0) }
  })
  for (const { block, caption, height } of pages) {
    const picture = block.querySelector('img')
    const room = (picture?.offsetHeight ?? 0) - (height - pageHeight)
    if (picture && height > pageHeight) picture.style.maxHeight = `${Math.max(LEAST_HEIGHT, Math.floor(room))}px`
    if (!caption) continue
    block.style.breakAfter = 'avoid'
    caption.style.breakBefore = 'avoid'
    caption.style.breakAfter = 'page'
  }
}

/**
 * Each picture covers its page as `object-fit: cover` has it, but is drawn whole, and cut off by the page. From one that
 * is cropped the browser would unpack the part, which takes it seconds.
 */
function drawFillingPicturesWhole(): void {
  for (const picture of all<HTMLImageElement>(document, `.${PAPER.filledPage} img.${sizeClass('page')}`)) {
    const { naturalWidth, naturalHeight } = picture
    const page = picture.closest(`.${PAPER.filledPage}`)
    if (!page || !naturalWidth) continue
    const scale = Math.max(page.clientWidth / naturalWidth, page.clientHeight / naturalHeight)
    const [width, height] = [naturalWidth * scale, naturalHeight * scale]
    const [left, top] = [(page.clientWidth - width) / 2, (page.clientHeight - height) / 2]
    picture.style.cssText = `inset: ${top}px auto auto ${left}px; width: ${width}px; max-width: none; height: ${height}px; object-fit: fill`
  }
}

/** Where a chapter opens with a picture too tall to stand there, its first page would hold a title alone, or nothing. */
function fitOpeningPictures(pageHeight: number): void {
  for (const section of all(document, `section.${CLASS.bodyPage}`)) {
    const opening = all(section, ':scope > *').find((block) => !block.matches(HEADS_A_CHAPTER))
    const picture = opening?.matches(IN_THE_TEXT) && opening.querySelector('img')
    if (!opening || !picture) continue
    const next = opening.matches(`.${CLASS.keepNext}`) ? opening.nextElementSibling : null
    const last = isCaption(next) ? next : opening
    const overhang = last.getBoundingClientRect().bottom - section.getBoundingClientRect().top - pageHeight
    const room = Math.floor(picture.offsetHeight - overhang)
    if (overhang <= 0 || room < picture.offsetHeight * LEAST_OPENING) continue
    picture.style.maxHeight = `${room}px`
    // Text that is no caption may begin overleaf, and must not take the picture along.
    if (last === opening) opening.style.breakAfter = 'auto'
  }
}

/** A picture as tall as it may be is narrower than its box, and its frame would stand apart from it. */
export function closeFrames(): void {
  const framed = all<HTMLImageElement>(document, `.${CLASS.illus} img[class]`)
  const heights = framed.map((picture) => picture.getBoundingClientRect().height)
  for (const [at, { style }] of framed.entries()) Object.assign(style, { width: 'auto', height: `${heights[at]}px` })
}

export function settlePicturePages({ area }: PageGeometry): void {
  uncoverFilledPages()
  drawFillingPicturesWhole()
  fitOwnPages(area.height * PIXELS_PER_INCH)
  fitOpeningPictures(area.height * PIXELS_PER_INCH)
}
