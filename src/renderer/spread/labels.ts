// What the designer calls a spread's places and boxes.
import { fileNameOf } from '../../shared/book/folders'
import { type SpreadLayer, type SpreadPlace, spreadParagraphs } from '../../shared/spread/design'
import { clipText, squeeze } from '../../shared/values'

export const PLACE_LABELS = { left: 'Left page', right: 'Right page', spread: 'Across both pages' }
/**
 * Also the order of the lists in the panel.
 */
export const SPREAD_PANELS: SpreadPlace[] = ['left', 'right', 'spread']
export const KIND_LABELS = { image: 'Picture', line: 'Line', text: 'Words' }

export function shortLabel(text: string, length = 34): string {
  return clipText(squeeze(text), length)
}

/**
 * Missing and empty paragraphs are left out. With "One" and an empty second paragraph, a box of
 * both is called “One”; a box with none left gets the fallback. A picture without a file name is
 * called "Picture".
 */
export function boxName(layer: SpreadLayer, paras: string[]): string {
  if (layer.kind === 'image') return fileNameOf(layer.file) || 'Picture'
  if (layer.kind === 'line') return 'A line'
  const words = spreadParagraphs(layer).flatMap((number) => paras[number - 1] || [])
  return words.length > 0 ? `“${shortLabel(words.join(' '))}”` : 'No paragraph to show'
}
