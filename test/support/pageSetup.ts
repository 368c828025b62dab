import '@testing-library/jest-dom/vitest'
import { cleanup, configure } from '@testing-library/react'
import { afterAll, afterEach } from 'vitest'

// The default of one second is too short for the real main process on a busy disk.
configure({ asyncUtilTimeout: 40_000 })

afterEach(() => {
  cleanup()
  localStorage.clear()
})

// Waiting keys are let go a moment after their page has come. If the last test ends before that, they still need the document.
const { setTimeout: later } = globalThis
afterAll(() => new Promise<void>((done) => void later(() => later(done))))

// jsdom lays nothing out, and lacks what asks about layout.
globalThis.ResizeObserver ??= class {
  observe() {}
  unobserve() {}
  disconnect() {}
}
Element.prototype.scrollIntoView ??= () => {}
Range.prototype.getClientRects ??= () => document.body.getClientRects()
Range.prototype.getBoundingClientRect ??= () => new DOMRect()
Element.prototype.setPointerCapture ??= () => {}
Element.prototype.hasPointerCapture ??= () => false
globalThis.OffscreenCanvas ??= class {
  getContext = () => null
} as unknown as typeof OffscreenCanvas
const fonts = { status: 'loaded', [Symbol.iterator]: () => [].values() }
Object.defineProperty(document, 'fonts', { value: Object.assign(new EventTarget(), fonts) })
HTMLElement.prototype.showPopover ??= function (this: HTMLElement) {
  this.style.display = 'block'
}
