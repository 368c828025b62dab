/*
 * Builds one element's HTML as a string, escaping attribute values but writing tag and attribute
 * names as given.
 */
import { escapeAttribute } from './escapeHtml'

type Attributes = Readonly<Record<string, unknown>>

const VOID_TAGS = new Set('area base br col embed hr img input link meta source track wbr'.split(' '))

export function isVoidTag(tag: string): boolean {
  return VOID_TAGS.has(tag)
}

export function attributesHtml(attributes: Attributes): string {
  let html = ''
  for (const [name, value] of Object.entries(attributes)) {
    // Null, undefined and false leave the attribute out, while 0 and an empty string are written.
    if (value != null && value !== false) html += ` ${name}="${escapeAttribute(String(value))}"`
  }
  return html
}

/** `inside` is HTML. */
export function elementHtml(tag: string, attributes: Attributes = {}, inside = ''): string {
  const opening = `<${tag}${attributesHtml(attributes)}>`
  // A void tag has no closing tag, so anything passed as inside is dropped.
  return isVoidTag(tag) ? opening : `${opening}${inside}</${tag}>`
}
