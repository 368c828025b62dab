// What an editor makes of an exported manuscript in Word, with Track Changes on, and with comments.

import { readFileSync, writeFileSync } from 'node:fs'
import type { Node } from '@tiptap/pm/model'
import { createZip } from '../../src/core/archive/createZip'
import { readZip, ZIP_LIMITS } from '../../src/core/archive/readZip'
import { lcsPairs } from '../../src/shared/reviews/text/lcs'
import { writtenBlocks } from './keyboardChanges'

/** A line feed is the end of a paragraph. */
interface Piece {
  kind: 'same' | 'ins' | 'del'
  text: string
}

const MAIN_PART = 'word/document.xml'
const BY = 'w:id="9" w:author="Hugh" w:date="2026-03-07T09:00:00Z"'
/** The words with a comment, and what follows in the same piece. */
const COMMENTED = /\b(b(?:13|26|39|52|65|78|91|104|117|130|143|156|169|182|195|208))\b(.*)/is

const numberIn = (text: string) => Number(/\d+/.exec(text)?.[0] ?? 0)

/** What became of the signs and spaces between two words, and of the words that went or came there. */
function gapPieces(was: string, now: string): Piece[] {
  const isSign = (char?: string) => char !== undefined && /[\s.]/.test(char)
  let [head, tail] = [0, 0]
  while (isSign(was[head]) && was[head] === now[head]) head++
  const most = Math.min(was.length, now.length) - head
  while (tail < most && isSign(was.at(-1 - tail)) && was.at(-1 - tail) === now.at(-1 - tail)) tail++
  // Whoever takes out or writes a paragraph does so with its last sign.
  if ([was, now].some((text) => text.slice(head, text.length - tail).includes('\n')))
    while (tail > 0 && was.at(-tail) === '.') tail--
  const [gone, added] = [was, now].map((text) => text.slice(head, text.length - tail)) as [string, string]
  const last = was.slice(0, head).at(-1)
  const only = gone && added ? '' : gone || added
  // Enter is pressed behind the last paragraph or before the next one, and a word goes with the space on either side.
  const turn = only && last !== '.' && last === only.at(-1) && numberIn(only) % 2 === 0 ? 1 : 0
  const turned = (text: string) => text && was.slice(head - turn, head) + text.slice(0, text.length - turn)
  return [
    { kind: 'same', text: was.slice(0, head - turn) },
    { kind: 'del', text: turned(gone) },
    { kind: 'ins', text: turned(added) },
    { kind: 'same', text: was.slice(head - turn, head) + was.slice(was.length - tail) },
  ]
}

/** Its words, and what stands between any two of them. */
function parted(text: string) {
  const words = [...text.matchAll(/[^\s.]+/g)]
  const ends = [0, ...words.map((word) => word.index + word[0].length)]
  return { words: words.map(String), gap: (from: number, to: number) => text.slice(ends[from], words[to]?.index) }
}

function piecesBetween(was: string, now: string): Piece[] {
  const [before, after] = [parted(was), parted(now)]
  // Chapters stay where they are.
  const pairs = lcsPairs(before.words, after.words, (word) => (/^[a-z]\d+$/i.test(word) ? 1 : 1000))
  let [i, j] = [0, 0]
  const pieces = [...pairs, [before.words.length, after.words.length] as const].flatMap(([nextI, nextJ]): Piece[] => {
    const between = gapPieces(before.gap(i, nextI), after.gap(j, nextJ))
    ;[i, j] = [nextI + 1, nextJ + 1]
    return [...between, { kind: 'same', text: before.words[nextI] ?? '' }]
  })
  return pieces.filter(({ text }) => text)
}

function sentParagraphs(document: string) {
  return (document.match(/<w:p>.*?<\/w:p>/gs) ?? []).map((xml) => ({
    layout: /<w:pPr>(.*?)<\/w:pPr>/s.exec(xml)?.[1] ?? '',
    pageBreak: /<w:r><w:br w:type="page"\/><\/w:r>/.exec(xml)?.[0] ?? '',
    text: xml.replace(/<.*?>/gs, ''),
  }))
}

