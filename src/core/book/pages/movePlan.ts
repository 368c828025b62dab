// The journal of a rename. It stays in the records folder until the rename is complete.

import { lstat, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { fileNameOf, folderOf, inFolder, META_DIR } from '../../../shared/book/folders'
import { isMd, withoutMd } from '../../../shared/book/names'
import type { PageMove } from '../../../shared/book/pages/pages'
import { asList, asRecord, asText } from '../../../shared/values'
import { namesIn } from '../../files/freeName'
import { realPathInside } from '../../files/insideFolder'
import { readRecordFile } from '../../files/readPlainFile'
import { parseRecord, recordText } from '../../files/recordStore'
import { exists } from '../../files/rename'
import { writeAtomic } from '../../files/writeAtomic'
import { realPathInBook } from '../bookPaths'
import { ownDir, ownDirIfThere } from '../recordsFolder'
import { freePageName, uniqueName } from './pageNames'

const PLAN_FILE = 'moves.json'

export interface PlannedMove extends PageMove {
  /** The temporary name, beside `from`. */
  via: string
}

export interface MovePlan {
  moves: PlannedMove[]
  /** Phase one is done: the pages and their records have the temporary names. */
  parked: boolean
}

/** A page and the name it should get, without ".md", in its own folder unless another is given. */
export interface WantedName {
  file: string
  stem: string
  folder?: string
}

export interface Naming {
  tempPrefix?: string
  /** New names take underscores where the folder's pages have them. */
  classic?: boolean
}

function namesWithin(folder: string, files: string[]): string[] {
  return files.filter((file) => folderOf(file) === folder).map(fileNameOf)
}

/** The entries of a folder once the pages `leaving` have left it and the moves have arrived. */
async function entriesAfter(root: string, folder: string, leaving: string[], moves: PageMove[]): Promise<string[]> {
  const left = namesWithin(folder, leaving)
  const staying = (await namesIn(join(root, folder))).filter((name) => !left.includes(name))
  const arriving = moves.map(({ to }) => to)
  return [...staying, ...namesWithin(folder, arriving)]
}

/** Fails when a page is not there. */
export async function planMoves(root: string, wanted: WantedName[], naming: Naming): Promise<PlannedMove[]> {
  const { tempPrefix = '~renaming-', classic } = naming
  const leaving = wanted.map(({ file }) => file)
  const moves: PlannedMove[] = []
  for (const [place, { file, stem, folder = folderOf(file) }] of wanted.entries()) {
    await lstat(await realPathInBook(root, file))
    const temp = await uniqueName(join(root, folderOf(file)), `${tempPrefix}${place}-${withoutMd(fileNameOf(file))}`)
    const name = freePageName(await entriesAfter(root, folder, leaving, moves), stem, classic)
    moves.push({ from: file, via: inFolder(folderOf(file), temp), to: inFolder(folder, name) })
  }
  return moves
}

/** Someone may have taken a new name since the plan was made; the parked page then gets the next free one. */
export async function withFreeNames(root: string, planned: PlannedMove[]): Promise<PlannedMove[]> {
  const moves = [...planned]
  for (const [place, move] of planned.entries()) {
    if (!(await exists(join(root, move.via))) || !(await exists(join(root, move.to)))) continue
    const folder = folderOf(move.to)
    const name = freePageName(await entriesAfter(root, folder, [], moves), withoutMd(fileNameOf(move.to)))
    moves[place] = { ...move, to: inFolder(folder, name) }
  }
  return moves
}

export async function writePlan(root: string, plan: MovePlan): Promise<void> {
  await writeAtomic(join(await ownDir(root), PLAN_FILE), recordText(plan))
}

export function removePlan(root: string): Promise<void> {
  return rm(join(root, META_DIR, PLAN_FILE), { force: true })
}

export function hasPlan(root: string): Promise<boolean> {
  return exists(join(root, META_DIR, PLAN_FILE)).catch(() => false)
}

/** The plan comes with the book, so its paths are untrusted. */
export async function readPlan(root: string): Promise<MovePlan | undefined> {
  const folder = await ownDirIfThere(root)
  const bytes = folder && (await readRecordFile(root, join(folder, PLAN_FILE)))
  if (!bytes) return undefined
  const stored = asRecord(parseRecord(bytes))
  const isPage = async (file: string) => isMd(fileNameOf(file)) && (await realPathInside(root, file))
  const moves: PlannedMove[] = []
  for (const move of asList(stored.moves).map(asRecord)) {
    const [from, via, to] = [asText(move.from), asText(move.via), asText(move.to)]
    if ((await Promise.all([from, via, to].map(isPage))).every(Boolean)) moves.push({ from, via, to })
  }
  return { moves, parked: stored.parked === true }
}
