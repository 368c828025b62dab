import { fireEvent, screen } from '@testing-library/dom'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { installTooltips, showTip } from './tooltips'

beforeAll(() => {
  vi.useFakeTimers()
  installTooltips()
})

beforeEach(() => {
  vi.restoreAllMocks()
  fireEvent.keyDown(document.body)
  vi.advanceTimersByTime(1000)
  document.body.innerHTML = `
    <button id="bold" title="Bold"><svg></svg></button>
    <button id="italic" title="Italic"></button>
    <button id="name" title="The Second Bell">The Second Bell</button>`
})

const element = (id: string) => document.getElementById(id)!
const tipText = () => screen.queryByRole('tooltip', { hidden: true })?.textContent

test('a title shows after a wait, the next one at once, and a key hides it', () => {
  fireEvent.mouseOver(element('bold').firstElementChild!)
  expect(element('bold')).not.toHaveAttribute('title')
  expect(element('bold')).toHaveAccessibleName('Bold')
  vi.advanceTimersByTime(449)
  expect(tipText()).toBeUndefined()
  vi.advanceTimersByTime(1)
  expect(tipText()).toBe('Bold')

  fireEvent.mouseOver(element('italic'))
  expect(tipText()).toBe('Italic')
  fireEvent.keyDown(document.body)
  vi.advanceTimersByTime(700)
  fireEvent.mouseOver(element('bold'))
  expect(tipText()).toBeUndefined()
})

test('a screen reader gets the words from the control, not from the floating tip', () => {
  element('name').title = 'Chapter 2'
  fireEvent.mouseOver(element('name'))
  vi.advanceTimersByTime(450)
  expect([tipText(), screen.queryByRole('tooltip')]).toEqual(['Chapter 2', null])
  expect(element('name')).toHaveAccessibleDescription('Chapter 2')
})

test.each([
  [100, undefined],
  [140, 'The Second Bell'],
])('words that the element says itself show only when they are cut off (%i px in 100)', (scrollWidth, shown) => {
  Object.defineProperties(element('name'), { clientWidth: { value: 100 }, scrollWidth: { value: scrollWidth } })
  fireEvent.mouseOver(element('name'))
  vi.advanceTimersByTime(450)
  expect(tipText()).toBe(shown)
})

test.each([
  ['below and centred', 500, 100, ['460px', '128px']],
  ['above, at the foot of the window', 500, 740, ['460px', '702px']],
  ['inside the left edge', 0, 100, ['6px', '128px']],
  ['inside the right edge', 1004, 100, ['918px', '128px']],
])('the tip stands %s', (_, x, y, place) => {
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(function (this: Element) {
    return this.id ? new DOMRect(x, y, 20, 20) : new DOMRect(0, 0, 100, 30)
  })
  showTip(element('bold'), 'Bold')
  const { left, top } = screen.getByRole('tooltip', { hidden: true }).style
  expect([left, top]).toEqual(place)
})

test('a text that would run out of the window stands in columns', () => {
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(function (this: Element) {
    const isLong = this.textContent === 'A long remark'
    return new DOMRect(0, 0, 100, isLong && !this.matches('.long') ? 900 : 30)
  })
  const tip = (text: string) => {
    showTip(element('bold'), text)
    return screen.getByRole('tooltip', { hidden: true })
  }
  expect(tip('A long remark')).toHaveClass('long')
  expect(tip('Bold')).not.toHaveClass('long')
})
