// What the window has not saved yet, besides the open page: the registry, and a debounced save that registers itself.
import type { Api, BookApi } from '../../../shared/channels/mainWindow'
import { errorText, refuse } from '../../../shared/errors'
import { makeQueue } from '../../../shared/queue'
import { SaveTimer } from './timer'

export type FlushResult = { ok: true } | { ok: false; error: string }

/** Resolves when its editor's work is saved, and rejects with a sentence when it cannot be. */
type Flush = () => Promise<void>

/** Which of the window's editors hold unsaved work. While any does, the main process holds back a close. */
export class UnsavedWork {
  private readonly unsaved = new Set<string>()
  private readonly flushes = new Map<string, { flush: Flush; folder?: string }>()
  private readonly autosaves = new Map<string, unknown>()

  constructor(private readonly api: Pick<Api, 'setDirty' | 'forBook'>) {}

  markUnsaved(key: string, dirty: boolean): void {
    if (dirty) this.unsaved.add(key)
    else this.unsaved.delete(key)
    this.api.setDirty(this.unsaved.size > 0)
  }

  /** Returns the function that takes this flush out again, unless a newer one has its key by then. */
  registerFlush(key: string, flush: Flush, folder?: string): () => void {
    const entry = { flush, folder }
    this.flushes.set(key, entry)
    return () => {
      if (this.flushes.get(key) === entry) this.flushes.delete(key)
    }
  }

  /** Until the returned function is called, neither the window nor the book closes before this flush has succeeded. */
  keep(key: string, flush: Flush, folder?: string): () => void {
    const letGo = this.registerFlush(key, flush, folder)
    this.markUnsaved(key, true)
    return () => {
      letGo()
      this.markUnsaved(key, false)
    }
  }

  /** Until the returned function is called, neither the window nor the book closes, and the author reads why. */
  hold(key: string, why: string, folder?: string): () => void {
    return this.keep(key, async () => refuse(why), folder)
  }

  /**
   * Runs every flush but the one under `key` to its end, and returns the first failure. With `openFolder` it skips
   * other books' work, which would be refused and so keep the author from going back to that book.
   */
  async flushOthers(key: string, openFolder?: string): Promise<FlushResult> {
    const others = [...this.flushes].filter(
      ([other, { folder }]) => other !== key && (openFolder === undefined || (folder ?? openFolder) === openFolder),
    )
    const outcomes = await Promise.allSettled(others.map(async ([, { flush }]) => flush()))
    const failed = outcomes.find((outcome) => outcome.status === 'rejected')
    return failed ? { ok: false, error: errorText(failed.reason) } : { ok: true }
  }

  /**
   * The autosave of one value of one book, such as its details. There is one for each key and folder, so a screen that
   * opens again finds what is still `pending`; the latest options hold. It needs no disposing.
   */
  autosave<Value>(key: string, folder: string, options: AutosaveOptions<Value>): Autosave<Value> {
    const id = `${key}\n${folder}`
    const autosave =
      (this.autosaves.get(id) as Autosave<Value> | undefined) ??
      new Autosave(options, this.api.forBook(folder), (flush) => {
        this.markUnsaved(id, !!flush)
        if (flush) this.registerFlush(id, flush, folder)
        else this.flushes.delete(id)
      })
    autosave.options = options
    this.autosaves.set(id, autosave)
    return autosave
  }
}

interface AutosaveOptions<Value> {
  /** Milliseconds from the last change to the save. */
  delay: number
  /** Rejects when the value was not saved. Must not open or rename a book: both wait for this save. */
  save(value: Value, api: BookApi): Promise<unknown>
  /** Called when `pending` is set or cleared, and when `error` changes. */
  onChange?(autosave: Autosave<Value>): void
}

/** A debounced save. The value is registered as unsaved work until a save of it succeeds; a failed one is retried. */
export class Autosave<Value> {
  /** Why the last save failed. */
  error: string | null = null
  private unsaved: { value: Value } | null = null
  private readonly inQueue = makeQueue()
  private readonly timer = new SaveTimer(window, () => {
    // A failure is in `error`.
    this.inQueue(() => this.unsaved && this.save(this.unsaved)).catch(() => {})
  })

  constructor(
    public options: AutosaveOptions<Value>,
    private readonly api: BookApi,
    private readonly register: (flush: Flush | null) => void,
  ) {}

  /** The value that is not on disk yet. A screen shows it in place of the stored one. */
  get pending(): Value | undefined {
    return this.unsaved?.value
  }

  set(value: Value): void {
    this.update({ value }, this.error)
    this.timer.changed(this.options.delay)
  }

  /** Saves now, and goes on until nothing is pending. Rejects when a save fails. */
  readonly flush: Flush = () =>
    this.inQueue(async () => {
      while (this.unsaved) await this.save(this.unsaved)
    })

  /** Drops the pending value, as when the author takes another version. Resolves when no save is under way. */
  discard(): Promise<void> {
    this.timer.stop()
    this.update(null, null)
    return this.inQueue(() => {})
  }

  private async save(sent: { value: Value }): Promise<void> {
    this.timer.stop()
    try {
      await this.options.save(sent.value, this.api)
    } catch (failure) {
      if (!this.unsaved) return
      this.update(this.unsaved, errorText(failure))
      if (this.unsaved === sent) this.timer.retry()
      throw failure
    }
    this.update(this.unsaved === sent ? null : this.unsaved, null)
  }

  private update(unsaved: Autosave<Value>['unsaved'], error: string | null): void {
    const toggled = !unsaved !== !this.unsaved
    const changed = toggled || error !== this.error
    this.unsaved = unsaved
    this.error = error
    if (toggled) this.register(unsaved && this.flush)
    if (changed) this.options.onChange?.(this)
  }
}
