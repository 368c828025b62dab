import { FONT_SCHEME, withFontDetour } from '../addresses'

/**
 * Rewrites the font URLs of each style element to `detourOf`, when it is added or changes. This happens in a microtask,
 * so await something between adding such a style and loading its fonts.
 */
export function detourFonts(): void {
  const styles = document.getElementsByTagName('style')
  const seen = new WeakSet<Element>()
  const changes = new MutationObserver((records) => {
    for (const { target } of records)
      rewrite(target.parentNode instanceof HTMLStyleElement ? target.parentNode : target)
  })

  new MutationObserver((records) => {
    if (!records.some(({ addedNodes }) => [...addedNodes].some(holdsStyle))) return
    for (const style of styles) {
      if (seen.has(style)) continue
      seen.add(style)
      rewrite(style)
      changes.observe(style, { childList: true, characterData: true, subtree: true })
    }
  }).observe(document, { childList: true, subtree: true })
}

function holdsStyle(node: Node): boolean {
  return node instanceof Element && (node.localName === 'style' || node.querySelector('style') !== null)
}

function rewrite(style: Node): void {
  for (const text of style.childNodes) {
    if (!text.nodeValue?.includes(FONT_SCHEME)) continue
    const css = withFontDetour(text.nodeValue)
    if (css !== text.nodeValue) text.nodeValue = css
  }
}
