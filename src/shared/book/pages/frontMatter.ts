import { withoutMd } from '../names'
import type { FrontKind } from './pages'

const TELLING_NAMES: [FrontKind, RegExp][] = [
  ['title', /\btitle ?page\b/],
  ['copyright', /\bcopyright\b/],
  ['dedication', /\bdedications?\b/],
  ['epigraph', /\bepigraphs?\b/],
  // A "List of Contents" may be the list of what is in a box.
  ['contents', /(^|\s)(table of contents|(?<!\sof )contents)( page)?$/],
]

/** "Chapter 3 Dedication" is a chapter, whatever its title. */
function isNamedChapter(fileName: string): boolean {
  return /^(\d+[\s._-]+)?chapter[\s\d_-]/i.test(fileName)
}

/** The kind of front matter that a file's name stands for. */
export function frontMatterKindOf(fileName: string): FrontKind | undefined {
  if (isNamedChapter(fileName)) return undefined
  const words = withoutMd(fileName).replace(/[_-]+/g, ' ').toLowerCase()
  return TELLING_NAMES.find(([, name]) => name.test(words))?.[0]
}
