// Work on many pages is written down before it begins, so that `finishWork` can end what a crash has cut off.

import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { META_DIR } from '../../shared/book/folders'
import type { TypedForm } from '../../shared/book/numbering/typedNumbers'
import { asList, asRecord, asTextList, asTexts } from '../../shared/values'
import { recordText } from '../files/recordStore'
import { peekRecord, replaceRecord } from './recordsFolder'

const FILE = 'unfinished.json'

/** The book begins to number its chapters, and these lose the numbers that were typed. */
export interface Unnumbering {
  is: 'unnumbering'
  /** By its file, the digest of each text as it was. */
  chapters: Record<string, string>
  /** The files of those that will take no number. */
  unnumbered: string[]
  form: TypedForm
}

/** What a folder of pages still needs to be the book that its author asked for. */
export interface SettingUp {
  is: 'setting up'
  /** The chapters had an order of their own. */
  ordered: boolean
  /** As they were asked for. */
  pages: unknown[]
  meta: unknown
  /** The book is to number its chapters. */
  numbers: boolean
  /** By its file, the text of each chapter as the clean-up leaves it, and the digest of the text before. */
  cleaned: Record<string, string>
  digests: Record<string, string>
}

export type LongWork = { is: 'renumbering' } | { is: 'titling' } | Unnumbering | SettingUp

/** After an error, which the author is told, nothing is left to finish. */
export async function writtenDown<T>(root: string, task: LongWork, work: () => Promise<T>): Promise<T> {
  await replaceRecord(root, FILE, recordText(task))
  try {
    return await work()
  } finally {
    await rm(join(root, META_DIR, FILE), { force: true }).catch(() => {})
  }
}

export async function unfinishedWork(root: string): Promise<LongWork | undefined> {
  const { is, ...task } = asRecord(await peekRecord(root, FILE))
  if (is === 'renumbering' || is === 'titling') return { is }
  if (is === 'unnumbering') {
    const { roman, word, spelled } = asRecord(task.form)
    const form = { roman: roman === true, word: word === true, spelled: spelled === true }
    return { is, chapters: asTexts(task.chapters), unnumbered: asTextList(task.unnumbered), form }
  }
  if (is === 'setting up') {
    const { meta, ordered, numbers } = task
    const clean = { cleaned: asTexts(task.cleaned), digests: asTexts(task.digests) }
    return { is, ordered: ordered === true, pages: asList(task.pages), meta, numbers: numbers === true, ...clean }
  }
  return undefined
}
