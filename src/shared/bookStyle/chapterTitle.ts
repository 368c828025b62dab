import type { BookStyle } from './bookStyle'
import { chapterTitleEm } from './chapterDrop'
import { ABOVE_TITLE, headingWeightOf } from './sizes'

/** How chapter titles are set: by the style's own fields, or by what the author set over them for Chapter Title. */
export function chapterTitleLook(style: BookStyle) {
  const { font = 'heading', bold, italic, caps, align, before = ABOVE_TITLE } = style.styles?.chapterTitle ?? {}
  return {
    /** Empty for the book's text font. */
    font: font === 'heading' ? style.headingFont : font === 'book' ? '' : font,
    /** In em of the text. */
    size: chapterTitleEm(style),
    /** The space above, in em of the title. */
    above: before,
    weight: bold === undefined ? headingWeightOf(style) : bold ? 700 : 400,
    italic: !!italic,
    letters: caps ?? style.headingCase,
    align: align ?? style.headingAlign,
  }
}
