import type { UpdateLog, UpdateReport, Updater } from '../../desktop/updater'
import { errorText } from '../../shared/errors'
import type { UpdatePhase, UpdatesState } from '../../shared/updates/state'
import { readLastCheck } from './lastCheck'
import { makeSchedule, type Schedule } from './schedule'

/** In place of an identifier of this computer, which the feed has no need to learn. */
const HEADERS = { 'x-user-staging-id': 'none' }
const BUSY: UpdatePhase[] = ['checking', 'downloading', 'ready']
const IDLE = { phase: 'idle', version: undefined, percent: undefined } as const

/** The update client, with the schedule by which it is asked. */
export interface RunningClient {
  schedule: Schedule
  /** Never throws. The reason is for the log. */
  check(reason: string): Promise<void>
}

interface Tools {
  updater: Updater
  dataFolder: string
  log: UpdateLog
  state(): UpdatesState
  tell(changes: Partial<UpdatesState>): void
}

function changesFor(report: UpdateReport): Partial<UpdatesState> {
  switch (report.kind) {
    case 'checking':
      return { phase: 'checking' }
    case 'none':
    case 'error':
      return IDLE
    case 'available':
      return { phase: 'downloading', version: report.version, percent: 0 }
    case 'progress':
      return { phase: 'downloading', percent: Math.floor(report.percent) }
    case 'downloaded':
      return { phase: 'ready', percent: 100 }
  }
}

export async function runClient(
  feed: string,
  { updater, dataFolder, log, state, tell }: Tools,
): Promise<RunningClient> {
  const lastCheck = await readLastCheck(dataFolder, log)
  const client = await updater.loadClient({ feed, headers: HEADERS, log, onReport })
  const schedule = makeSchedule(lastCheck.time, check)
  /** The phase follows the client's reports, and so comes too late to keep two checks apart. */
  let asking = false

  function tellUnlessReady(changes: Partial<UpdatesState>): void {
    if (state().phase !== 'ready') tell(changes)
  }

  function onReport(report: UpdateReport): void {
    if (report.kind === 'error') log.error(report.failure)
    if (report.kind === 'downloaded') log.info(`ready: ${state().version ?? '(version not told)'}`)
    tellUnlessReady(changesFor(report))
  }

  async function check(reason: string): Promise<void> {
    if (asking || !state().auto || BUSY.includes(state().phase)) return
    asking = true
    log.info(`checking (${reason})`)
    try {
      // Noted first: a check that fails counts too, or a feed that is down would be asked all night.
      await lastCheck.note(Date.now())
      await client.check()
    } catch (failure) {
      log.warn(`check failed: ${errorText(failure)}`)
      tellUnlessReady(IDLE)
    }
    asking = false
  }

  try {
    updater.onWake(schedule.wake)
  } catch (failure) {
    log.warn(failure)
  }
  return { schedule, check }
}
