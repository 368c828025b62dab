import type { Api } from '../../../shared/channels/mainWindow'
import { errorText } from '../../../shared/errors'

export type FlushResult = { ok: true } | { ok: false; error: string }

/** Waits until its editor's work is saved, and fails with a sentence when it cannot be. */
type Flush = () => Promise<void>

/** Which of the window's editors hold unsaved work. While any does, the main process holds back a close. */
export class UnsavedWork {
  private readonly unsaved = new Set<string>()
  private readonly flushes = new Map<string, Flush>()

  constructor(private readonly api: Pick<Api, 'setDirty'>) {}

  markUnsaved(key: string, dirty: boolean): void {
    if (dirty) this.unsaved.add(key)
    else this.unsaved.delete(key)
    this.api.setDirty(this.unsaved.size > 0)
  }

  /** Answers the function that takes this flush out again, unless a newer one has its key by then. */
  registerFlush(key: string, flush: Flush): () => void {
    this.flushes.set(key, flush)
    return () => {
      if (this.flushes.get(key) === flush) this.flushes.delete(key)
    }
  }

  /** Runs every flush but the one under `key` to its end, and tells of the first that failed. */
  async flushOthers(key: string): Promise<FlushResult> {
    const others = [...this.flushes].filter(([other]) => other !== key)
    const outcomes = await Promise.allSettled(others.map(async ([, flush]) => flush()))
    const failed = outcomes.find((outcome) => outcome.status === 'rejected')
    return failed ? { ok: false, error: errorText(failed.reason) } : { ok: true }
  }
}
