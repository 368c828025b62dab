// A .docx as a package: its parts, and the relationships by which they find each other.

import { posix } from 'node:path'
import { errorText, refuse } from '../../shared/errors'
import { decoded } from '../../shared/values'
import { readZip, TOO_LARGE } from '../archive/readZip'
import { decodeText } from '../files/decodeText'
import { XmlScanner } from './xml'

export interface WordFile {
  /** The XML of the main part. */
  document: string
  title: string
  /** The XML of the part that the document refers to by this kind, such as "styles". Empty when there is none. */
  related(kind: string): string
  /** The same for kinds of which there are several, such as "header". */
  allRelated(...kinds: string[]): string[]
  /** The entry that the document refers to by this id. Undefined for a link to somewhere outside the file. */
  embedded(id: string): { name: string; data: Buffer } | undefined
}

interface Relationship {
  id: string
  kind: string
  /** The name of an entry. */
  target: string
}

const LIMITS = { entries: 5000, bytes: 200 * 1024 ** 2 }
const UNREADABLE = 'This Word file could not be opened. Save it again from Word as a .docx and try once more.'

const TOO_MUCH =
  'This Word file holds more than 200 MB, which is too much to read at once. Make its pictures smaller in Word (Picture Format > Compress Pictures), or save it as several files and choose them together.'

/** A file with a password is wrapped in the container of Word's older format. */
const OLD_CONTAINER = 'd0cf11e0'
const HAS_PASSWORD = ' If it asks for a password, take that off first (File > Info > Protect Document).'

function relationships(text: string, folder: string): Relationship[] {
  const xml = new XmlScanner(text)
  const found: Relationship[] = []
  for (const name of xml.inside()) {
    if (name !== 'Relationship' || xml.attr('TargetMode') === 'External') continue
    const [id, target] = [xml.attr('Id'), xml.attr('Target')]
    const kind = posix.basename(xml.attr('Type') ?? '')
    if (id && target) found.push({ id, kind, target: posix.resolve('/', folder, target).slice(1) })
  }
  return found
}

function titleIn(properties: string): string {
  const xml = new XmlScanner(properties)
  for (const name of xml.inside()) if (name === 'dc:title') return xml.text().trim()
  return ''
}

export async function openWordFile(bytes: Uint8Array): Promise<WordFile> {
  const isOld = Buffer.from(bytes.subarray(0, 4)).toString('hex') === OLD_CONTAINER
  const entries = await readZip(bytes, LIMITS).catch((failure) =>
    refuse(errorText(failure) === TOO_LARGE ? TOO_MUCH : UNREADABLE + (isOld ? HAS_PASSWORD : '')),
  )
  // The names of parts are addresses, and their letter case does not count.
  const keyOf = (name: string) => decoded(name).replaceAll('\\', '/').toLowerCase()
  const byName = new Map(entries.map((entry) => [keyOf(entry.name), entry]))
  const read = (name: string) => decodeText(byName.get(keyOf(name))?.data ?? new Uint8Array())
  const targetOf = (list: Relationship[], kind: string) => list.find((one) => one.kind === kind)?.target

  // Word in a browser does not call the main part document.xml.
  const main = targetOf(relationships(read('_rels/.rels'), ''), 'officeDocument') ?? 'word/document.xml'
  const document = read(main)
  if (!/wordprocessingml|<w:/.test(document.slice(0, 8000)))
    refuse('This file does not look like a Word document (.docx).')
  const { dir, base } = posix.parse(main)
  const related = relationships(read(posix.join(dir, '_rels', `${base}.rels`)), dir)
  const byId = new Map(related.map(({ id, target }) => [id, byName.get(keyOf(target))]))
  return {
    document,
    title: titleIn(read('docProps/core.xml')),
    related: (kind) => read(targetOf(related, kind) ?? `word/${kind}.xml`),
    allRelated: (...kinds) =>
      [...new Set(related.flatMap(({ kind, target }) => (kinds.includes(kind) ? keyOf(target) : [])))].map(read),
    embedded: (id) => byId.get(id),
  }
}
