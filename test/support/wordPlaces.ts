// Where words stand on the open page and in a PDF. A word is letters and then digits, and its last digit is measured:
// no drop cap, capitals or small capitals change that.

import { getDocument, OPS } from 'pdfjs-dist/legacy/build/pdf.mjs'

/** Inches from the page's top left corner, to the digit's start on its baseline. */
export type WordPlaces = Record<string, { left: number; baseline: number }>

const WORD = /[a-z]+\d+/g

/** Runs in the main window. Opens each of these pages, which are told by a word that is on no other. */
export async function shownWords(pages: { name: string; ownWord: string }[]): Promise<WordPlaces[]> {
  const paper = document.querySelector<HTMLElement>('.paper')!
  const text = () => paper.querySelector('.ProseMirror')!
  const ascents = new Map<string, number>()

  /** From the top of the letters' box to their baseline. */
  function ascentOf(element: Element): number {
    const { font } = getComputedStyle(element)
    const known = ascents.get(font)
    if (known !== undefined) return known
    const probe = paper.appendChild(document.createElement('div'))
    probe.style.cssText = `position: absolute; font: ${font}`
    probe.innerHTML = '<span>1</span><i style="display: inline-block"></i>'
    const [letter, foot] = Array.from(probe.children, (part) => part.getBoundingClientRect())
    const ascent = foot!.bottom - letter!.top
    probe.remove()
    ascents.set(font, ascent)
    return ascent
  }

  function places(): WordPlaces {
    const corner = paper.getBoundingClientRect()
    const inch = corner.width / Number.parseFloat(paper.style.getPropertyValue('--page-width'))
    const found: WordPlaces = {}
    for (const block of text().querySelectorAll(':is(p, h1, h2, h3, h4, h5, h6, li, td, th, pre):not(:has(p, li))')) {
      const letters: [node: Text, at: number][] = []
      const nodes = document.createTreeWalker(block, NodeFilter.SHOW_TEXT)
      while (nodes.nextNode()) {
        const node = nodes.currentNode as Text
        for (let at = 0; at < node.length; at++) letters.push([node, at])
      }
      const written = letters.map(([node, at]) => node.data[at]).join('')
      for (const { 0: word, index } of written.toLowerCase().matchAll(/[a-z]+\d+/g)) {
        const [node, at] = letters[index + word.length - 1]!
        const range = new Range()
        range.setStart(node, at)
        range.setEnd(node, at + 1)
        const { left, top } = range.getBoundingClientRect()
        const baseline = top + ascentOf(node.parentElement!)
        found[word] = { left: (left - corner.left) / inch, baseline: (baseline - corner.top) / inch }
      }
    }
    return found
  }

  const isReady = ({ name, ownWord }: { name: string; ownWord: string }) =>
    text().textContent?.includes(ownWord) &&
    document.querySelector('.statusbar')?.textContent?.startsWith(name) &&
    !text().querySelector('.book-field-contents:not(:has(li))') &&
    [...text().querySelectorAll('img')].every(({ complete }) => complete)

  // What only the author sees has no place on paper.
  const css = document.head.appendChild(document.createElement('style'))
  css.textContent = '.paper :is(.book-note, .md-raw) { display: none !important; }'
  const shown: WordPlaces[] = []
  for (const page of pages) {
    const rows = [...document.querySelectorAll('.sidebar .name')]
    rows
      .find(({ textContent }) => textContent === page.name)!
      .closest('button')!
      .click()
    while (!isReady(page)) await new Promise((resolve) => setTimeout(resolve, 5))
    await document.fonts.ready
    shown.push(places())
  }
  css.remove()
  return shown
}

type Matrix = [a: number, b: number, c: number, d: number, e: number, f: number]

const UNIT: Matrix = [1, 0, 0, 1, 0, 0]

/** In points, and more than a drop cap is wide. */
const FAR = 60

function times([a, b, c, d, e, f]: Matrix, [g, h, i, j, k, l]: Matrix): Matrix {
  return [a * g + c * h, b * g + d * h, a * i + c * j, b * i + d * j, a * k + c * l + e, b * k + d * l + f]
}

interface Glyph {
  unicode: string
  width: number
}

/** The words of each page, from how its letters are drawn: the text that the library offers has places only for lines. */
export async function printedWords(pdf: Uint8Array): Promise<WordPlaces[]> {
  const document = await getDocument({ data: new Uint8Array(pdf), verbosity: 0 }).promise
  const pages: WordPlaces[] = []
  for (let number = 1; number <= document.numPages; number++) {
    const page = await document.getPage(number)
    const height = page.view[3] ?? 0
    let letters = ''
    const points: [x: number, y: number][] = []
    const saved: Matrix[] = []
    let [matrix, line, size] = [UNIT, UNIT, 0]

    function show(glyphs: (Glyph | number)[]) {
      let along = 0
      for (const glyph of glyphs) {
        if (typeof glyph === 'number') {
          along -= (glyph / 1000) * size
          continue
        }
        const [, , , , x, y] = times(matrix, times(line, [1, 0, 0, 1, along, 0]))
        const [before = x] = points.at(-1) ?? []
        // A new line begins, or a number stands at the end of this one.
        const text = x < before || x > before + FAR ? ` ${glyph.unicode}` : glyph.unicode
        letters += text
        for (const _ of text) points.push([x, y])
        along += (glyph.width / 1000) * size
      }
    }

    const { fnArray, argsArray } = await page.getOperatorList()
    for (const [at, operator] of fnArray.entries()) {
      const args = argsArray[at]
      if (operator === OPS.save) saved.push(matrix)
      else if (operator === OPS.restore) matrix = saved.pop() ?? UNIT
      else if (operator === OPS.transform) matrix = times(matrix, args)
      else if (operator === OPS.setFont) size = args[1]
      else if (operator === OPS.setTextMatrix) line = Array.from(args[0]) as Matrix
      else if (operator === OPS.moveText) line = times(line, [1, 0, 0, 1, args[0], args[1]])
      else if (operator === OPS.showText) show(args[0])
    }
    const places = Array.from(letters.toLowerCase().matchAll(WORD), ({ 0: word, index }) => {
      const [x, y] = points[index + word.length - 1] ?? [0, 0]
      return [word, { left: x / 72, baseline: (height - y) / 72 }] as const
    })
    pages.push(Object.fromEntries(places))
  }
  await document.destroy()
  return pages
}
