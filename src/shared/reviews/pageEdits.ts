// Turns the difference between a page as it was sent and as the editor left it into suggested edits.

import { alignedStretches, PARAGRAPH_BREAK, type Span } from './align'
import type { ReviewDraft } from './draft'
import { findPlaces, OBJECT, type TextBlock } from './locate'
import { placeEdit } from './placeEdits'
import { clipText } from './review'
import { withoutNewObjects } from './suggestionEdits'

export interface PageParagraph {
  /** Trimmed and not empty, with `OBJECT` for each inline object. */
  text: string
  note?: boolean
  /** A picture, page break or rule stands before it, or a list, quotation or table begins or ends there. */
  apart?: boolean
  /** A table's cell begins or ends before it. */
  walled?: boolean
}

type PageEdits = Pick<ReviewDraft, 'edits' | 'notPlaceable'>

/** Spans count the paragraphs that are no Notes. An addition `leads` when it belongs to the paragraph after it. */
interface Step {
  kind: 'same' | 'change' | 'cut' | 'add'
  gone: Span
  came: Span
  leads?: boolean
}

/** How many paragraphs a find may take in beside the words that it is about, so as to stand only once. */
const MAX_CONTEXT = 3

export function pageEditsFromCopy(page: string, base: PageParagraph[], returned: PageParagraph[]): PageEdits {
  const was = proseOf(base).map(({ text }) => text)
  const now = proseOf(returned)
  const steps = stepsBetween(was, now)
  const texts = now.map(({ text }) => text)
  const pages = { was: blocksOf(was), now: blocksOf(texts) }
  const result: PageEdits = { edits: [], notPlaceable: [] }

  function editOf([start, end]: Span) {
    const covered = steps.slice(start, end)
    const find = covered.flatMap(({ gone }) => was.slice(...gone)).join(PARAGRAPH_BREAK)
    const wanted = covered.flatMap(({ came }) => texts.slice(...came)).join(PARAGRAPH_BREAK)
    const reason = covered.every(({ kind }) => kind === 'cut' || kind === 'same') ? 'Cut by your editor.' : ''
    return { find, wanted, replace: withoutNewObjects(find, wanted), reason }
  }

  /** `once`: it finds its one place on the author's page. `sound`: nor is it placed again once all is accepted. */
  function fitOf(span: Span): Fit {
    const edit = editOf(span)
    if (placeEdit(pages.was, edit).status !== 'placed') return undefined
    return edit.replace === edit.wanted && placeEdit(pages.now, edit).status === 'placed' ? 'once' : 'sound'
  }

  for (const span of editSpans(steps, now, fitOf)) {
    const { find, wanted, replace, reason } = editOf(span)
    if (!find) {
      for (const { came } of steps.slice(...span))
        for (let index = came[0]; index < came[1]; index++) {
          const before = texts[index - 1]
          const where = before === undefined ? 'at the start' : `after “${clipText(quoted(before), 60)}”`
          result.notPlaceable.push(`On “${page}”, ${where}, your editor added a paragraph: “${quoted(texts[index])}”`)
        }
      continue
    }
    if (replace !== find) result.edits.push({ page, find, replace, reason })
    if (replace !== wanted) result.notPlaceable.push(newObjectSentence(page, wanted))
  }

  for (const { text, about } of newNotes(base, returned, steps)) {
    const find = remarkFind(was, pages.was, about)
    if (find) result.edits.push({ page, find, replace: find, reason: text, comment: true })
    else result.notPlaceable.push(`On “${page}”, a remark from your editor: “${text}”`)
  }
  return result
}

export function newObjectSentence(page: string, words: string): string {
  return `On “${page}”, your editor added a line break, a field or a picture in “${clipText(quoted(words).trim())}”. It comes as a space; put it in yourself if you want it.`
}

/** The paragraphs as the text blocks of a page that holds nothing else. */
export function blocksOf(texts: readonly string[]): TextBlock[] {
  let end = -1
  return texts.map((text) => {
    const pos = end + 2
    end = pos + text.length
    return { pos, text }
  })
}

function proseOf(paragraphs: PageParagraph[]): PageParagraph[] {
  return paragraphs.filter(({ note }) => !note)
}

function quoted(text = ''): string {
  return text.replace(/\s*\n\s*/g, ' ').replaceAll(OBJECT, ' ')
}

