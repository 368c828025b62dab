// The update client and the bundle's moves as a script: nothing is downloaded, and nothing runs.

import { mkdir } from 'node:fs/promises'
import type { UpdateClient, UpdateClientOptions, UpdateReport, Updater } from '../../src/desktop/updater'
import { tempFolder } from './tempFolder'

/**
 * A test sets the script fields, sends events with `report` and `wake`, and reads back from the
 * counters and lists what was asked of it.
 */
export class ScriptedUpdater implements Updater {
  readonly executable: string
  readonly resourcesFolder: string
  /** What each client was loaded with. */
  readonly loads: UpdateClientOptions[] = []
  checks = 0
  moves = 0
  readonly copies: { bundle: string; destination: string }[] = []
  afterQuit?: string
  private readonly wakers: (() => void)[] = []

  /** Scripts. A promise keeps the step waiting until the test settles it. */
  loading?: Promise<void>
  /**
   * This goes through `report`, so the result reaches every client loaded so far, not just the one
   * that asked.
   */
  answerCheck = async () => this.report({ kind: 'none' })
  answerMove = async () => true
  applicationsWritable = true

  constructor(bundle: string, feed: string) {
    this.executable = `${bundle}/Contents/MacOS/Folvane Penmark`
    this.resourcesFolder = tempFolder({ 'app-update.yml': `provider: generic\nurl: ${feed}\n` })
  }

  report(...reports: UpdateReport[]): void {
    // With two reports and two loads, both followers get the first report before either gets the
    // second.
    for (const report of reports) for (const { onReport } of this.loads) onReport(report)
  }

  wake(): void {
    for (const waker of this.wakers) waker()
  }

  async loadClient(options: UpdateClientOptions): Promise<UpdateClient> {
    // Recorded before the wait, so a test can see the load, and report to it, while `loading` is
    // still pending.
    this.loads.push(options)
    await this.loading
    return {
      check: () => {
        this.checks++
        this.report({ kind: 'checking' })
        return this.answerCheck()
      },
    }
  }

  runAfterQuit(executable: string | undefined) {
    this.afterQuit = executable
  }

  moveToApplications() {
    this.moves++
    return this.answerMove()
  }

  async copyBundle(bundle: string, destination: string) {
    // Not recursive: an existing destination or a missing parent rejects here, and the copy is
    // then not recorded.
    await mkdir(destination)
    this.copies.push({ bundle, destination })
  }

  onWake = (follower: () => void) => void this.wakers.push(follower)
  canWrite = async () => this.applicationsWritable
}
