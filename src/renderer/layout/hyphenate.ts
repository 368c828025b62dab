// The browser has no dictionaries for `hyphens: auto`, so the words get soft hyphens: here, never in the stored text.

import { CLASS, frontClass } from '../../shared/book/markup'
import { isAddress } from '../../shared/book/text/lineBreaks'
import { hyphenatorFor, SOFT_HYPHEN } from '../../shared/book/text/syllables'
import { all, textsIn } from './dom'

const NEVER_BROKEN = `h1, h2, h3, h4, h5, h6, pre, code, .${CLASS.runningTitle}, .${CLASS.tocList}, .${CLASS.titlePage}, .${frontClass('title')}`

function lastTextWithWord(paragraph: Element): Text | undefined {
  return textsIn(paragraph, NEVER_BROKEN).findLast(({ data }) => /\p{L}/u.test(data))
}

function startOfLastWord(text: string): number {
  const runs = text.split(/(?<=\s)/)
  const last = runs.findLastIndex((run) => /\p{L}/u.test(run))
  return runs.slice(0, last).join('').length
}

/** Goes by the style of the element that the text is meant for. */
export async function hyphenate(root: ParentNode, home: HTMLElement, language: string): Promise<void> {
  if (getComputedStyle(home).hyphens !== 'auto') return
  const hyphenated = await hyphenatorFor(language)
  if (!hyphenated) return
  const nounsHaveCapitals = /^de\b/i.test(language)

  const broken = new Map<string, string>()
  const breakWord = (word: string) => {
    // Names are not broken; but in German every noun has a capital.
    if (!nounsHaveCapitals && /^\p{Lu}/u.test(word)) return word
    const result = broken.get(word) ?? hyphenated(word)
    broken.set(word, result)
    return result
  }
  // A hyphen would be taken for a part of an address, and the author's own soft hyphens are the last word.
  const breakRun = (run: string) =>
    run.includes(SOFT_HYPHEN) || isAddress(run.replace(/^\P{L}+/u, '')) ? run : run.replace(/\p{L}{5,}/gu, breakWord)
  // Half a word would stand alone on a paragraph's last line.
  const lastWords = new Set(all(root, 'p').map(lastTextWithWord))
  for (const text of textsIn(root, NEVER_BROKEN)) {
    const end = lastWords.has(text) ? startOfLastWord(text.data) : text.length
    text.data = text.data.slice(0, end).replace(/\S{5,}/g, breakRun) + text.data.slice(end)
  }
}
