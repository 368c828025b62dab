import { BUTTONS, isLetter } from './pressAgain'

/** In a longer pause a dialog may have been opened from the menu bar, whose clicks do not come here. */
const MOST_BETWEEN_KEYS = 1000

/** Letters that are typed there find an item. */
const isInMenu = (target: Element) => target.matches('[role^="menuitem"]')

/**
 * A space presses the button that has the focus, such as a dialog's main one. This keeps a space among letters from it:
 * whoever types that means it for a text. Returns the function that stops it again.
 */
export function startSparingTypedSpaces(): () => void {
  const stop = new AbortController()
  const options = { capture: true, signal: stop.signal }
  let lastLetterAt = -Infinity

  function onKey(event: KeyboardEvent): void {
    const now = performance.now()
    const isTyping = now - lastLetterAt < MOST_BETWEEN_KEYS
    if (event.key !== ' ') lastLetterAt = isLetter(event) ? now : -Infinity
    else if (isTyping && event.target instanceof Element && event.target.matches(BUTTONS) && !isInMenu(event.target))
      event.preventDefault()
  }

  window.addEventListener('keydown', onKey, options)
  window.addEventListener('pointerdown', () => (lastLetterAt = -Infinity), options)
  return () => stop.abort()
}
