import { CLASS } from '../../shared/book/markup'
import { cssString } from '../../shared/bookStyleCss/rules'
import { PAPER } from '../../shared/print/sheets'
import type { Settlement } from '../../shared/print/survey'
import { all, block } from './dom'
import { loadMarginFont } from './loading'
import { targetOf } from './marks'

const UNPAINTED = 'unpainted'

export function addStyle(css: string): HTMLStyleElement {
  return document.head.appendChild(Object.assign(document.createElement('style'), { textContent: css }))
}

/** The first pass only has to tell where things fall. With nothing to paint it takes half the time. */
export function hideForFirstPass(): void {
  addStyle('html { visibility: hidden !important; } body * { visibility: inherit !important; }').id = UNPAINTED
}

/** Otherwise Chromium lays the whole book out for the screen again after each print. */
export function leaveScreen(): void {
  addStyle('@media screen { body { content-visibility: hidden; } }')
}

/** With such a style, `counter(page, name)` shows each page a text of its own. */
function counterStyle(name: string, texts: string[]): string {
  return `@counter-style ${name} { system: fixed; symbols: ${texts.map(cssString).join(' ')}; }`
}

function blankPage(): HTMLElement {
  const page = block('')
  page.style.cssText = 'break-before: page; break-after: page; height: 1px'
  return page
}

/** A page's margin boxes ignore `text-overflow`. */
function cutToOneLine(heads: string[]): string[] {
  const ruler = document.documentElement.appendChild(block(PAPER.headRuler))
  const fits = (text: string) => Object.assign(ruler, { textContent: text }).scrollWidth <= ruler.clientWidth
  function cut(head: string): string {
    if (fits(head)) return head
    const letters = Array.from(new Intl.Segmenter().segment(head), ({ segment }) => segment)
    const upTo = (length: number) => `${letters.slice(0, length).join('').trimEnd()}…`
    let length = Math.floor((letters.length * ruler.clientWidth) / ruler.scrollWidth)
    while (length > 1 && !fits(upTo(length))) length--
    // At the end of a word, unless that would give up half of the line.
    const wordEnd = letters.lastIndexOf(' ', length)
    return upTo(wordEnd > length / 2 ? wordEnd : length)
  }
  const cuts = new Map([...new Set(heads)].map((head) => [head, cut(head)]))
  ruler.remove()
  return heads.map((head) => cuts.get(head) ?? head)
}

/** Writes the plan into the book. Nothing here may move a line, or the plan would be wrong. */
export async function settleBook({
  blanksBefore,
  heads,
  folios,
  sectionFolios,
  filledVersos,
}: Settlement): Promise<void> {
  await loadMarginFont([...new Set(heads), document.title, '0123456789…'].join(' '))
  const shortHeads = cutToOneLine(heads)
  document.getElementById(UNPAINTED)?.remove()
  for (const id of blanksBefore) document.getElementById(id)?.before(blankPage())
  for (const id of filledVersos) document.getElementById(id)?.classList.add(PAPER.onVerso)
  for (const entry of all(document, `.${CLASS.tocList} a`)) {
    const number = entry.querySelector(`.${CLASS.tocPage}`)
    if (number) number.textContent = String(sectionFolios[targetOf(entry)?.id ?? ''] || '')
  }
  addStyle(counterStyle(PAPER.heads, shortHeads) + counterStyle(PAPER.folios, folios))
}
