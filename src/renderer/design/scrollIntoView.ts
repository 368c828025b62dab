/** A `ref` for a message that may appear below the visible part of a long form. */
export function scrollIntoView(element: HTMLElement | null): void {
  element?.scrollIntoView({ block: 'nearest' })
}
