// F6 goes round the regions of the window, because the page's text takes Tab itself.
import { topModal } from '../design/Modal'
import { focusPage } from '../editor/session/caret'
import type { Root } from '../root/store'
import { textShown } from '../spread/state'

const STOP = ':is(button, input, select, textarea, a[href], [tabindex]):not(:disabled, [tabindex="-1"], .resize)'

function firstStop(region: Element): HTMLElement | undefined {
  const stops = [...region.querySelectorAll<HTMLElement>(STOP)].filter((stop) => stop.checkVisibility())
  return stops.find((stop) => stop.ariaCurrent) ?? stops.find((stop) => stop.closest('.side-body')) ?? stops[0]
}

export function goRoundRegions(root: Root, event: KeyboardEvent): void {
  if (event.key !== 'F6' || event.altKey || event.ctrlKey || event.metaKey || topModal()) return
  event.preventDefault()
  const tools = document.querySelector('.workspace > .toolbar') ? '.workspace > .toolbar' : '.workspace > .nav'
  const regions = [...document.querySelectorAll(`[data-region], ${tools}`)]
  if (event.shiftKey) regions.reverse()
  const after = regions.findIndex((region) => region.contains(document.activeElement)) + 1
  for (const region of [...regions.slice(after), ...regions.slice(0, after)]) {
    const isText = region.matches('[data-region="page"]') && textShown(root) && root.editor.isEditable
    const stop = isText ? root.editor.view : firstStop(region)
    if (stop) {
      stop.focus()
      return
    }
  }
}

/** A side pane's button goes when the pane opens or hides. The keyboard follows into the pane, or back to the text. */
export function followPane(root: Root, name: 'sidebar' | 'pane'): void {
  requestAnimationFrame(() => {
    if (document.activeElement !== document.body) return
    const opened = document.querySelector(`[data-region="${name}"]:not(.rail)`)
    if (opened) firstStop(opened)?.focus()
    else if (textShown(root)) focusPage(root.editor)
  })
}
