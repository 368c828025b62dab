/** A `ref` for what may appear, or be chosen, outside the visible part of a body that scrolls. */
export function bringIntoView(element: HTMLElement | null): void {
  element?.scrollIntoView({ block: 'nearest' })
}
