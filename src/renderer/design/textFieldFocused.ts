import { waitingField } from './focusPlace'

const NOT_TEXT = ['checkbox', 'radio', 'color', 'range', 'file', 'button', 'submit']

/** A plain field of one line or more. The page editor is not one. */
export function isTextField(element: Element | null): boolean {
  if (element instanceof HTMLInputElement) return !NOT_TEXT.includes(element.type)
  return element instanceof HTMLTextAreaElement
}

export function textFieldFocused(): boolean {
  return document.activeElement !== waitingField && isTextField(document.activeElement)
}
