// Reading and writing Markdown in a real window, beside the bare parser and serialiser of the editor's framework.
import { buildSync } from 'esbuild'
import { test } from 'vitest'
import { buildWithPage } from '../test/support/builtApp'
import { launchApp } from '../test/support/launchApp'
import { compare } from './ratio'

/**
 * Bundled as if it were a file in this folder, which is what the `../src` paths are relative to.
 * Both functions go from text to document and back to text, and hang on `window` so that `time`
 * can call them by name.
 */
const BOTH = `
  import { defaultMarkdownParser, defaultMarkdownSerializer } from 'prosemirror-markdown'
  import { parsePageText, serializePageText } from '../src/renderer/editor/formats/pageText'
  import { schemaFor } from '../src/renderer/editor/model/schema'
  window.ours = (text) => serializePageText(parsePageText(text, 'markdown', schemaFor('markdown')), 'markdown')
  window.bare = (text) => defaultMarkdownSerializer.serialize(defaultMarkdownParser.parse(text))`

/**
 * Mixes a heading, emphasis, a quotation, a link and a list, so that more than plain paragraphs is
 * parsed. The blank line at the end keeps the last list item apart from the next heading when the
 * scene is repeated.
 */
const SCENE = `## The second bell

By the time the *second* bell went, the tide had already decided, and it filled the channel without any fuss. The boats lay over on their sides in the mud, one behind the other, and nobody on the quay had thought to bring a lamp.

“You said six,” she said. “It’s nearly **eight**, and I have been standing here since the shops shut.”

“I know what I said.”

He took the rope from her and made it fast. It was the same knot his father had used, and he had never learned its name; it held, which was all that anyone had ever asked of it. Out past the bar a light came on, went off, and came on again.

> Keep the church tower over the white house, and you will not touch.

She read the rest of it by the window of the chandler’s, where the [tide tables](https://example.com/tides) hung.

- a coil of line
- two loaves, *not* sliced

`

// In chapters: the bare serialiser's time grows with the square of a page's length, and one huge page would flatter us.
const CHAPTERS = 40
/**
 * A chapter needs 100,000 / 40 = 2,500 words, rounded up to whole scenes. The split counts
 * whatever stands between white space, so a lone `-` or `>` counts as a word too.
 */
const CHAPTER = SCENE.repeat(Math.ceil(100_000 / CHAPTERS / SCENE.split(/\s+/).length))
/**
 * Turns a space into a line break once 64 characters and the rest of the word have gone by. The
 * lookahead lets a new line begin only with a letter, a digit or an underscore, so no `*` or `[`
 * comes to stand at its start.
 */
const TEXTS = {
  'a paragraph a line': CHAPTER,
  'wrapped by another program': CHAPTER.replace(/(.{64}\S*) (?=\w)/g, '$1\n'),
}

type Page = Record<'ours' | 'bare', (text: string) => string>

test('parse and serialise', async () => {
  const stdin = { contents: BOTH, resolveDir: import.meta.dirname }
  const script = buildSync({ stdin, bundle: true, minify: true, write: false }).outputFiles[0]!.text
  const { page } = await launchApp({ outFolder: buildWithPage('<!doctype html><meta charset="utf-8">') })
  await page.evaluate(script)
  // The clock runs inside the page, so the round trip of `evaluate` is left out. `compare` takes
  // the returned number in place of its own measurement. One call converts the same chapter 40
  // times.
  const time = (who: keyof Page, text: string) =>
    page.evaluate(
      ([who, text, chapters]) => {
        const start = performance.now()
        for (let chapter = 0; chapter < chapters; chapter++) (window as unknown as Page)[who](text)
        return performance.now() - start
      },
      [who, text, CHAPTERS] as const,
    )
  for (const [name, text] of Object.entries(TEXTS)) {
    await compare(`parse and serialise 100,000 words of Markdown, ${name}`, {
      ours: () => time('ours', text),
      yardstick: () => time('bare', text),
      limit: 2,
      rounds: 15,
    })
  }
})
