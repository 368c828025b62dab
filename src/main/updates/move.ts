import { lstat, mkdir } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { ifThere } from '../../core/files/errorCode'
import type { UpdateLog, Updater } from '../../desktop/updater'
import { errorText } from '../../shared/errors'
import { APPLICATIONS, bundleOf, moveQuestion, moveTarget, type Place, runningFrom } from '../../shared/updates/place'
import { answerWithin } from '../answerWithin'
import type { Host } from '../host'

const WINDOW_WAIT_MS = 60_000
const BUTTONS = ['Move to Applications', 'Not Now']

/** The running bundle, and its way into an Applications folder. */
export interface Mover {
  readonly bundle: string
  readonly from: Place
  askToMove(): Promise<void>
  /** Returns the sentence that says why it was not moved. */
  moveToApplications(): Promise<string | null>
}

export function makeMover(host: Host, updater: Updater, log: UpdateLog): Mover {
  const { shell } = host
  const { home } = host.env.paths
  const bundle = bundleOf(updater.executable)
  const from = runningFrom(bundle, home)
  const windowShown = new Promise<void>((resolve) => host.window.onShown(resolve))
  /** Cached after a success: a second move would trash the first one's result, or find the bundle gone. */
  let moving: Promise<string | undefined> | undefined

  /** Returns the bundle's new path, or nothing when the password was not given. */
  async function move(): Promise<string | undefined> {
    const writable = await updater.canWrite(APPLICATIONS)
    const folder = moveTarget(writable, home)
    const destination = join(folder, basename(bundle))
    log.info(`move to Applications: ${bundle} -> ${folder}`)
    if (writable) return (await updater.moveToApplications()) ? destination : undefined
    await mkdir(folder, { recursive: true })
    if (await ifThere(lstat(destination))) await shell.trash(destination)
    await updater.copyBundle(bundle, destination)
    return destination
  }

  async function moveToApplications(): Promise<string | null> {
    if (!bundle || from === 'applications') return null
    let moved: string | undefined
    try {
      moving ??= move()
      moved = await moving
      if (!moved) return 'Folvane was not moved (the password was not given).'
      restart(host, updater, join(moved, 'Contents', 'MacOS', basename(updater.executable)))
      return null
    } catch (failure) {
      log.error(failure)
      return `Folvane could not be moved: ${errorText(failure)}. Drag it into Applications in the Finder instead.`
    } finally {
      if (!moved) moving = undefined
    }
  }

  async function askToMove(): Promise<void> {
    const question = moveQuestion(from, bundle)
    if (!question) return
    await answerWithin(WINDOW_WAIT_MS, windowShown)
    const buttons = { buttons: BUTTONS, defaultButton: 0, cancelButton: 1 }
    const { button } = await shell.showBox({ kind: 'question', ...question, ...buttons }, host.window.get())
    log.info(`asked to move (${bundle}): ${BUTTONS[button]}`)
    const problem = button === 0 && (await moveToApplications())
    if (problem) await shell.showBox({ kind: 'warning', message: problem, buttons: ['OK'] })
  }

  return { bundle, from, askToMove, moveToApplications }
}

/** An ordinary quit, so the page saves first. If the author keeps the window open, a later quit is only a quit. */
export function restart(host: Host, updater: Updater, executable = updater.executable): void {
  updater.runAfterQuit(executable)
  host.quit(() => updater.runAfterQuit(undefined))
}
