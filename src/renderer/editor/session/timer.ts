export type Clock = Pick<Window, 'setTimeout' | 'clearTimeout'>

/** A restartable timeout, for debouncing. */
export class Timer {
  private id: number | undefined

  constructor(
    private readonly clock: Clock,
    private readonly ring: () => void,
  ) {}

  start(delay: number): void {
    this.stop()
    this.id = this.clock.setTimeout(this.ring, delay)
  }

  stop(): void {
    this.clock.clearTimeout(this.id)
  }
}

/** Steady typing never leaves a pause, so a debounce alone would never save. */
export const LONGEST_UNSAVED_MS = 5000
export const RETRY_MS = 5000

/** When to save: after a pause in the changes, at the latest `LONGEST_UNSAVED_MS` after the first, and after a failure. */
export class SaveTimer {
  private readonly pause: Timer
  private readonly deadline: Timer
  private waiting = false

  constructor(clock: Clock, save: () => void) {
    const ring = () => {
      this.stop()
      save()
    }
    this.pause = new Timer(clock, ring)
    this.deadline = new Timer(clock, ring)
  }

  changed(delay: number): void {
    this.pause.start(delay)
    if (!this.waiting) this.deadline.start(LONGEST_UNSAVED_MS)
    this.waiting = true
  }

  retry(): void {
    this.changed(RETRY_MS)
  }

  stop(): void {
    this.waiting = false
    this.pause.stop()
    this.deadline.stop()
  }
}
