/*
 * Builds a random book as HTML and notes, while the text is being made, which words must begin a
 * page or follow a chapter's title. Words are numbered in the order they are made, so a word found
 * in a laid-out page tells its place in the text. This holds only while each piece is generated in
 * document order. One seeded generator makes all choices, so a seed gives the same book again.
 */
import { chapter, contents, frontPage, pageBreak, picture, randomNumbers } from './printedBook'

export interface NumberedBook {
  html: string
  /** Every word of the text: w1x, w2x… */
  words: string[]
  /** The first word under each chapter's title. */
  chapters: { word: string }[]
  /** Words that begin a page. Without a parity the style decides; 1 is an odd page. */
  starts: { word: string; parity?: 0 | 1 | 'any' }[]
}

/** A book of whatever pages can hold, in which no word comes twice. Its picture is "p.png". */
export function numberedBook(seed: number): NumberedBook {
  const random = randomNumbers(seed)
  const book: NumberedBook = { html: '', words: [], chapters: [], starts: [] }
  const pick = <T>(choices: T[]) => choices[random(choices.length)]!
  const some = (most: number, make: () => string, joiner = '') =>
    Array.from({ length: 1 + random(most) }, make).join(joiner)

  // `push` returns the new length, so one less is the index of the word just added: the first call
  // adds w1x, gets 1 and reads index 0. The closing x keeps w1x from being found inside w10x.
  const word = () => book.words[book.words.push(`w${book.words.length + 1}x`) - 1]!
  const nextWord = () => `w${book.words.length + 1}x`
  const words = (most: number) => some(most, word, ' ')
  const phrase = () => pick([() => words(30), () => `<strong>${words(3)}</strong> <em>${words(3)}</em>`])()
  const paragraph = () => `<p>${some(8, phrase, ' ')}</p>`
  const line = () => `<p>${words(12)}</p>`
  const breakToSide = () => {
    const [side, parity] = pick([
      ['recto', 1],
      ['verso', 0],
      ['next', 'any'],
    ] as const)
    // Must come before `paragraph()`, which makes the word named here.
    book.starts.push({ word: nextWord(), parity })
    return pageBreak(side) + paragraph()
  }
  // Six of the fifteen choices are plain paragraphs, so two blocks in five are on average.
  const blocks = [
    ...Array<() => string>(6).fill(paragraph),
    () => `<h2>${words(5)}</h2>${paragraph()}`,
    () => `<ul>${some(8, () => `<li>${line()}</li>`)}</ul>`,
    () => `<blockquote>${some(3, paragraph)}</blockquote>`,
    () => `<table>${some(25, () => `<tr><td>${line()}</td><td>${line()}</td></tr>`)}</table>`,
    () => `<hr/>${paragraph()}`,
    () => picture('p.png') + paragraph(),
    () => picture('p.png', 'full', 'alone') + breakToSide(),
    () => picture('p.png', 'page', 'fills-page') + line() + breakToSide(),
    breakToSide,
  ]

  const entries = Array.from({ length: 6 + random(6) }, (_, place) => ({ id: `ch${place}`, title: 'Chapter' }))
  // Built before the chapters, because its words come first in the book.
  const front = frontPage('title', line()) + frontPage('copyright', line()) + contents(entries)
  const chapters = entries.map(({ id, title }, place) => {
    const [opens, parity] = pick([
      ['', undefined],
      ['opens-left', 0],
      ['opens-right', 1],
      ['opens-next', 'any'],
    ] as const)
    book.chapters.push({ word: nextWord() })
    book.starts.push({ word: nextWord(), parity })
    return chapter(id, title, paragraph() + some(16, () => pick(blocks)()), place ? opens : `${opens} first-chapter`)
  })
  return { ...book, html: front + chapters.join('\n') }
}
