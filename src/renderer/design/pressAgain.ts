import { tabStops } from './nextFocus'
import { ON_MAC } from './platform'

const DELETES: Record<string, string> = { Backspace: 'delete', Delete: 'forwardDelete' }

/** How the caret moves, in the words of `Selection.modify`. */
const MOVES: Record<string, [direction: string, by: keyof typeof WIDER]> = {
  ArrowLeft: ['backward', 'character'],
  ArrowRight: ['forward', 'character'],
  ArrowUp: ['backward', 'line'],
  ArrowDown: ['forward', 'line'],
  Home: ['backward', 'lineboundary'],
  End: ['forward', 'lineboundary'],
}

/** What Enter presses, and a space. */
export const BUTTONS = 'button, summary, a, [type="checkbox"], [type="radio"]'

/** With Ctrl, and with Option on a Mac */
const WIDER = { character: 'word', line: 'paragraph', lineboundary: 'documentboundary' } as const

/** With AltGr, which reports Control and Alt on Windows, and with Option on a Mac, the keys make other letters. */
export function isCommandKey(event: KeyboardEvent): boolean {
  return (event.ctrlKey || event.metaKey || (event.altKey && !ON_MAC)) && !event.getModifierState('AltGraph')
}

export function isLetter(event: KeyboardEvent): boolean {
  return [...event.key].length === 1 && !isCommandKey(event)
}

function goOn(from: Element, backwards: boolean): void {
  const stops = tabStops(document.body)
  stops[stops.indexOf(from as HTMLElement) + (backwards ? -1 : 1)]?.focus()
}

function submit({ form }: HTMLInputElement): void {
  const button = [...(form?.elements ?? [])].find((element) => element.matches('[type="submit"]'))
  if (button instanceof HTMLElement) button.click()
  else form?.requestSubmit()
}

function write(event: KeyboardEvent): void {
  const { key, shiftKey } = event
  const deletes = DELETES[key]
  const [direction, by] = MOVES[key] ?? []
  const isWide = ON_MAC ? event.altKey : event.ctrlKey
  const selection = getSelection()
  if (isLetter(event)) document.execCommand('insertText', false, key)
  else if (key === 'Enter') document.execCommand('insertLineBreak')
  else if (deletes) {
    if (isWide && selection?.isCollapsed) selection.modify('extend', key === 'Delete' ? 'forward' : 'backward', 'word')
    document.execCommand(deletes)
  } else if (by) {
    selection?.modify(shiftKey ? 'extend' : 'move', direction, isWide ? WIDER[by] : by)
    // The browser's own event may come after the next key has taken the focus, and the editor would miss the move.
    document.dispatchEvent(new Event('selectionchange'))
  }
}

/**
 * Presses a key that has waited, where the focus is now. The browser gives a script's own events no effect beyond their
 * listeners, so what it does for a real key is done here. Only the shell may cut, copy and paste, and does so in its turn.
 */
export function pressAgain(event: KeyboardEvent): void {
  const { key } = event
  const target = document.activeElement ?? document.body
  if (!target.dispatchEvent(new KeyboardEvent('keydown', event))) return
  const isButton = target.matches(BUTTONS)
  if (key === 'Tab') goOn(target, event.shiftKey)
  else if (isButton && target instanceof HTMLElement && (key === 'Enter' || key === ' ')) target.click()
  else if (key === 'Enter' && target instanceof HTMLInputElement) submit(target)
  // Not into the page behind a dialog, which may still hold the selection.
  else if (target.matches(':read-write')) write(event)
}

/** As `pressAgain`, for a click: on a text it also puts the caret there. */
export function clickAgain(event: MouseEvent): void {
  const { target, type, clientX, clientY } = event
  if (!(target instanceof Element)) return
  const field = target.closest('input, textarea, select, [contenteditable="true"]')
  if (field instanceof HTMLElement) {
    field.focus()
    const caret = document.caretPositionFromPoint(clientX, clientY)
    if (field.isContentEditable && caret) getSelection()?.collapse(caret.offsetNode, caret.offset)
  }
  target.dispatchEvent(new MouseEvent(type, event))
}
