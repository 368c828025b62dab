import { EpubCheck } from '@likecoin/epubcheck-ts'
import { readZip } from '../../src/core/archive/readZip'

/** The entries of an e-book as text, in their order, without "OEBPS/" before their names. */
export async function readEpub(data: Uint8Array): Promise<Record<string, string>> {
  const entries = await readZip(data)
  return Object.fromEntries(entries.map(({ name, data }) => [name.replace('OEBPS/', ''), data.toString()]))
}

/** The validator's errors and warnings. */
export async function epubFaults(data: Uint8Array): Promise<string[]> {
  const { messages } = await EpubCheck.validate(data)
  return messages
    .filter(({ severity }) => severity !== 'info' && severity !== 'usage')
    .map(({ id, message, location }) => `${id} ${location?.path}: ${message}`)
}
