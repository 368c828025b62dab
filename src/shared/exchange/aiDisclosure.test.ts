/*
 * Checks fragments of the headline and the answer for different word counts, each row laid over a
 * base of 800 words with none from an AI.
 */
import { expect, test } from 'vitest'
import { type AiDisclosure, aiDisclosureText } from './aiDisclosure'

const page = { page: 'One', words: 1 }
const translation = { into: 'he', from: 'pt-BR', checked: 2, pages: 10 }

// 1 of 800 words rounds to 0% but still answers Yes. 396 of 800 is 49.5%, rounds to 50 and so
// reaches "most of the work". 900 of 800 is capped at 100%, and a total of 0 also gives 100%.
test.each<[Partial<AiDisclosure>, string, string]>([
  [{}, "Every one of this book's 800 words is yours", 'text: No.'],
  [{ entries: 2 }, "AI wrote none of this book's 800 words.", 'text: No.'],
  [{ generated: 1, byPage: [page] }, '(0%), on 1 page.', 'Yes, AI-generated text in some sections.'],
  [{ generated: 396, byPage: [page, page] }, '(50%), on 2 pages.', 'in most of the work.'],
  [{ generated: 5, total: 0 }, '(100%)', 'in most of the work.'],
  [{ translation }, 'into Hebrew of a book in Portuguese.', 'translations: No,'],
  [
    { translation, generated: 900 },
    '(100%), from the Portuguese. A reviewer has checked 2 of its 10 pages',
    'as your reviewer has;',
  ],
  [{ translation: { ...translation, from: 'ru', checked: 0 }, generated: 8 }, '(1%), from the ru.', 'afterwards; tell'],
])('%j', (counts, headline, answer) => {
  expect(aiDisclosureText({ generated: 0, total: 800, byPage: [], entries: 0, ...counts })).toMatchObject({
    headline: expect.stringContaining(headline),
    answer: expect.stringContaining(answer),
  })
})
