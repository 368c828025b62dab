export type Clock = Pick<Window, 'setTimeout' | 'clearTimeout'>

/** At most one wait at a time: starting it again begins the wait anew. */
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
