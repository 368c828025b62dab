/*
 * Checks which first families of a CSS or HTML text are reported as missing, and how the note
 * about them is worded.
 */
import { expect, test } from 'vitest'
import { missingFonts, missingFontsNote } from './missingFonts'
import type { UserFont } from './userFonts'

// Nowhere goes unreported because it is only a fallback, and Two is named once though two rules
// use it. In the Papyrus row the match runs on into the `lang` attribute, and the name is cut at
// the double quote that closed the style.
test.each([
  ["p { font-family: 'eb garamond', Nowhere } h1 { font-family : Georgia; } b { font-family: Added }", []],
  ['p { font-family: var(--serif) } pre { font-family: Monospace } i { font-family: inherit }', []],
  ['p { font-family: "Odd; One", serif } h1 { font-family: Two } h2 { font-family: Two }', ['Odd; One', 'Two']],
  ['<span style="font-family: &#39;Old Face&#39;, serif; color: red">“a”</span>', ['Old Face']],
  ['<span style="font-family: &quot;Old Face&quot;, serif">a</span>', ['Old Face']],
  ['<span style="font-family: Papyrus" lang="en">a, b</span>', ['Papyrus']],
])('%s misses %j', (text, missing) => {
  // Only the family of an added font is read here, so the cast object needs nothing else.
  expect(missingFonts(text, [{ family: 'Added' } as UserFont])).toEqual(missing)
})

test('the note speaks of one font or of several', () => {
  expect(missingFontsNote(['Papyrus'])).toBe(
    'The font Papyrus is not on this computer, so a similar font stands in for it. Add it in Settings > Text > ' +
      "Fonts from Google Fonts (the font's zip from fonts.google.com), or choose another font.",
  )
  expect(missingFontsNote(['A', 'B'])).toMatch(/^The fonts A, B are not .* for them\. Add them in/)
})
