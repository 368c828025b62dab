// Every `title` of the page shows as one floating tip of our own, in place of the system's hover text.
import { clamp } from '../../shared/values'

const TIP_DELAY_MS = 450
/** So soon after one tip was hidden, the next shows at once: the author is reading along a row of buttons. */
const TIP_GRACE_MS = 700

const GAP = 8
const EDGE = { top: 4, bottom: 4, side: 6 }

let tip: HTMLElement | undefined
/** The element whose tip is shown or waited for. */
let owner: Element | null = null
let wait: number | undefined
let hiddenAt = -Infinity

function makeTip(): HTMLElement {
  const element = document.createElement('div')
  element.className = 'tip app-tip'
  element.role = 'tooltip'
  // It floats outside every landmark. A screen reader gets the words from the element itself (`takeWords`).
  element.setAttribute('aria-hidden', 'true')
  return element
}

export function showTip(element: Element, text: string): void {
  if (!element.isConnected) return
  tip ??= makeTip()
  tip.textContent = text
  // Measured in the corner: at the last tip's place, near the right edge, its words would wrap early.
  tip.style.inset = '0 auto auto 0'
  tip.classList.remove('long')
  document.body.append(tip)
  // It cannot be scrolled, so a long text stands in columns.
  tip.classList.toggle('long', tip.getBoundingClientRect().height > innerHeight / 2)

  const { width, height } = tip.getBoundingClientRect()
  const target = element.getBoundingClientRect()
  const below = target.bottom + GAP
  const top = below + height <= innerHeight - EDGE.bottom ? below : Math.max(EDGE.top, target.top - GAP - height)
  const left = clamp(target.left + (target.width - width) / 2, EDGE.side, innerWidth - EDGE.side - width)
  tip.style.top = `${Math.round(top)}px`
  tip.style.left = `${Math.round(left)}px`
}

function hideTip(): void {
  clearTimeout(wait)
  owner = null
  if (!tip?.isConnected) return
  tip.remove()
  hiddenAt = Date.now()
}

/** Moves the element's `title` to `data-tip`, so that the browser shows no tooltip of its own. Returns the text. */
function takeWords(element: Element): string {
  const title = element.getAttribute('title')
  if (title !== null) {
    element.setAttribute('data-tip', title)
    element.removeAttribute('title')
    const named = element.matches('[aria-label], [aria-labelledby]') || element.textContent.trim()
    if (!named) element.setAttribute('aria-label', title)
    const name = element.getAttribute('aria-label') ?? element.textContent.trim()
    if (name === title) element.removeAttribute('aria-description')
    else element.setAttribute('aria-description', title)
  }
  return element.getAttribute('data-tip')?.trim() ?? ''
}

function onPointerOver(event: Event): void {
  const element = event.target instanceof Element ? event.target.closest('[title], [data-tip]') : null
  if (element === owner) return
  hideTip()
  if (!element) return
  const words = takeWords(element)
  const saidAlready = element.textContent.trim() === words && element.scrollWidth <= element.clientWidth
  if (!words || saidAlready) return
  owner = element
  if (Date.now() - hiddenAt < TIP_GRACE_MS) showTip(element, words)
  else wait = window.setTimeout(() => showTip(element, words), TIP_DELAY_MS)
}

/** Called once, when a page starts. */
export function installTooltips(): void {
  document.addEventListener('mouseover', onPointerOver)
  document.documentElement.addEventListener('mouseleave', hideTip)
  for (const type of ['mousedown', 'keydown', 'wheel', 'blur'])
    window.addEventListener(type, hideTip, { capture: true, passive: true })
}
