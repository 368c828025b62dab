// Where the author is with the keyboard, for those who take the focus and give it back.

import type { FocusEvent } from 'react'
import { WINDOW_BLUR_MS } from '../../shared/shell/keys'

export interface FocusPlace {
  element: Element | null
  selected?: Range
}

/** Has the focus while an input method writes for a text that is on its way (`writtenAhead.ts`). */
export const waitingField = document.createElement('textarea')
waitingField.className = 'written-ahead'
waitingField.tabIndex = -1
waitingField.setAttribute('aria-label', 'Typed text')

/** Where the focus was when `waitingField` got it. */
let left: FocusPlace | undefined

function here(): FocusPlace {
  const selection = getSelection()
  return {
    element: document.activeElement,
    selected: selection?.rangeCount ? selection.getRangeAt(0).cloneRange() : undefined,
  }
}

export const focusPlace = () => (left && document.activeElement === waitingField ? left : here())

/** Nothing has the focus that the author would miss. */
export function focusIsNowhere(): boolean {
  const { activeElement } = document
  return !activeElement || activeElement === document.body || activeElement === waitingField
}

/**
 * For the `blur` of a field that closes when it is left. A menu takes the focus from the whole window, and gives it back:
 * a field that had closed by then could not take what is pasted by that menu.
 */
export function whenLeft({ currentTarget, relatedTarget }: FocusEvent, close: () => void): void {
  if (relatedTarget) close()
  else setTimeout(() => document.hasFocus() && document.activeElement !== currentTarget && close(), WINDOW_BLUR_MS)
}

/** Gives the focus back, unless something else has it by now. */
export function returnTo({ element, selected }: FocusPlace): void {
  if (!focusIsNowhere() || !(element instanceof HTMLElement) || !element.isConnected) return
  element.focus()
  // The browser puts the caret at the start of a text, where the editor would find it only after the next key.
  if (selected && element.isContentEditable && element.contains(selected.commonAncestorContainer)) {
    getSelection()?.removeAllRanges()
    getSelection()?.addRange(selected)
  }
}

export function toWaitingField(): void {
  if (document.activeElement === waitingField) return
  left = here()
  if (!waitingField.isConnected) document.body.append(waitingField)
  waitingField.focus({ preventScroll: true })
}

export function fromWaitingField(): void {
  if (!left || document.activeElement !== waitingField) return
  waitingField.blur()
  returnTo(left)
  left = undefined
}
