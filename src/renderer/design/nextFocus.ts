import type { KeyboardEvent } from 'react'

const FOCUSABLE =
  'a[href], button, input:not([type="hidden"]), select, textarea, [contenteditable=""], [contenteditable="true"], [tabindex]'

function takesTab(element: HTMLElement): boolean {
  // An editable element is in the Tab order although its `tabIndex` may say -1.
  if (element.hasAttribute('tabindex') && element.tabIndex < 0) return false
  return !element.matches(':disabled') && !element.closest('[inert], [hidden]') && element.getClientRects().length > 0
}

/** What Tab goes through in a box, in its order. */
export function tabStops(box: HTMLElement): HTMLElement[] {
  return [...box.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(takesTab)
}

/** Where Tab must put the focus to keep it in the box; null when the page's own order does that already. */
export function nextFocus(box: HTMLElement, focused: Element | null, backwards: boolean): HTMLElement | null {
  const stops = tabStops(box)
  const first = stops[0]
  const last = stops.at(-1)
  if (!first || !last) return box
  if (!box.contains(focused)) return backwards ? last : first
  if (backwards) return focused === first || focused === box ? last : null
  return focused === last ? first : null
}

/** Moves the focus among `items` for an arrow, Home or End, and returns the item that got it. */
export function focusByArrow(event: KeyboardEvent, items: HTMLElement[]): HTMLElement | undefined {
  const at = items.indexOf(event.target as HTMLElement)
  const before = Math.max(at, 0) - 1
  const after = (at + 1) % items.length
  const to = { ArrowLeft: before, ArrowUp: before, ArrowRight: after, ArrowDown: after, Home: 0, End: -1 }[event.key]
  if (to === undefined || event.altKey || event.ctrlKey || event.metaKey) return undefined
  event.preventDefault()
  const next = items.at(to)
  next?.focus()
  return next
}
