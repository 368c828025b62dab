import type { Page } from 'playwright-core'

interface TraceEvent {
  tid: number
  name: string
  /** Microseconds. */
  ts: number
  tdur?: number
  args?: { name?: string }
}

/**
 * In milliseconds of the thread's own time, from a trace: on a busy machine the clock would count other programs too.
 * With `afterMark`, only tasks count that begin after the page has set that `performance.mark`.
 */
export async function longestTaskOf(window: Page, work: () => Promise<unknown>, afterMark?: string): Promise<number> {
  const browser = window.context().browser()!
  await browser.startTracing(window, { categories: ['toplevel', 'blink.user_timing', '__metadata'] })
  await work()
  const events: TraceEvent[] = JSON.parse(String(await browser.stopTracing())).traceEvents
  const threads = events.filter(({ args }) => args?.name === 'CrRendererMain').map(({ tid }) => tid)
  const since = afterMark ? events.find(({ name }) => name === afterMark)!.ts : 0
  const tasks = events.filter(({ tid, ts }) => threads.includes(tid) && ts >= since)
  return tasks.reduce((longest, { tdur = 0 }) => Math.max(longest, tdur), 0) / 1000
}
