// Gives pages new names or places, with every record that names them, so that it may be cut off at any moment.
//
// The plan is written down first. Then all pages leave their names for temporary ones, and then all take their new
// names: so pages can trade names, and within each half no name is both left and taken, which lets a half be done
// again from its start. The next load finishes a plan that it finds.

import { lstat, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { fileNameOf, folderOf, inFolder, META_DIR } from '../../shared/book/folders'
import { isPageName, withoutMd } from '../../shared/book/names'
import { withoutPages, withPagesRenamed, withStatusOnly } from '../../shared/book/pageRecords'
import type { PageMove } from '../../shared/book/pages'
import { asList, asRecord, asText, parseJson } from '../../shared/values'
import { ifThere } from '../files/errorCode'
import { namesIn } from '../files/freeName'
import { realPathInside } from '../files/insideFolder'
import { recordText } from '../files/recordStore'
import { exists, renameToFree } from '../files/rename'
import { writeAtomic } from '../files/writeAtomic'
import { updateBookJson } from './bookJsonFile'
import { realPathInBook } from './bookPaths'
import { redirectWaiting } from './bookTurn'
import { followRename, followTranslation } from './followRecords'
import { carryPage } from './pageMemory'
import { freePageName, uniqueName } from './pageNames'
import { ownDir, ownDirIfThere } from './recordsFolder'
import { moveSnapshots } from './snapshots'

const PLAN_FILE = 'moves.json'

interface PlannedMove extends PageMove {
  /** The temporary name, beside `from`. */
  via: string
}

interface MovePlan {
  moves: PlannedMove[]
  /** The first half is done: the pages and their records have the temporary names. */
  parked: boolean
}

/** A page and the name it should get, without ".md", in its own folder unless another is given. */
export interface WantedName {
  file: string
  stem: string
  folder?: string
}

/** A plan that was found came with the book, so its paths are trusted no more than any. */
async function cleanPlan(root: string, value: unknown): Promise<MovePlan> {
  const stored = asRecord(value)
  const isPage = async (file: string) =>
    isPageName(fileNameOf(file)) && (await realPathInside(root, file)) !== undefined
  const moves: PlannedMove[] = []
  for (const move of asList(stored.moves).map(asRecord)) {
    const [from, via, to] = [asText(move.from), asText(move.via), asText(move.to)]
    if ((await Promise.all([from, via, to].map(isPage))).every(Boolean)) moves.push({ from, via, to })
  }
  return { moves, parked: stored.parked === true }
}

async function writePlan(root: string, plan: MovePlan): Promise<void> {
  await writeAtomic(join(await ownDir(root), PLAN_FILE), recordText(plan))
}

function removePlan(root: string): Promise<void> {
  return rm(join(root, META_DIR, PLAN_FILE), { force: true })
}

/** Moves the files that have not moved yet, and then all that is filed under their names but book.json. */
async function shift(root: string, plan: MovePlan, step: (move: PlannedMove) => PageMove): Promise<void> {
  for (const { from, to } of plan.moves.map(step)) {
    // A temporary name is the only one that nobody else takes, so it alone tells how far we have come.
    const isParking = plan.moves.some(({ via }) => via === to)
    if ((await exists(join(root, from))) && !(isParking && (await exists(join(root, to))))) {
      await renameToFree(join(root, from), join(root, to))
      carryPage(root, from, to)
      redirectWaiting(root, [{ from, to }])
    }
    await moveSnapshots(root, from, to)
  }
  await followRename(root, plan.moves.filter(staysInFolder).map(step))
  await followTranslation(root, plan.moves.map(step))
}

const staysInFolder = ({ from, to }: PageMove) => folderOf(from) === folderOf(to)
const toVia = ({ from, via }: PlannedMove) => ({ from, to: via })
const backFromVia = ({ from, via }: PlannedMove) => ({ from: via, to: from })
const onFromVia = ({ via, to }: PlannedMove) => ({ from: via, to })

/** Needs no room on the disk unless records have moved. Should it fail too, the plan stays for the next load. */
async function goBack(root: string, plan: MovePlan): Promise<void> {
  await shift(root, plan, backFromVia).then(
    () => removePlan(root),
    () => {},
  )
}

async function park(root: string, plan: MovePlan): Promise<void> {
  const renamed = plan.moves.map(toVia)
  // A page that another program deleted may have left marks under a name that is about to be taken.
  const stale = plan.moves.map(({ to }) => to)
  await shift(root, plan, toVia)
  await updateBookJson(root, (book) => withoutPages(withPagesRenamed(book, renamed), stale), { renamed, gone: stale })
}

/** Someone may have taken a new name since the plan was made. */
async function withFreeNames(root: string, plan: MovePlan): Promise<MovePlan> {
  const moves: PlannedMove[] = []
  for (const move of plan.moves) {
    const folder = folderOf(move.to)
    const isTaken = (await exists(join(root, move.via))) && (await exists(join(root, move.to)))
    if (!isTaken) moves.push(move)
    else {
      const promised = [...plan.moves, ...moves].map(({ to }) => fileNameOf(to))
      const taken = [...(await namesIn(join(root, folder))), ...promised]
      moves.push({ ...move, to: inFolder(folder, freePageName(taken, withoutMd(fileNameOf(move.to)), [], false)) })
    }
  }
  return { moves, parked: true }
}

/** Answers the moves as they were made. */
async function land(root: string, parked: MovePlan): Promise<PageMove[]> {
  const plan = await withFreeNames(root, parked)
  if (recordText(plan) !== recordText(parked)) await writePlan(root, plan)
  await shift(root, plan, onFromVia)
  const renamed = plan.moves.map(onFromVia)
  const leaving = plan.moves.filter((move) => !staysInFolder(move))
  await updateBookJson(
    root,
    (book) =>
      withPagesRenamed(
        withStatusOnly(
          book,
          leaving.map(({ via }) => via),
        ),
        renamed,
      ),
    {
      renamed,
      gone: leaving.map(({ to }) => to),
    },
  )
  await removePlan(root)
  return plan.moves.map(({ from, to }) => ({ from, to }))
}

async function planMoves(
  root: string,
  wanted: WantedName[],
  tempPrefix: string,
  classic: boolean,
): Promise<PlannedMove[]> {
  const moves: PlannedMove[] = []
  const namesOf = (files: string[], folder: string) => files.filter((file) => folderOf(file) === folder).map(fileNameOf)
  for (const [place, { file, stem, folder = folderOf(file) }] of wanted.entries()) {
    await lstat(await realPathInBook(root, file))
    const tempStem = `${tempPrefix}${place}-${withoutMd(fileNameOf(file))}`
    const via = inFolder(folderOf(file), await uniqueName(join(root, folderOf(file)), tempStem))
    const leaving = namesOf(
      wanted.map((page) => page.file),
      folder,
    )
    const staying = (await namesIn(join(root, folder))).filter((name) => !leaving.includes(name))
    const taken = [
      ...staying,
      ...namesOf(
        moves.map(({ to }) => to),
        folder,
      ),
    ]
    moves.push({ from: file, via, to: inFolder(folder, freePageName(taken, stem, [], classic)) })
  }
  return moves
}

/** Call inside `changePages`, with each page once. Answers what became of the pages, in the order asked for. */
export async function moveFiles(
  root: string,
  wanted: WantedName[],
  { tempPrefix = '~renaming-', classic = false } = {},
): Promise<PageMove[]> {
  if (wanted.length === 0) return []
  const plan = { moves: await planMoves(root, wanted, tempPrefix, classic), parked: false }
  await writePlan(root, plan)
  try {
    await park(root, plan)
  } catch (failure) {
    // book.json, which is written last, still has the old names.
    await goBack(root, plan)
    throw failure
  }
  return land(root, plan)
}

export function hasUnfinishedMoves(root: string): Promise<boolean> {
  return exists(join(root, META_DIR, PLAN_FILE)).catch(() => false)
}

/** Call while nobody else changes the book's pages. */
export async function finishMoves(root: string): Promise<void> {
  const folder = await ownDirIfThere(root)
  const text = folder && (await ifThere(readFile(join(folder, PLAN_FILE), 'utf8')))
  if (text === undefined) return
  const plan = await cleanPlan(root, parseJson(text))
  if (!plan.parked) await park(root, plan)
  await land(root, plan)
}
