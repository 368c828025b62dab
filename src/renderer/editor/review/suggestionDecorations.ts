// How a suggestion is drawn. Its words, names and colour come from strangers, so they only ever go in as text.

import type { Node } from '@tiptap/pm/model'
import { Decoration } from '@tiptap/pm/view'
import { noteColor } from '../../../shared/book/text/notes'
import { PARAGRAPH_BREAK } from '../../../shared/reviews/align'
import { OBJECT } from '../../../shared/reviews/locate'
import { shortEditorName } from '../../../shared/reviews/review'
import { buttonInText, isOnButton } from '../look/buttonInText'
import { element } from '../look/element'
import { isShown, type SuggestionItem, sideOf } from './applySuggestion'
import { PARAGRAPH_STYLE_LABELS } from './paragraphStyles'
import './review.css'

type Decide = (outcome: 'accepted' | 'rejected') => void

/** Each decoration's spec has the item's `id`. */
export function suggestionDecorations(doc: Node, item: SuggestionItem, shown: boolean, decide: Decide): Decoration[] {
  if (!isShown(item)) return []
  const { id, from: start, original } = item
  const color = noteColor(item.color)
  const attributes = (classes: string) => ({
    class: `${classes}${shown ? ' sugg-focus' : ''}${item.by ? ' sugg-human' : ''}`,
    'data-sugg': id,
    ...(color && { style: `--sugg-human: ${color}` }),
  })
  const decorations: Decoration[] = []
  function widget(at: number, side: number, classes: string, fill: (span: HTMLElement) => void, words = '') {
    const toDOM = () => {
      const span = element('span', {})
      for (const [name, value] of Object.entries(attributes(classes))) span.setAttribute(name, value)
      fill(span)
      return span
    }
    // The key holds no position, so that typing above a suggestion does not draw it again.
    const key = `${id} ${decorations.length} ${classes} ${shown} ${words}`
    const spec = { id, key, side, ignoreSelection: true, marks: [], stopEvent: isOnButton }
    decorations.push(Decoration.widget(at, toDOM, spec))
  }

  const { edits } = item
  for (const edit of edits) {
    const { from, to, gone, insert } = edit
    const cut = original.slice(from, to)
    for (const { 0: words, index } of cut.matchAll(/[^\n]+/g)) {
      const at = start + from + index
      decorations.push(Decoration.inline(at, at + words.length, attributes('sugg-del'), { id }))
    }
    if (gone.includes('\n'))
      widget(start + from + cut.indexOf('\n'), 0, 'sugg-del sugg-para', (span) => span.append('¶'))
    if (insert)
      widget(start + to, 2 + 2 * sideOf(edit), 'sugg-ins', (span) => span.append(...insertedWords(insert)), insert)
  }
  if (item.style) {
    const $block = doc.resolve(start)
    decorations.push(Decoration.node($block.before(), $block.after(), attributes('sugg-block'), { id }))
  } else if (edits.length === 0) {
    // Only italics change, and nothing else would show where.
    for (const emph of item.emph ?? [])
      decorations.push(
        Decoration.inline(start + emph.start, start + emph.end, attributes('sugg-ins sugg-emph'), { id }),
      )
  }

  const last = edits.at(-1)
  // Behind a break that goes, the buttons would stand in front of the next paragraph's words.
  const endsInBreak = last?.gone.endsWith('\n') && !last.insert
  const at = !last ? item.to : start + (endsInBreak ? original.slice(0, last.to).trimEnd().length : last.to)
  widget(at, 2.5 + 2 * sideOf(last ?? {}), 'sugg-actions', (span) => fillActions(span, item, decide))
  return decorations
}

function insertedWords(insert: string): (string | HTMLElement)[] {
  return insert
    .replaceAll(OBJECT, ' ')
    .split(PARAGRAPH_BREAK)
    .flatMap((words, index): (string | HTMLElement)[] => {
      if (index === 0) return [words]
      const paragraph = element('span', { className: 'sugg-new', textContent: words })
      return [element('span', { className: 'sugg-para', textContent: '¶' }), element('br', {}), paragraph]
    })
}

function fillActions(span: HTMLElement, { by, reason, style }: SuggestionItem, decide: Decide): void {
  const why = reason && `: ${reason}`
  const label = style && (PARAGRAPH_STYLE_LABELS[style] ?? style)
  if (reason) span.title = reason
  if (by)
    span.append(
      element('span', { className: 'sugg-by', textContent: shortEditorName(by), title: `A change from ${by}${why}` }),
    )
  if (label) span.append(element('span', { className: 'sugg-style', textContent: `→ ${label}` }))
  const button = (className: string, textContent: string, title: string, outcome: 'accepted' | 'rejected') =>
    buttonInText({ className, textContent, title, ariaLabel: title }, () => decide(outcome))
  span.append(
    button('sugg-accept', '✓', `${label ? `Set as ${label.toLowerCase()}` : 'Accept'}${why}`, 'accepted'),
    button('sugg-reject', '✕', 'Reject this change', 'rejected'),
  )
}
