import { tempFolder } from '../test/support/tempFolder'

const SENTENCE =
  'By the time the *second* bell went, the tide had already decided, and it filled the channel without any fuss. '

export const NAMES = Array.from({ length: 100 }, (_, place) => `Tide ${place + 1}`)

/** Of 10,000 words, unless it has more paragraphs than a hundred. */
export const chapter = (name: string, paragraphs = 100) =>
  `# ${name}\n\n${`${SENTENCE.repeat(5).trim()}\n\n`.repeat(paragraphs)}`

/** The folder of a book with a hundred chapters of 10,000 words, and these pages besides. */
export function largeBook(more: Record<string, string> = {}): string {
  return tempFolder({
    'book.json': JSON.stringify({ version: 1, format: 'markdown', folders: { chapters: 'Chapters' } }),
    ...Object.fromEntries(NAMES.map((name) => [`Chapters/${name}.md`, chapter(name)])),
    ...more,
  })
}