/** Runs begin anew wherever somebody once went on typing. */
const runs = (text: string, element: string) =>
  text
    .split(/(?<=\d[13579])(?=.)/)
    .map(
      (part, index) =>
        `<w:r w:rsidR="00A7551${index % 10}"><${element} xml:space="preserve">${part}</${element}></w:r>`,
    )
    .join('<w:proofErr w:type="spellStart"/>')

function withTrackedChanges(document: string, copy: readonly Node[]): string {
  const sent = sentParagraphs(document)
  const titles = new Set<string>()
  const now = copy.flatMap((page) =>
    writtenBlocks(page).flatMap(({ node, text }) => {
      if (node.type.name !== 'heading') return text
      titles.add(text)
      // A chapter's number is a line of its own above its title.
      const { text: label = '' } = sent[sent.findIndex((one) => one.text === text) - 1] ?? {}
      return /^Chapter \d+$/.test(label) ? [label, text] : text
    }),
  )
  const asText = (lines: string[]) => lines.map((line) => `${line}\n`).join('')
  const pieces = piecesBetween(asText(sent.map(({ text }) => text)), asText(now))
  const [cut, put] = ['del', 'ins'].map(
    (one) => new Set(pieces.flatMap(({ kind, text }) => (kind === one && text.includes('\n') ? text.trim() : []))),
  )
  const layoutOf = (isTitle: boolean) => sent.find(({ layout }) => layout.includes('Heading1') === isTitle)?.layout

  let [body, content, ending, line, at] = ['', '', '', '', 0]
  for (const { kind, text } of pieces) {
    const isMoved = cut?.has(text.trim()) && put?.has(text.trim())
    const change = isMoved ? { ins: 'moveTo', del: 'moveFrom', same: '' }[kind] : kind
    const marked = (words: string) => {
      const xml = words && runs(words, change === 'del' ? 'w:delText' : 'w:t')
      return xml && kind !== 'same' ? `<w:${change} ${BY}>${xml}</w:${change}>` : xml
    }
    for (const part of text.split(/(\n)/)) {
      if (part === '\n') {
        const layout = kind === 'ins' ? layoutOf(titles.has(line)) : sent[at]?.layout
        const mark = kind === 'same' ? '' : `<w:rPr><w:${change} ${BY}/></w:rPr>`
        body += `<w:p w:rsidR="00A75511"><w:pPr>${layout}${mark}</w:pPr>${content}${ending}</w:p>`
        ;[content, ending, line] = ['', '', '']
        if (kind !== 'ins') content = sent[++at]?.pageBreak ?? ''
        continue
      }
      line += part
      const [before = '', word = '', after = ''] = kind === 'ins' ? [part] : part.split(COMMENTED)
      content += marked(before)
      if (!word) continue
      const id = numberIn(word)
      const end = `<w:commentRangeEnd w:id="${id}"/><w:r><w:commentReference w:id="${id}"/></w:r>`
      // Some comments are on all that follows in the paragraph.
      const isLong = id % 2 === 0
      if (isLong) ending += end
      content += `<w:commentRangeStart w:id="${id}"/>${marked(word)}${isLong ? '' : end}${marked(after)}`
    }
  }
  return document.replace(/(<w:body>).*(<w:sectPr>)/s, (_, start, end) => start + body + end)
}

/** Saves the exported file as the editor returns it, with the pages as in his `copy`. Returns the words of his comments. */
export async function writeWordCopy(exported: string, file: string, copy: readonly Node[]): Promise<string[]> {
  const entries = await readZip(readFileSync(exported), ZIP_LIMITS)
  const document = withTrackedChanges(String(entries.find(({ name }) => name === MAIN_PART)?.data), copy)
  const ids = [...document.matchAll(/<w:commentReference w:id="(\d+)"/g)].map(([, id]) => id)
  const comments = ids.map(
    (id) => `<w:comment w:id="${id}" w:author="Hugh"><w:p><w:r><w:t>Why c${id}</w:t></w:r></w:p></w:comment>`,
  )
  const changed = { [MAIN_PART]: document, 'word/comments.xml': `<w:comments>${comments.join('')}</w:comments>` }
  const others = entries.filter(({ name }) => !(name in changed))
  writeFileSync(
    file,
    await createZip([...others, ...Object.entries(changed).map(([name, xml]) => ({ name, data: Buffer.from(xml) }))]),
  )
  return ids.map((id) => `c${id}`)
}
