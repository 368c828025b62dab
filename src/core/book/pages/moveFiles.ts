// Renames or moves pages, with every record that names them, in a way that survives a crash at any point. The plan is
// written first. Phase one gives every page a temporary name, phase two its new name: so pages can swap names, and each
// phase can be replayed from its start. The next load finishes any plan that it finds.

import { join } from 'node:path'
import { folderOf } from '../../../shared/book/folders'
import { withoutPages, withPagesRenamed, withStatusOnly } from '../../../shared/book/pages/pageRecords'
import type { PageMove } from '../../../shared/book/pages/pages'
import { errorCode } from '../../files/errorCode'
import { exists } from '../../files/exists'
import { renameToFree } from '../../files/rename'
import { redirectWaiting } from '../bookTurn'
import { updateBookJson } from '../settings/bookJsonFile'
import { followArrival, followRename, followReviews, followTranslation, forgetDeleted } from './followRecords'
import {
  type Naming,
  type PlannedMove,
  planMoves,
  readPlan,
  removePlan,
  setPlanAside,
  type WantedName,
  withFreeNames,
  writePlan,
} from './movePlan'
import { carryPage } from './pageMemory'
import { moveSnapshots } from './snapshots'

const toTemp = ({ from, via }: PlannedMove): PageMove => ({ from, to: via })
const backFromTemp = ({ from, via }: PlannedMove): PageMove => ({ from: via, to: from })
const onFromTemp = ({ via, to }: PlannedMove): PageMove => ({ from: via, to })
const staysInFolder = ({ from, to }: PageMove) => folderOf(from) === folderOf(to)

/** Moves the files that have not moved yet, and every record keyed by their names except book.json. */
async function shift(root: string, moves: PlannedMove[], step: (move: PlannedMove) => PageMove): Promise<void> {
  for (const move of moves) {
    const { from, to } = step(move)
    // Temporary names are unique, so their existence tells how far an interrupted run got.
    const isParked = await exists(join(root, move.via))
    if (to === move.via ? !isParked && (await exists(join(root, from))) : isParked) {
      await renameToFree(join(root, from), join(root, to))
      carryPage(root, from, to)
      redirectWaiting(root, { from, to })
    }
    await moveSnapshots(root, from, to)
  }
  await followRename(root, moves.filter(staysInFolder).map(step))
  await followArrival(root, moves.map(step))
  await followTranslation(root, moves.map(step))
  await followReviews(root, moves.map(step))
}

async function park(root: string, moves: PlannedMove[]): Promise<void> {
  await shift(root, moves, toTemp)
  const renamed = moves.map(toTemp)
  const gone = moves.map(({ to }) => to)
  await forgetDeleted(root, gone)
  await updateBookJson(root, (book) => withoutPages(withPagesRenamed(book, renamed), gone), { renamed, gone })
}

async function goBack(root: string, moves: PlannedMove[]): Promise<void> {
  await shift(root, moves, backFromTemp)
  await removePlan(root)
}

/** Returns the moves as they were made, which may differ from the plan. */
async function takeNewNames(root: string, parked: PlannedMove[]): Promise<PageMove[]> {
  const moves = await withFreeNames(root, parked)
  await writePlan(root, { moves, parked: true })
  await shift(root, moves, onFromTemp)
  const renamed = moves.map(onFromTemp)
  const leaving = moves.filter((move) => !staysInFolder(move))
  const [leavingTemps, gone] = [leaving.map(({ via }) => via), leaving.map(({ to }) => to)]
  await updateBookJson(root, (book) => withPagesRenamed(withStatusOnly(book, leavingTemps), renamed), { renamed, gone })
  await removePlan(root)
  return moves.map(({ from, to }) => ({ from, to }))
}

/** A page that cannot enter its new folder moves back. Otherwise the plan would stay and block every operation. */
async function land(root: string, parked: PlannedMove[]): Promise<PageMove[]> {
  try {
    return await takeNewNames(root, parked)
  } catch (failure) {
    const stranded: PlannedMove[] = []
    for (const move of parked) if (!staysInFolder(move) && (await exists(join(root, move.via)))) stranded.push(move)
    const homeward = parked.map((move) => (stranded.includes(move) ? { ...move, to: move.from } : move))
    if (stranded.length > 0) await takeNewNames(root, homeward).catch(() => {})
    throw failure
  }
}

/** Call inside `changePages`, naming each page once. Returns the moves that were made. */
export async function moveFiles(root: string, wanted: WantedName[], naming: Naming = {}): Promise<PageMove[]> {
  if (wanted.length === 0) return []
  const moves = await planMoves(root, wanted, naming)
  await writePlan(root, { moves, parked: false })
  try {
    await park(root, moves)
  } catch (failure) {
    // book.json is written last, so it still has the old names. If there is no way back, the plan stays.
    await goBack(root, moves).catch(() => {})
    throw failure
  }
  return land(root, moves)
}

/** What a plan meets that names no possible files. Any other failure may pass. */
const SENSELESS = ['ENOENT', 'ENOTDIR', 'ENAMETOOLONG']

/** Call with the book's lock held. */
export async function finishMoves(root: string): Promise<void> {
  try {
    const plan = await readPlan(root)
    if (!plan) return
    if (!plan.parked) await park(root, plan.moves)
    await land(root, plan.moves)
  } catch (failure) {
    if (!SENSELESS.includes(errorCode(failure) ?? '')) throw failure
    // It would block every page operation.
    await setPlanAside(root)
  }
}
