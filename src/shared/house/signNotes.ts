// The author sees the staff's Notes under the house's name, and her own as an author's: they came to the house in a
// review, and so as an editor's.

import { noteColor } from '../book/text/notes'
import { escapeAttribute } from '../escapeHtml'
import { isRecord, squeeze } from '../values'

export interface Signing {
  house: string
  /** The names and addresses of those whose Notes stay as they are signed. */
  authors: string[]
}

const COMMENT_HEAD = /(<!--\s*NOTE \()([^)]*)(?=\):)/g
const DIV_TAG = /<div\s(?:[^<>"']|"[^"]*"|'[^']*')*>/gi
const ATTRIBUTE = /([^\s=<>]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'))?/g
const ENTITIES: Record<string, string> = { quot: '"', apos: "'", '#39': "'", lt: '<', gt: '>', amp: '&' }

/** Commas and parentheses would end the name in a Note's head. */
const headName = (name: string) => squeeze(name.replace(/[,()]/g, ' '))
const unescaped = (value: string) => value.replace(/&(\w+|#39);/g, (entity, name) => ENTITIES[name] ?? entity)

export function signNotesAsHouse(text: string, { house, authors }: Signing): string {
  const signature = headName(house)
  if (!signature) return text
  const key = (name: string) => headName(name).toLowerCase()
  const staying = new Set(['', signature].map(key))
  const own = new Set(authors.map(key).filter(Boolean))

  function signComment(whole: string, start: string, head: string): string {
    const items = head.split(',').flatMap((item) => item.trim() || [])
    const at = items.findIndex((item) => item !== 'editor' && item !== 'author' && !noteColor(item))
    const by = key(items[at] ?? '')
    if (own.has(by)) return start + items.filter((item) => item !== 'editor').join(', ')
    if (staying.has(by)) return whole
    items[at] = signature.replaceAll('-->', '- ->')
    return start + items.join(', ')
  }

  function signBlock(tag: string): string {
    const attributes = new Map([...tag.matchAll(ATTRIBUTE)].map(([, name, double, single]) => [name, double ?? single]))
    const by = key(unescaped(attributes.get('data-by') ?? ''))
    if (!attributes.has('data-note') || staying.has(by)) return tag
    const [changed, value] = own.has(by) ? ['data-role', 'author'] : ['data-by', escapeAttribute(signature)]
    return tag.replace(ATTRIBUTE, (whole, name) => (name === changed ? `${name}="${value}"` : whole))
  }

  return text.replace(COMMENT_HEAD, signComment).replace(DIV_TAG, signBlock)
}

/** The same for every string inside a value. */
export function signNotesAsHouseIn(value: unknown, signing: Signing): unknown {
  if (typeof value === 'string') return signNotesAsHouse(value, signing)
  if (Array.isArray(value)) return value.map((item) => signNotesAsHouseIn(item, signing))
  if (!isRecord(value)) return value
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, signNotesAsHouseIn(item, signing)]))
}
