// How large the words of a box can be, for the designer and the exports alike.
import { inch } from '../../shared/bookStyleCss/rules'
import type { TextLayer } from '../../shared/cover/design'
import type { LayerBox } from '../../shared/cover/geometry'
import { textStyle } from '../../shared/cover/layerStyle'
import { withSyllables } from '../../shared/cover/longWords'
import { LARGEST_WORDS, SMALLEST_WORDS, shrinkToFit, sizeToFill } from '../../shared/cover/textSizes'
import { measureText } from './measureText'

const STEP = 0.5

const hasHeight = ({ hAuto, turned }: LayerBox) => !hAuto && !turned

/** The layer's own size, or the largest at which the words fit their box. Nothing when they can't be measured. */
export async function fittedSize(
  layer: TextLayer,
  words: string,
  box: LayerBox,
  language: string,
): Promise<number | undefined> {
  const measured = await measureText(layer, words)
  if (!measured) return undefined
  return hasHeight(box)
    ? wrappedSize(layer, await withSyllables(words, language), box)
    : shrinkToFit(layer.size, measured, box.w)
}

/** The size at which the words fill their box, larger or smaller than the layer's own. */
export async function sizeFilling(
  layer: TextLayer,
  words: string,
  box: LayerBox,
  language: string,
): Promise<number | undefined> {
  if (hasHeight(box)) return fittedSize({ ...layer, size: LARGEST_WORDS }, words, box, language)
  const measured = await measureText(layer, words)
  return measured ? sizeToFill(layer.size, measured, box.w) : undefined
}

/** Lets the browser break the lines, as no count of letters knows where each language may. */
function wrappedSize(layer: TextLayer, words: string, { w, h }: LayerBox): number {
  const probe = document.createElement('div')
  probe.textContent = words
  Object.assign(probe.style, textStyle({ ...layer, fit: true }, {}, ''), {
    position: 'absolute',
    visibility: 'hidden',
    width: inch(w),
    textWrap: 'wrap',
  })
  document.body.append(probe)
  function fits(size: number): boolean {
    probe.style.fontSize = `${size}pt`
    const { width, height } = probe.getBoundingClientRect()
    return probe.scrollWidth <= probe.clientWidth && height * w <= h * width
  }
  let { size } = layer
  while (size > SMALLEST_WORDS && !fits(size)) size -= STEP
  probe.remove()
  return Math.max(size, SMALLEST_WORDS)
}
