// The yardstick of the conversions, and a book for both sides to convert.

import { execFileSync, spawnSync } from 'node:child_process'
import { prose } from '../test/support/printedBook'
import { tempBook } from '../test/support/tempBook'

export const hasPandoc = !spawnSync('pandoc', ['--version']).error

/** 100,000 words in the chapters "Tide 1" to "Tide 40". */
export async function longBook() {
  const text = prose(25).replaceAll('<p>Then', '*Then*').replaceAll('</p>', '\n\n')
  const pages = Object.fromEntries(
    Array.from({ length: 40 }, (_, n) => [`Chapters/Tide ${n + 1}.md`, `# Tide ${n + 1}\n\n${text}`]),
  )
  const { root } = await tempBook(pages)
  const pandocTo = (extension: string) =>
    execFileSync('pandoc', ['-M', 'title=Tides', '-o', `../pandoc.${extension}`, ...Object.keys(pages)], { cwd: root })
  return { root, pandocTo }
}
