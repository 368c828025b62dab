// The browser shows the address of a focused or hovered link in a bubble over the window's corner, and has no switch
// against it. It reads `href` right after the event, and shows nothing for an invalid one.

const INVALID = 'https://['

/** Call before other listeners are added: the address is back in place by the time that a link can be followed. */
export function preventAddressBubble(): void {
  let restore = () => {}

  function hideAddress({ target }: Event) {
    restore()
    const link = target instanceof Element && target.closest('a[href]')
    if (!(link instanceof HTMLAnchorElement) || link.isContentEditable) return
    const address = link.getAttribute('href') ?? ''
    link.setAttribute('href', INVALID)
    restore = () => {
      if (link.getAttribute('href') === INVALID) link.setAttribute('href', address)
    }
    setTimeout(restore)
  }

  for (const type of ['focusin', 'mousemove']) addEventListener(type, hideAddress, true)
  for (const type of ['click', 'auxclick', 'dragstart']) addEventListener(type, () => restore(), true)
}
