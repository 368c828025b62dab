// How a suggestion is drawn. Its words, names and colour come from strangers, so they only ever go in as text.

import type { Node, ResolvedPos } from '@tiptap/pm/model'
import { Decoration } from '@tiptap/pm/view'
import { noteColor } from '../../../shared/book/text/notes'
import { sideOf } from '../../../shared/reviews/placing/clashingEdits'
import { shortEditorName } from '../../../shared/reviews/review'
import { PARAGRAPH_BREAK } from '../../../shared/reviews/text/lines'
import { OBJECT } from '../../../shared/reviews/text/locate'
import { buttonInText, isOnButton } from '../look/buttonInText'
import { element } from '../look/element'
import { PARAGRAPH_STYLE_LABELS } from './accepting/paragraphStyles'
import { isShown, type SuggestionItem } from './suggestionItem'
import './review.css'

type Decide = (outcome: 'accepted' | 'rejected') => void

export interface Drawn {
  /** The author was taken there. */
  isFocused: boolean
  canAccept: boolean
}

/** Each decoration's spec has the item's `id`. */
export function suggestionDecorations(doc: Node, item: SuggestionItem, drawn: Drawn, decide: Decide): Decoration[] {
  if (!isShown(item)) return []
  const { isFocused, canAccept } = drawn
  const { id, from: start, original } = item
  const color = noteColor(item.color)
  const attributes = (classes: string) => ({
    class: `${classes}${isFocused ? ' sugg-focus' : ''}${item.by ? ' sugg-human' : ''}`,
    'data-sugg': id,
    ...(color && { style: `--sugg-human: ${color}` }),
  })
  function marked(classes: string, ...content: (string | HTMLElement)[]): HTMLElement {
    const span = element('span', {})
    for (const [name, value] of Object.entries(attributes(classes))) span.setAttribute(name, value)
    span.append(...content)
    return span
  }
  const decorations: Decoration[] = []
  function widget(at: number, side: number, key: string, toDOM: () => HTMLElement) {
    const spec = {
      id,
      // It holds no position, so that typing above a suggestion does not draw it again.
      key: `${id} ${decorations.length} ${isFocused} ${canAccept} ${key}`,
      side,
      ignoreSelection: true,
      marks: [],
      stopEvent: isOnButton,
    }
    decorations.push(Decoration.widget(at, toDOM, spec))
  }

  const { edits } = item
  const last = edits.at(-1)
  const actions = () => {
    const span = marked('sugg-actions')
    fillActions(span, item, canAccept, decide)
    return span
  }
  for (const edit of edits) {
    const { from, to, gone, insert } = edit
    const cut = original.slice(from, to)
    for (const { 0: words, index } of cut.matchAll(/[^\n]+/g)) {
      const at = start + from + index
      decorations.push(Decoration.inline(at, at + words.length, attributes('sugg-del'), { id }))
    }
    if (gone.includes('\n'))
      widget(start + from + cut.indexOf('\n'), 0, 'break', () => marked('sugg-del sugg-para', '¶'))
    if (!insert) continue
    // What takes the place of words comes before what is added behind them.
    const side = (gone ? 1.9 : 2) + 2 * sideOf(edit)
    const [inLine, paragraphs] = partsOf(insert, doc.resolve(start + to))
    widget(start + to, side, inLine, () => marked('sugg-ins', ...insertedWords(inLine)))
    if (!paragraphs) continue
    const isLast = edit === last
    widget(start + to, side, `${paragraphs} ${isLast}`, () =>
      marked('sugg-new', marked('sugg-ins', ...insertedWords(paragraphs)), isLast ? actions() : ''),
    )
    if (isLast) return decorations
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

  // Behind a break that goes, the buttons would stand in front of the next paragraph's words.
  const endsInBreak = last?.gone.endsWith('\n') && !last.insert
  const at = !last ? item.to : start + (endsInBreak ? original.slice(0, last.to).trimEnd().length : last.to)
  widget(at, 2.5 + 2 * sideOf(last ?? {}), 'actions', actions)
  return decorations
}

/** Apart from the paragraphs that come behind the one at whose end it is. They have a look of their own. */
function partsOf(insert: string, $at: ResolvedPos): [string, string?] {
  const end = insert.indexOf(PARAGRAPH_BREAK) + PARAGRAPH_BREAK.length
  const hasParagraphs = insert.slice(end).trim() && insert.includes(PARAGRAPH_BREAK)
  return hasParagraphs && $at.pos === $at.end() ? [insert.slice(0, end), insert.slice(end)] : [insert]
}

function insertedWords(insert: string): (string | HTMLElement)[] {
  return insert
    .replaceAll(OBJECT, ' ')
    .split(PARAGRAPH_BREAK)
    .flatMap((words, index) =>
      index === 0 ? words : [element('span', { className: 'sugg-para', textContent: '¶' }), element('br', {}), words],
    )
}

function fillActions(
  span: HTMLElement,
  { by, reason, style }: SuggestionItem,
  canAccept: boolean,
  decide: Decide,
): void {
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
  if (canAccept)
    span.append(button('sugg-accept', '✓', `${label ? `Set as ${label.toLowerCase()}` : 'Accept'}${why}`, 'accepted'))
  span.append(button('sugg-reject', '✕', 'Reject this change', 'rejected'))
}
