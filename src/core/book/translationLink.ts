// The record that ties a translation to its original: its seal, and the pages that a reviewer has checked.
import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { mkdir, realpath, writeFile } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join } from 'node:path'
import { fileAfter } from '../../shared/book/pages/pageRecords'
import type { PageMove } from '../../shared/book/pages/pages'
import type { ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import { cleanTranslationLink, TRANSLATION_FILE, type TranslationLink } from '../../shared/translation/link'
import { cleanLine } from '../../shared/values'
import { readPlainFile } from '../files/readPlainFile'
import { amendRecord } from '../files/recordStore'
import { changePage, changePages } from './loadProject'
import { ownDir, peekRecord } from './recordsFolder'

const KEY_FILE = 'translation-key'

/** This installation's first, then those of the other kinds of build. */
let keyDirs: string[] = []

/** Called once at start-up. Until then no link is sealed, and none counts as sealed. */
export function setTranslationKeyDirs(own: string, others: string[] = []): void {
  keyDirs = [own, ...others.filter((folder) => isAbsolute(folder))]
}

export async function readLink(root: string): Promise<TranslationLink | undefined> {
  return cleanTranslationLink(await peekRecord(root, TRANSLATION_FILE))
}

/** Call it under the pages' lock: the connector's renames rewrite the link too. */
async function amendLink(root: string, change: (link: TranslationLink) => TranslationLink): Promise<void> {
  await amendRecord(join(await ownDir(root), TRANSLATION_FILE), (stored) => {
    const link = cleanTranslationLink(stored)
    return link && cleanTranslationLink(change(link))
  })
}

async function signature(keyDir: string, { version, of, language, madeAt }: TranslationLink) {
  const stored = await readPlainFile(join(keyDir, KEY_FILE), 1024).catch(() => '')
  const key = Buffer.from(stored.toString().trim(), 'hex')
  if (key.length !== 32) return undefined
  return createHmac('sha256', key)
    .update(JSON.stringify([version, of.folder, of.id, language, madeAt]))
    .digest()
}

/** Makes the installation's key when there is none. Undefined when that fails. */
export async function sealOf(link: TranslationLink): Promise<string | undefined> {
  const [own] = keyDirs
  if (!own) return undefined
  await mkdir(own, { recursive: true })
    .then(() => writeFile(join(own, KEY_FILE), randomBytes(32).toString('hex'), { flag: 'wx', mode: 0o600 }))
    .catch(() => {})
  return (await signature(own, link))?.toString('hex')
}

/** A stranger's book could bring a link that names any folder of this computer. It cannot bring the seal. */
export async function sealed(link: TranslationLink): Promise<boolean> {
  if (!link.seal) return false
  for (const keyDir of keyDirs) {
    const expected = await signature(keyDir, link)
    if (expected && timingSafeEqual(expected, Buffer.from(link.seal, 'hex'))) return true
  }
  return false
}

/** The connector names an original by its real path. */
async function namesFolder({ of }: TranslationLink, folder: string): Promise<boolean> {
  return of.folder === folder || of.folder === join(await realpath(dirname(folder)), basename(folder))
}

/** For the translation in `root`, when pages of the book in `original` were renamed. */
export async function followOriginalPages(root: string, original: string, moves: readonly PageMove[]): Promise<void> {
  const link = await readLink(root)
  const sources = new Set(Object.values(link?.pages ?? {}))
  if (!link || !moves.some(({ from }) => sources.has(from)) || !(await namesFolder(link, original))) return
  const follow = ([page, source]: [string, string]) => [page, fileAfter(moves, source)]
  await changePages(root, () =>
    amendLink(root, (link) => ({ ...link, pages: Object.fromEntries(Object.entries(link.pages).map(follow)) })),
  )
}

/**
 * Points the translation in `root` at its original's new folder, which lies beside the old one. Does nothing unless its
 * link names the old folder and is sealed: sealing any other would vouch for a stranger's link.
 */
export async function followOriginal(root: string, from: string, to: string): Promise<void> {
  const link = await readLink(root)
  if (!link || !(await namesFolder(link, from)) || !(await sealed(link))) return
  const of = { ...link.of, folder: to }
  const seal = await sealOf({ ...link, of })
  if (!seal) return
  await changePages(root, () => amendLink(root, (link) => ({ ...link, of, seal })))
}

function changeMarks(root: string, change: (link: TranslationLink) => TranslationLink['checked']): Promise<void> {
  return amendLink(root, (link) => ({ ...link, checked: change(link) }))
}

export async function setChecked(project: ProjectRecord, page: string, on: unknown, by: unknown): Promise<void> {
  if (!project.translation) refuse('This book is not a translation.')
  await changePage(project.folder, page, ({ folder }, file) =>
    changeMarks(folder, ({ pages, checked }) => {
      if (!Object.hasOwn(pages, file)) refuse('Only a page that came from the original can be marked Checked.')
      const { [file]: _, ...others } = checked ?? {}
      return on === true ? { ...others, [file]: { by: cleanLine(by, 200) || 'Reviewer', at: Date.now() } } : others
    }),
  )
}

interface SentMark {
  page: string
  at: number
}

export async function checkedForReview({ folder, handoff }: ProjectRecord): Promise<SentMark[]> {
  const link = handoff && (await readLink(folder))
  return Object.entries(link?.checked ?? {}).map(([page, { at }]) => ({ page, at }))
}

/** Takes over the marks that came back with a review, and returns how many were of pages that have an original. */
export async function recordChecked(root: string, marks: SentMark[], by: string): Promise<number> {
  if (marks.length === 0 || !(await readLink(root))) return 0
  const name = cleanLine(by, 200) || 'Your reviewer'
  let count = 0
  await changePages(root, () =>
    changeMarks(root, ({ pages, checked }) => {
      const known = marks.filter(({ page }) => Object.hasOwn(pages, page))
      count = known.length
      const added = known.map(({ page, at }) => [page, { by: name, at: Math.min(at, Date.now()) }])
      return { ...checked, ...Object.fromEntries(added) }
    }),
  )
  return count
}
