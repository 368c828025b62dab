// Takes a design over into a book in another language.

import { isRtl, languageBase } from '../book/languages'
import { bundledFont, fontValue } from '../fonts/fontList'
import { clamp } from '../values'
import { boundFor, mirrored, withBound } from './boundSide'
import type { CoverDesign, CoverLayer, TextLayer } from './design'

/**
 * Places and binding change only when the reading direction does; between two languages read the
 * same way, just the fonts are looked at.
 */
export function coverForLanguage(design: CoverDesign, from: string, to: string): CoverDesign {
  let turned = design
  if (isRtl(from) !== isRtl(to)) {
    // Fades are left out because withBound moves them to the other edge along with the binding.
    // Layers on the spine or the whole sheet keep their places.
    const moves = ({ panel, kind }: CoverLayer) => (panel === 'front' || panel === 'back') && kind !== 'fade'
    const layers = design.layers.map((layer) => (moves(layer) ? mirrored(layer, (x) => clamp(x, 0, 1)) : layer))
    turned = withBound({ ...design, layers }, boundFor(to))
  }
  return withLettersFor(turned, to)
}

/** Gives the words of a Hebrew cover faces that have its letters. */
export function withLettersFor(design: CoverDesign, language?: string | null): CoverDesign {
  if (!['he', 'yi'].includes(languageBase(language))) return design
  return { ...design, layers: design.layers.map((layer) => (layer.kind === 'text' ? inHebrew(layer) : layer)) }
}

function inHebrew(layer: TextLayer): TextLayer {
  const bundled = bundledFont(layer.font)
  if (bundled?.script === 'hebrew') return { ...layer, caps: false }
  // An unbundled font goes by the end of its list: ", serif" gives Frank Ruhl Libre, but the
  // hyphen in "Futura, sans-serif" prevents a match and gives Rubik.
  const serif = bundled ? bundled.kind === 'serif' : /(^|,)\s*serif\s*$/i.test(layer.font)
  return { ...layer, font: fontValue(serif ? 'Frank Ruhl Libre' : 'Rubik'), caps: false }
}
