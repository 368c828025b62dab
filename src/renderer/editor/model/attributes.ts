// How node and mark attributes are stored in HTML. Tiptap's default parser would read "007" as 7.

import { type Attribute, getStyleProperty, isValidCSSStyleValue } from '@tiptap/core'

/** `name` is the text of the HTML attribute `htmlName`. */
export function textAttribute(name: string, htmlName = name, absent: string | null = null): Record<string, Attribute> {
  return {
    [name]: {
      default: absent,
      parseHTML: (element) => element.getAttribute(htmlName) || null,
      renderHTML: (attrs) => ({ [htmlName]: attrs[name] }),
    },
  }
}

/** `name` is on when the HTML attribute `htmlName` is there. */
export function flagAttribute(name: string, htmlName: string): Record<string, Attribute> {
  return {
    [name]: {
      default: false,
      parseHTML: (element) => element.hasAttribute(htmlName),
      renderHTML: (attrs) => (attrs[name] ? { [htmlName]: '' } : null),
    },
  }
}

/** `name` is the value of a property of the inline style, as it was written. */
export function styleAttribute(name: string, property: string, choices?: readonly string[]): Record<string, Attribute> {
  const accepts = (value: unknown) => isValidCSSStyleValue(value) && (!choices || choices.includes(value))
  return {
    [name]: {
      default: null,
      parseHTML: (element) => {
        const value = getStyleProperty(element, property)
        return accepts(value) ? value : null
      },
      renderHTML: (attrs) => (accepts(attrs[name]) ? { style: `${property}: ${attrs[name]}` } : null),
    },
  }
}
