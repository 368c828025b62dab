import { appMark } from './widgets/dom'

/** The browser takes a window's icon, for the title bar and the task bar, from its page. */
export function showWindowIcon(): void {
  const mark = appMark()
  const tokens = getComputedStyle(document.documentElement)
  // An SVG image cannot read the page's custom properties.
  for (const token of ['--ink', '--chrome', '--accent']) mark.style.setProperty(token, tokens.getPropertyValue(token))
  mark.style.background = 'var(--chrome)'
  const href = `data:image/svg+xml,${encodeURIComponent(new XMLSerializer().serializeToString(mark))}`
  document.querySelector('link[rel=icon]')?.setAttribute('href', href)
}
