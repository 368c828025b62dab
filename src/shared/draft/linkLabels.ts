// In Markdown, a link or picture may have a label for its address: "![The quay][quay]", and "[quay]: quay.png" below.

import { squeeze } from '../values'

/** Its parts may stand on lines of their own. After an empty line comes the story, of which a paragraph may be all quoted. */
const LABELLED =
  /^ {0,3}\[((?!\^)(?:[^[\]\\]|\\.)+)\]:[^\S\n]*\n?[^\S\n]*(?:<([^<>\n]*)>|(\S+))(?:[^\S\n]*\s[^\S\n]*(?:"[^"\n]*"|'[^'\n]*'|\([^()\n]*\)))?[^\S\n]*$/gm
/** In a play, "[TOM]: Yes." is none. */
const ADDRESS = /[/#:]|\.\w+$/
const IN_BRACKETS = /\[((?:[^[\]\\]|\\.)+)\]/g

export function labelKey(label: string): string {
  return squeeze(label).toLowerCase()
}

interface LabelledAddress {
  key: string
  address: string
  line: string
}

export function labelledAddresses(text: string): LabelledAddress[] {
  const found = [...text.matchAll(LABELLED)].map(([line, label = '', ...address]) => {
    return { key: labelKey(label), address: address.join(''), line }
  })
  return found.filter(({ address }) => ADDRESS.test(address))
}

/** A piece of a text, with those of the text's addresses that its labels lack: without them it would print the labels. */
export function withAddresses(piece: string, addresses: readonly LabelledAddress[]): string {
  if (addresses.length === 0) return piece
  const known = new Set(labelledAddresses(piece).map(({ key }) => key))
  const elsewhere = addresses.filter(({ key }) => !known.has(key))
  if (elsewhere.length === 0) return piece
  const used = new Set([...piece.matchAll(IN_BRACKETS)].map(([, label = '']) => labelKey(label)))
  const lines = elsewhere.filter(({ key }) => used.has(key)).map(({ line }) => line)
  return lines.length > 0 ? `${piece.trimEnd()}\n\n${lines.join('\n')}\n` : piece
}
