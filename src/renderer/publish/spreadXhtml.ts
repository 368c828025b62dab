// A page that is a picture book's spread. In print it is only a place that the layout page fills (`laySpreads`);
// elsewhere its pictures come first, then its words.

import { ATTRIBUTE, CLASS, sizeClass } from '../../shared/book/markup'
import { readsAsChapter } from '../../shared/book/pages/pages'
import { TEMPLATE_PLACEHOLDERS } from '../../shared/book/text/sampleLines'
import { isShown, isWords, pictureFiles, placedParagraphs, unplacedParagraphs } from '../../shared/spread/design'
import type { SpreadToLay } from '../../shared/spread/sheet'
import { fitsWordsBox, paragraphTexts } from '../editor/pageSpread'
import { hasScheme } from '../editor/pictureAddresses'
import { element } from './element'
import type { IncludedPage, PageSpread } from './includedPages'
import type { BookContext } from './packageOptions'
import { pageXhtml } from './pageXhtml'

export function spreadXhtml(page: IncludedPage, { design, blocks, laidOut }: PageSpread, book: BookContext): string {
  const warn = (what: string) => book.warn(`“${page.shownName}”: ${what}`)
  const shown = design.layers.filter(isShown)
  const files = pictureFiles(shown).filter((file) => !hasScheme(file))
  const texts = paragraphTexts(blocks, book.values)
  const placed = placedParagraphs(design)
  const missing = placed.filter((number) => number > texts.length)
  if (missing.length > 0) warn(`the spread places paragraph ${missing.join(', ')}, but the page has ${texts.length}.`)

  if (!laidOut) {
    const picture = (file: string) => element('img', { class: sizeClass('full'), src: book.imageSrc(file), alt: '' })
    return files.map((file) => element('p', { class: CLASS.picture }, picture(file))).join('') + pageXhtml(page, book)
  }

  const unplaced = unplacedParagraphs(design, texts.length).length
  if (unplaced > 0)
    warn(
      `${unplaced} of the page’s ${texts.length} paragraphs ${unplaced > 1 ? 'are' : 'is'} not placed on the spread and will not be printed.`,
    )
  if (!blocks.every(fitsWordsBox))
    warn(
      'a heading, list, picture or other block in the page’s text is not on the spread and will not be printed. A spread prints only plain paragraphs and its own pictures.',
    )

  const isSample = (text: string) => !readsAsChapter(page.kind) && TEMPLATE_PLACEHOLDERS.includes(text)
  const numbered = texts.map((text, index) => [index + 1, text] as const)
  const spread: SpreadToLay = {
    design,
    words: Object.fromEntries(numbered.filter(([number, text]) => placed.includes(number) && !isSample(text))),
    src: Object.fromEntries(files.map((file) => [file, book.imageSrc(file)])),
  }
  // Named in a style, where the search for the fonts to load, and for missing ones, finds them.
  const fonts = [...new Set(shown.filter(isWords).map(({ font }) => `font-family: ${font}`))]
  return element('div', {
    class: CLASS.spreadDesign,
    [ATTRIBUTE.spread]: JSON.stringify(spread),
    style: fonts.join('; ') || null,
  })
}