/** Both pages from start to end. */
function stepsBetween(was: string[], now: PageParagraph[]): Step[] {
  const texts = now.map(({ text }) => text)
  return alignedStretches(was, texts).flatMap(({ kind, gone, came }): Step[] => {
    if (kind === 'same') return [{ kind, gone, came }]
    const [[i, nextI], [j, nextJ]] = [gone, came]
    if (kind === 'changed' || (nextI - i === 1 && nextJ - j === 1)) return [{ kind: 'change', gone, came }]
    // What was typed below a picture belongs to the paragraph that follows, not to the one above the picture.
    const below = now[nextJ] && !now[nextJ].apart ? now.slice(j, nextJ).findLastIndex(({ apart }) => apart) : -1
    const leading = i === 0 && j === 0 ? j : below < 0 ? nextJ : j + below
    const steps: Step[] = []
    if (j < leading) steps.push({ kind: 'add', gone: [i, i], came: [j, leading] })
    for (let cut = i; cut < nextI; cut++) steps.push({ kind: 'cut', gone: [cut, cut + 1], came: [leading, leading] })
    if (leading < nextJ) steps.push({ kind: 'add', gone: [nextI, nextI], came: [leading, nextJ], leads: true })
    return steps
  })
}

type Fit = 'sound' | 'once' | undefined

/**
 * The steps that each edit covers, in order and never overlapping, for the page shows only one of two edits that
 * overlap. An addition that nothing can be tied to is left as a span of its own.
 */
function editSpans(steps: Step[], now: PageParagraph[], fitOf: (span: Span) => Fit): Span[] {
  const spans: Span[] = []
  const isSame = (index: number) => steps[index]?.kind === 'same'
  const startOf = (index: number) => now[steps[index]?.came[0] ?? -1]

  for (let index = 0; index < steps.length; index = Math.max(index + 1, spans.at(-1)?.[1] ?? 0)) {
    const step = steps[index]
    if (!step || step.kind === 'same') continue
    const isAddition = step.kind === 'add'
    // Accepting puts a new paragraph right behind the one before it, whenever the find has that one.
    const mayGoBack = !isAddition || !(step.leads || startOf(index)?.walled)
    const mayStartWithIt = !isAddition || step.leads || !startOf(index + 1)?.apart

    const candidates: Span[] = []
    for (let back = 0; back <= (mayGoBack ? Math.min(MAX_CONTEXT, index) : 0); back++)
      for (let on = 0; back + on <= MAX_CONTEXT && index + on < steps.length; on++) {
        if (back === 0 && !mayStartWithIt) break
        // An earlier edit is taken in whole or not at all.
        const start = spans.findLast(([from, to]) => from <= index - back && index - back < to)?.[0] ?? index - back
        candidates.push([start, index + on + 1])
      }
    const lastEnd = spans.at(-1)?.[1] ?? 0
    const cost = ([start, end]: Span) => {
      const others = steps.slice(start, end).filter((other) => other !== step && other.kind !== 'same').length
      // An addition joins the change beside it. Otherwise two changes become one only as a last resort.
      if (isAddition && (start < lastEnd ? lastEnd === index && end === index + 1 : end - start === 2 && step.leads))
        return 0
      const forward = isAddition && start === index && !step.leads
      return (others > 0 || start < lastEnd ? 100 : 0) + (forward ? 10 : 0) + end - start + (isSame(end - 1) ? 0.5 : 0)
    }

    let best: Span | undefined
    for (const candidate of candidates.sort((a, b) => cost(a) - cost(b))) {
      const fit = fitOf(candidate)
      if (fit === 'sound' || (fit && !best)) best = candidate
      if (fit === 'sound') break
    }
    const span = best ?? [index, index + 1]
    while ((spans.at(-1)?.[1] ?? 0) > span[0]) spans.pop()
    spans.push(span)
  }
  return spans
}

/** Each new Note, with the index of the last paragraph before it that the author's page has too. */
function newNotes(base: PageParagraph[], returned: PageParagraph[], steps: Step[]) {
  const old = new Set(base.flatMap(({ text, note }) => (note ? text : [])))
  const notes: { text: string; about: number }[] = []
  let before = 0
  for (const { text, note } of returned) {
    if (!note) before++
    else if (!old.has(text)) {
      const step = steps.findLast(({ kind, came }) => came[0] < before && (kind === 'same' || kind === 'change'))
      notes.push({ text, about: step ? step.gone[1] - 1 : 0 })
    }
  }
  return notes
}

/** A Note goes after the end of its words, so a paragraph that stands twice is found by those before it. */
function remarkFind(was: string[], blocks: TextBlock[], about: number): string | undefined {
  for (let start = about; start >= Math.max(0, about - MAX_CONTEXT); start--) {
    const find = was.slice(start, about + 1).join(PARAGRAPH_BREAK)
    if (findPlaces(blocks, find).length === 1) return find
  }
  return undefined
}
