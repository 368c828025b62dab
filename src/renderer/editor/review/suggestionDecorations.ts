// How a suggestion is drawn. Its words, names and colour come from strangers, so they only ever go in as text.

import type { Node } from '@tiptap/pm/model'
import { Decoration } from '@tiptap/pm/view'
import { CLASS } from '../../../shared/book/markup'
import { noteColor } from '../../../shared/book/text/notes'
import { sideOf } from '../../../shared/reviews/placing/clashingEdits'
import { shortEditorName } from '../../../shared/reviews/review'
import { PARAGRAPH_BREAK } from '../../../shared/reviews/text/lines'
import { OBJECT } from '../../../shared/reviews/text/locate'
import { leadingTabs } from '../look/blockClasses'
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
  const actions = () => {
    const span = marked('sugg-actions')
    fillActions(span, item, canAccept, decide)
    return span
  }
  for (const [place, edit] of edits.entries()) {
    const { from, to, gone, insert } = edit
    const next = edits[place + 1]
    // In each paragraph, the last of its changes has the buttons.
    const hasButtons = !next || original.slice(to, next.to).includes('\n')
    const cut = original.slice(from, to)
    for (const { 0: words, index } of cut.matchAll(/[^\n]+/g)) {
      const at = start + from + index
      decorations.push(Decoration.inline(at, at + endOf(words), attributes('sugg-del'), { id }))
    }
    if (gone.includes('\n'))
      widget(start + from + cut.indexOf('\n'), 0, 'break', () => marked('sugg-del sugg-para', '¶'))
    // What takes the place of words comes before what is added behind them.
    const side = (gone ? 1.9 : 2) + 2 * sideOf(edit)
    if (!insert) {
      if (hasButtons) widget(start + endOf(original.slice(0, to)), side, 'actions', actions)
      continue
    }
    const $at = doc.resolve(start + to)
    const isAbove = $at.pos === $at.start()
    // New paragraphs stand before this one or behind it, where they look like the others of the book, or part it.
    const beside = isAbove ? $at.before() : $at.pos === $at.end() ? $at.after() : $at.pos
    const lines = insert.split(PARAGRAPH_BREAK)
    const lastWords = lines.findLastIndex((line) => line.trim())
    for (const [index, line] of lines.entries()) {
      const isEnded = index < lines.length - 1
      const isNew = isAbove ? isEnded : index > 0
      const withButtons = hasButtons && index === Math.max(0, lastWords)
      const end = withButtons ? endOf(line) : line.length
      const parts = [
        isNew && beside === $at.pos && (() => element('span', { className: 'sugg-break' })),
        isNew && leadingTabs($at.parent) > 0 && (() => element('span', { className: CLASS.typedTab })),
        end > 0 && (() => marked('sugg-ins', line.slice(0, end).replaceAll(OBJECT, ' '))),
        withButtons && actions,
        end < line.length && (() => element('span', { textContent: line.slice(end) })),
        isEnded && (() => marked('sugg-ins sugg-para', '¶')),
      ]
      const key = `${withButtons} ${isEnded} ${line}`
      if (isNew && beside !== $at.pos)
        widget(beside, -side, key, () => {
          const paragraph = element('p', { className: 'sugg-new', dir: 'auto' })
          paragraph.append(...parts.flatMap((part) => (part ? part() : [])))
          return paragraph
        })
      else for (const [kind, part] of parts.entries()) if (part) widget($at.pos, side, `${kind} ${key}`, part)
    }
  }
  if (edits.length > 0) return decorations

  if (item.style) {
    const $block = doc.resolve(start)
    decorations.push(Decoration.node($block.before(), $block.after(), attributes('sugg-block'), { id }))
  } else {
    // Only italics change, and nothing else would show where.
    for (const emph of item.emph ?? [])
      decorations.push(
        Decoration.inline(start + emph.start, start + emph.end, attributes('sugg-ins sugg-emph'), { id }),
      )
  }
  widget(item.to, 2, 'actions', actions)
  return decorations
}

/** Where its last word ends. There the buttons stand, before a space or a paragraph break that comes or goes with it. */
const endOf = (words: string) => words.trimEnd().length || words.length

function fillActions(
  span: HTMLElement,
  { by, reason, style, where }: SuggestionItem,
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
  if (where) span.append(element('span', { className: 'sugg-where', textContent: where }))
  const button = (className: string, textContent: string, title: string, outcome: 'accepted' | 'rejected') =>
    buttonInText({ className, textContent, title, ariaLabel: title }, () => decide(outcome))
  if (canAccept)
    span.append(button('sugg-accept', '✓', `${label ? `Set as ${label.toLowerCase()}` : 'Accept'}${why}`, 'accepted'))
  span.append(button('sugg-reject', '✕', 'Reject this change', 'rejected'))
}
