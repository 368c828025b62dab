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

/** Writes the plan into the book. Nothing here may move a line, or the plan would be wrong. */
export async function settleBook({
  blanksBefore,
  heads,
  folios,
  sectionFolios,
  filledVersos,
}: Settlement): Promise<void> {
  await loadMarginFont([...new Set(heads), '0123456789'].join(' '))
  document.getElementById(UNPAINTED)?.remove()
  for (const id of blanksBefore) document.getElementById(id)?.before(blankPage())
  for (const id of filledVersos) document.getElementById(id)?.classList.add(PAPER.onVerso)
  for (const entry of all(document, `.${CLASS.tocList} a`)) {
    const number = entry.querySelector(`.${CLASS.tocPage}`)
    if (number) number.textContent = String(sectionFolios[targetOf(entry)?.id ?? ''] || '')
  }
  addStyle(counterStyle(PAPER.heads, heads) + counterStyle(PAPER.folios, folios))
}
