// Where the author is with the keyboard, for those who take the focus and give it back.

export interface FocusPlace {
  element: Element | null
  selected?: Range
}

/** Where the focus was until `leaveText`. */
let left: FocusPlace | undefined

function here(): FocusPlace {
  const selection = getSelection()
  return {
    element: document.activeElement,
    selected: selection?.rangeCount ? selection.getRangeAt(0).cloneRange() : undefined,
  }
}

export const focusPlace = () => left ?? here()

/** Gives the focus back, unless something else has it by now. */
export function returnTo({ element, selected }: FocusPlace): void {
  const focusIsNowhere = !document.activeElement || document.activeElement === document.body
  if (!focusIsNowhere || !(element instanceof HTMLElement) || !element.isConnected) return
  element.focus()
  // The browser puts the caret at the start of a text, where the editor would find it only after the next key.
  if (selected && element.isContentEditable && element.contains(selected.commonAncestorContainer)) {
    getSelection()?.removeAllRanges()
    getSelection()?.addRange(selected)
  }
}

/**
 * An input method would write into the text that is being left, and cannot be stopped otherwise. It runs only where
 * there is a text, so from here on the author's keys come as plain letters: those she sees, and can write again.
 */
export function leaveText(): void {
  const { activeElement } = document
  if (!(activeElement instanceof HTMLElement) || !activeElement.matches(':read-write')) return
  left = here()
  activeElement.blur()
  // Chromium goes on typing into an editable element that holds the selection.
  getSelection()?.removeAllRanges()
}

export function returnToText(): void {
  const place = left
  left = undefined
  if (place) returnTo(place)
}
