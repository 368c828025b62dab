/*
 * Holds the manual to the application that it describes. The real text is parsed once, and the
 * tests check its form, its wording with features or platforms changed, its searches and its
 * links. Quoted messages and bold labels are compared with strings cut out of the source code, so
 * renaming a button can fail a test here.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import MarkdownIt from 'markdown-it'
import { describe, expect, test } from 'vitest'
import { platformWords } from '../../shared/platformWords'
import { squeeze } from '../../shared/values'
import { withoutPictureBookBlocks } from '../editor/pictureBooks'
import { EDITING_REQUEST_TOPICS, MANUAL_MARKDOWN, parseManual } from './manual'
import { searchManual } from './search'

/**
 * Two levels up is the whole of `src`, so labels from outside the renderer count too.
 */
const SRC = join(import.meta.dirname, '..', '..')
/**
 * Every topic is here, in the Mac wording, because this goes past `manualTopics` and its switches.
 */
const topics = parseManual(MANUAL_MARKDOWN)

/** Every string, and every run of JSX text, in the application's source. */
const labels = new Set(
  readdirSync(SRC, { recursive: true, encoding: 'utf8' })
    .filter((file) => /(?<!\.test)\.tsx?$/.test(file))
    .flatMap((file) => readFileSync(join(SRC, file), 'utf8').split(/['"`<>{}]|\$(?=\{)/))
    .map(squeeze),
)

/** Bold words that begin a paragraph or an item and end as a sentence does are a sub-heading, not a label. */
const LEAD_IN = /(?<=^|\n\n|\n *(?:-|\d+\.) )\*\*[^*]+[.?:]”?\*\*/g

test('no two topics have one id', () => {
  expect(new Set(topics.map(({ id }) => id)).size).toBe(topics.length)
})

test('every topic has its keywords on the line under its heading', () => {
  // Finds each topic heading that is not followed at once by a one-line keywords comment without
  // capital letters. `match` gives null when there is none.
  expect(MANUAL_MARKDOWN.match(/^## .*\n(?!<!-- keywords: [^A-Z\n]+ -->\n)/gm)).toBeNull()
})

test('the words for picture books come out, and leave whole sentences', () => {
  const plain = withoutPictureBookBlocks(MANUAL_MARKDOWN)
  // Topics are compared by index, which works only while both texts have the same topics in the
  // same order. If a whole topic came out, those after it would shift and be listed as well.
  const shorter = parseManual(plain).filter(({ text }, index) => text !== topics[index]?.text)
  expect(shorter.map(({ id }) => id)).toEqual(['book-printed', 'the-books-look-text-and-titles'])
  // Looks for the scars of a bad cut: a comma before another comma or a full stop, or a sentence
  // that runs into the next without a space, as in `end.Next`.
  expect(shorter.flatMap(({ text }) => text.match(/, ?[.,]|[a-z]\.[A-Z]/g) ?? [])).toEqual([])
})

test('no Mac key and no mark of Markdown is left in what Windows shows', () => {
  const markdown = new MarkdownIt()
  const html = parseManual(platformWords(MANUAL_MARKDOWN, 'windows')).map(({ body }) => markdown.render(body))
  // Code spans may rightly hold such characters, so they are taken out before the search.
  const prose = html.join('').replace(/<code>.*?<\/code>/gs, '')
  // Each match takes in its whole line, so a failure shows where the mark stands. An escaped `<`
  // would mean raw HTML that the renderer has put out as text.
  expect(prose.match(/.*(?:[⌘⌥⇧↩*|]|\b_|_\b|Finder|&lt;|<blockquote>).*/g)).toBeNull()
})

test('the messages that it explains are the application’s own', () => {
  const troubles = topics.find(({ id }) => id === 'when-something-looks-wrong')!
  const quoted = [...troubles.body.matchAll(/“(?:… )?([^”]+)”/g)].map(([, words = '']) => squeeze(words))
  // A quotation may be only a piece of a message, so it is enough that some label contains it.
  // Bold labels, further down, must match one exactly.
  expect(quoted.filter((words) => ![...labels].some((label) => label.includes(words)))).toEqual([])
})

test.each([
  ['page break', 'the-toolbar-and-formatting'],
  ['spelling', 'the-toolbar-and-formatting'],
  ['cover', 'the-cover-designer'],
  ['move chapter', 'book-printed'],
  ['delete a book', 'the-bookshelf'],
  ['import word', 'starting-a-new-book'],
  ['lost my work', 'saving-history-and-keeping-your-work-safe'],
  ['change font', 'the-books-look-text-and-titles'],
  ['page numbers', 'the-page-size-binding-and-margins'],
  ['epub', 'publishing'],
  ['how do I print my book', 'printing-a-chapter-on-ordinary-paper'],
  ['how do I add a picture', 'the-toolbar-and-formatting'],
  ['open a Word document', 'starting-a-new-book'],
  ['poem', 'the-toolbar-and-formatting'],
  ["can't type", 'when-something-looks-wrong'],
])('a search for %j opens %s', (query, id) => {
  // Only the first hit counts, as it is the one that Help opens by itself.
  expect(searchManual(topics, query)[0]?.topic.id).toBe(id)
})

describe.each(topics)('$title', ({ id, body }) => {
  test('its links lead to topics that are there whenever it is', () => {
    // A topic that is always shown may not link to one that can be switched off. The editing
    // topics come and go together, so they may link to each other.
    const hidden = EDITING_REQUEST_TOPICS.includes(id) ? [] : EDITING_REQUEST_TOPICS
    const reachable = topics.filter(({ id }) => !hidden.includes(id)).map(({ id }) => `#${id}`)
    // Every link target is taken, so one that is not `#` and a topic’s id fails too.
    const targets = [...body.matchAll(/\]\(([^)]*)\)/g)].map(([, target = '']) => target)
    expect(targets.filter((target) => !reachable.includes(target))).toEqual([])
  })

  test('what it sets in bold are labels of the application', () => {
    const bold = [...body.replace(LEAD_IN, '').matchAll(/\*\*([^*]+)\*\*/g)]
    // A menu path is checked step by step: `File > Print…` must give two labels, “File” and
    // “Print…”.
    const steps = bold.flatMap(([, path = '']) => squeeze(path).split(/ [>›] /))
    expect(steps.filter((label) => !labels.has(label))).toEqual([])
  })
})
