import { APP_MARK, ICONS, type IconName } from '../../../../shared/icons'
import './widgets.css'

// The frame is on screen before anything else, so it does without a framework.

type Child = Node | string | false | undefined

export function el<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties: Partial<HTMLElementTagNameMap[Tag]> = {},
  ...children: Child[]
): HTMLElementTagNameMap[Tag] {
  const element = Object.assign(document.createElement(tag), properties)
  element.append(...children.filter((child) => child !== false && child !== undefined))
  return element
}

export function button(className: string, label: string, onclick: () => void): HTMLButtonElement {
  return el('button', { type: 'button', className, onclick }, label)
}

function svg(tag: string, attributes: object, ...children: Node[]): SVGElement {
  const element = document.createElementNS('http://www.w3.org/2000/svg', tag)
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value)
  element.append(...children)
  return element
}

export function icon(name: IconName): SVGElement {
  return svg('svg', { class: 'icon', viewBox: '0 0 16 16', 'aria-hidden': true }, svg('path', { d: ICONS[name] }))
}

export function appMark(): SVGElement {
  const shapes = APP_MARK.map((shape) => svg('path', shape))
  return svg('svg', { class: 'mark', viewBox: '0 0 44 44', 'aria-hidden': true }, ...shapes)
}

/** The neighbour of an item in a list that goes round. Without an item, the first or the last. */
export function neighbour<T>(list: T[], item: T | undefined, step: 1 | -1): T | undefined {
  const index = item === undefined ? -1 : list.indexOf(item)
  return index < 0 ? list.at(step > 0 ? 0 : -1) : list.at((index + step) % list.length)
}
