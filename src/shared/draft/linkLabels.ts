// In Markdown, a link or picture may have a label for its address: "![The quay][quay]", and "[quay]: quay.png" below.

import { squeeze } from '../values'

const LABELLED =
  /^ {0,3}\[((?!\^)(?:[^[\]\\]|\\.)+)\]:\s*(?:<([^<>\n]*)>|(\S+))(?:\s+(?:"[^"]*"|'[^']*'|\([^()]*\)))?[^\S\n]*$/gm
/** In a play, "[TOM]: Yes." is none. */
const ADDRESS = /[/#:]|\.\w+$/
const IN_BRACKETS = /\[((?:[^[\]\\]|\\.)+)\]/g

export function labelKey(label: string): string {
  return squeeze(label).toLowerCase()
}

export function labelledAddresses(text: string): { key: string; address: string; line: string }[] {
  const found = [...text.matchAll(LABELLED)].map(([line, label = '', ...address]) => {
    return { key: labelKey(label), address: address.join(''), line }
  })
  return found.filter(({ address }) => ADDRESS.test(address))
}

/** A piece of a text, with the addresses for its labels that stand in another: without them it would print the labels. */
export function withAddresses(piece: string, whole: string): string {
  const known = new Set(labelledAddresses(piece).map(({ key }) => key))
  const elsewhere = labelledAddresses(whole).filter(({ key }) => !known.has(key))
  if (elsewhere.length === 0) return piece
  const used = new Set([...piece.matchAll(IN_BRACKETS)].map(([, label = '']) => labelKey(label)))
  const lines = elsewhere.filter(({ key }) => used.has(key)).map(({ line }) => line)
  return lines.length > 0 ? `${piece.trimEnd()}\n\n${lines.join('\n')}\n` : piece
}
