import { expect, test } from 'vitest'
import { textDirection } from './languages'

test('the direction of a text goes by the base of its language tag', () => {
  expect(['he', 'he-IL', ' IW ', 'ar_EG'].map(textDirection)).toEqual(['rtl', 'rtl', 'rtl', 'rtl'])
  expect(['heb', '', undefined].map(textDirection)).toEqual(['ltr', 'ltr', 'ltr'])
})
