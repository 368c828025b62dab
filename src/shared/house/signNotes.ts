// The author sees the staff's Notes under the house's name.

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
  const staying = new Set(['', signature, ...authors].map(key))

  function signComment(whole: string, start: string, head: string): string {
    const items = head.split(',').flatMap((item) => item.trim() || [])
    const at = items.findIndex((item) => item !== 'editor' && item !== 'author' && !noteColor(item))
    if (staying.has(key(items[at] ?? ''))) return whole
    items[at] = signature.replaceAll('-->', '- ->')
    return start + items.join(', ')
  }

  function signBlock(tag: string): string {
    if (![...tag.matchAll(ATTRIBUTE)].some(([, name]) => name === 'data-note')) return tag
    return tag.replace(ATTRIBUTE, (whole, name: string, double?: string, single?: string) =>
      name !== 'data-by' || staying.has(key(unescaped(double ?? single ?? '')))
        ? whole
        : `data-by="${escapeAttribute(signature)}"`,
    )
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
