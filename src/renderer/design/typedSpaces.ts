import { BUTTONS, isLetter } from './pressAgain'

/** Letters that are typed there find an item. */
const isInMenu = (target: Element) => target.matches('[role^="menuitem"]')

/**
 * A space presses the button that has the focus, such as a dialog's main one. Not a space among letters: its author
 * believes that she is in a text. Returns the function that stops it again.
 */
export function startSparingTypedSpaces(): () => void {
  const stop = new AbortController()
  const options = { capture: true, signal: stop.signal }
  let isTyping = false

  function onKey(event: KeyboardEvent): void {
    if (event.key !== ' ') isTyping = isLetter(event)
    else if (isTyping && event.target instanceof Element && event.target.matches(BUTTONS) && !isInMenu(event.target))
      event.preventDefault()
  }

  window.addEventListener('keydown', onKey, options)
  window.addEventListener('pointerdown', () => (isTyping = false), options)
  return () => stop.abort()
}
