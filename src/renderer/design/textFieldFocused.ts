const NOT_TEXT = ['checkbox', 'radio', 'color', 'range', 'file', 'button', 'submit']

/** Whether the keys go to a plain field of one line or more. The page editor is not one. */
export function textFieldFocused(): boolean {
  const focused = document.activeElement
  if (focused instanceof HTMLInputElement) return !NOT_TEXT.includes(focused.type)
  return focused instanceof HTMLTextAreaElement
}
