import { expect, test } from 'vitest'
import { bundledFont, closedFontList, completeFontList, firstFamily, fontValue } from './fontList'

test('a bundled family is named exactly, and recognised loosely', () => {
  expect(fontValue('Lora')).toBe("'Lora', Georgia, serif")
  expect(() => fontValue('lora')).toThrow('Not a bundled font: lora')
  expect(bundledFont(' "lora" , serif')?.slug).toBe('lora')
  // Lora in second place is not found, as only the first name counts.
  expect(bundledFont("Georgia, 'Lora'")).toBeUndefined()
  expect(firstFamily('')).toBe('Georgia')
})

// Brackets inside closed quotes do no harm, so the first list passes whole. In the last, the line
// break keeps the quotes from pairing, and both go.
test.each([
  [`"Bob's (Old) Face", 'Lora', serif`, `"Bob's (Old) Face", 'Lora', serif`],
  ["'Lora, serif", 'Lora, serif'],
  ['Lora (old, serif', 'Lora old, serif'],
  ["'Old\nFace'", 'Old\nFace'],
])('%j enters a stylesheet as %j', (list, written) => {
  expect(closedFontList(list)).toBe(written)
})

test.each([
  ["'Lora', Georgia, serif", "'Lora', 'EB Garamond', 'Frank Ruhl Libre', 'DejaVu Sans', Georgia, serif"],
  ['Arial, Helvetica, sans-serif', "Arial, Helvetica, 'Source Sans 3', 'Assistant', 'DejaVu Sans', sans-serif"],
  ['inherit', 'inherit'],
])('the pages are set in %j with fonts that have other letters', (list, complete) => {
  expect(completeFontList(list)).toBe(complete)
})
