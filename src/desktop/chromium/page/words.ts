// The words of an editable text, as the spell checker takes them.

const WORD = /[\p{L}\p{M}\d]+(?:['’][\p{L}\p{M}]+)*/gu
/** Not numbers, not single letters, and nothing in another alphabet. */
const CHECKED = /^\p{Script=Latin}[\p{Script=Latin}\p{M}'’]+$/u
const BLOCK = 'p, h1, h2, h3, h4, h5, h6, li, td, th, blockquote, figcaption, div'

export interface Word {
  text: string
  from: number
  to: number
}

/** The dictionary is English: in a book of another language every word would be wrong. */
export function isChecked(element: Element | null): boolean {
  return element instanceof HTMLElement && element.spellcheck && element.matches(':read-write:lang(en)')
}

export function wordsOf(text: string): Word[] {
  return [...text.matchAll(WORD)]
    .filter(([word]) => CHECKED.test(word))
    .map(({ 0: word, index }) => ({ text: word, from: index, to: index + word.length }))
}

export function blockOf(node: Node): Element | undefined {
  return node.parentElement?.closest(BLOCK) ?? undefined
}

/** A word may run through several nodes: half of it in italics, or its first letter a drop cap. */
export function wordsIn(element: Element): { text: string; range(): Range }[] {
  const starts: { node: Node; at: number }[] = []
  let whole = ''
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT)
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    if (node instanceof Text && isChecked(node.parentElement)) {
      starts.push({ node, at: whole.length })
      whole += node.data
    } else if (!(node instanceof Element) || node.matches(`${BLOCK}, br, img`)) whole += ' '
  }

  function rangeOf({ from, to }: Word): Range {
    const range = new Range()
    const [first, last] = [starts.findLast(({ at }) => at <= from), starts.findLast(({ at }) => at < to)]
    if (first && last) {
      range.setStart(first.node, from - first.at)
      range.setEnd(last.node, to - last.at)
    }
    return range
  }
  return wordsOf(whole).map((word) => ({ text: word.text, range: () => rangeOf(word) }))
}
