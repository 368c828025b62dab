// The journal of a rename. It stays in the records folder until the rename is complete.

import { lstat, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { fileNameOf, folderOf, inFolder, META_DIR } from '../../../shared/book/folders'
import { isMd, withoutMd } from '../../../shared/book/names'
import type { PageMove } from '../../../shared/book/pages/pages'
import { Refusal } from '../../../shared/errors'
import { asList, asRecord, asText } from '../../../shared/values'
import { exists } from '../../files/exists'
import { namesIn } from '../../files/freeName'
import { realPathInside } from '../../files/insideFolder'
import { readRecordFile } from '../../files/readPlainFile'
import { parseRecord, recordText } from '../../files/recordStore'
import { renameOver } from '../../files/rename'
import { writeAtomic } from '../../files/writeAtomic'
import { realPathInBook } from '../bookPaths'
import { ownDir, ownDirIfThere } from '../recordsFolder'
import { pageNameGiver } from './pageNames'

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

/** Returns a function that hands out free paths. It lists each folder once, as it is when `leaving` have left it. */
function pathGiver(root: string, leaving: string[], arriving: string[], classic?: boolean) {
  const left = new Set(leaving)
  const givers = new Map<string, (stem: string) => string>()
  async function giverFor(folder: string) {
    const staying = (await namesIn(join(root, folder))).filter((name) => !left.has(inFolder(folder, name)))
    return pageNameGiver([...staying, ...arriving.filter((file) => folderOf(file) === folder).map(fileNameOf)], classic)
  }
  return async (folder: string, stem: string): Promise<string> => {
    const give = givers.get(folder) ?? (await giverFor(folder))
    givers.set(folder, give)
    return inFolder(folder, give(stem))
  }
}

/** Fails when a page is not there. */
export async function planMoves(root: string, wanted: WantedName[], naming: Naming): Promise<PlannedMove[]> {
  const { tempPrefix = '~renaming-', classic } = naming
  const leaving = wanted.map(({ file }) => file)
  const [tempPath, newPath] = [pathGiver(root, [], []), pathGiver(root, leaving, [], classic)]
  const moves: PlannedMove[] = []
  for (const [place, { file, stem, folder = folderOf(file) }] of wanted.entries()) {
    await lstat(await realPathInBook(root, file))
    const via = await tempPath(folderOf(file), `${tempPrefix}${place}-${withoutMd(fileNameOf(file))}`)
    moves.push({ from: file, via, to: await newPath(folder, stem) })
  }
  return moves
}

/** Someone may have taken a new name since the plan was made; the parked page then gets the next free one. */
export async function withFreeNames(root: string, planned: PlannedMove[]): Promise<PlannedMove[]> {
  const arriving = planned.map(({ to }) => to)
  const freePath = pathGiver(root, [], arriving)
  const moves: PlannedMove[] = []
  for (const move of planned) {
    const isTaken = (await exists(join(root, move.to))) && (await exists(join(root, move.via)))
    moves.push(isTaken ? { ...move, to: await freePath(folderOf(move.to), withoutMd(fileNameOf(move.to))) } : move)
  }
  return moves
}

export async function writePlan(root: string, plan: MovePlan): Promise<void> {
  await writeAtomic(join(await ownDir(root), PLAN_FILE), recordText(plan))
}

export function removePlan(root: string): Promise<void> {
  return rm(join(root, META_DIR, PLAN_FILE), { force: true })
}

export function setPlanAside(root: string): Promise<void> {
  const path = join(root, META_DIR, PLAN_FILE)
  return renameOver(path, `${path}.unreadable-${Date.now()}`)
}

export function hasPlan(root: string): Promise<boolean> {
  return exists(join(root, META_DIR, PLAN_FILE)).catch(() => false)
}

/** The plan comes with the book, so its paths are untrusted. */
export async function readPlan(root: string): Promise<MovePlan | undefined> {
  const folder = await ownDirIfThere(root)
  const bytes =
    folder &&
    (await readRecordFile(root, join(folder, PLAN_FILE)).catch((failure) =>
      // A folder or a link in its place
      failure instanceof Refusal ? setPlanAside(root) : Promise.reject(failure),
    ))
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
