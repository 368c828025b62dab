// For the designer and the exports alike, so that both fit words to the same size.
import { PIXELS_PER_INCH, POINTS_PER_INCH } from '../../shared/book/paper/pageSizes'
import type { TextLayer } from '../../shared/cover/design'
import { CAPS_SPACING_EM } from '../../shared/cover/layerStyle'
import { completeFontList } from '../../shared/fonts/fontList'

/** The widest line at the layer's `size`, in inches. 0 when it cannot be measured. */
export async function measureText(layer: TextLayer, words: string): Promise<number> {
  const context = new OffscreenCanvas(1, 1).getContext('2d')
  if (!context || !words) return 0
  const pixels = (layer.size * PIXELS_PER_INCH) / POINTS_PER_INCH
  const font = `${layer.italic ? 'italic ' : ''}${layer.bold ? 700 : 400} ${pixels}px ${completeFontList(layer.font)}`
  // `load` rejects as soon as one fallback of the stack is not installed, while the font itself is still coming.
  await document.fonts.load(font, words).catch(() => document.fonts.ready)
  context.font = font
  const spacing = layer.caps ? CAPS_SPACING_EM * pixels : 0
  const lines = (layer.caps ? words.toUpperCase() : words).split('\n')
  return Math.max(...lines.map((line) => context.measureText(line).width + line.length * spacing)) / PIXELS_PER_INCH
}
