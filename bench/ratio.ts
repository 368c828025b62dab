// Machines are noisy, so a figure only counts beside a yardstick that was measured in the same run.

import { median } from '../src/shared/values'

/** Does the work once. May return its own time in milliseconds, when only a part of it counts. */
type Work = () => unknown

interface Comparison {
  ours: Work
  yardstick: Work
  /** The highest ratio that we accept. */
  limit: number
  rounds?: number
}

async function timeOf(work: Work): Promise<number> {
  const start = performance.now()
  const own = await work()
  return typeof own === 'number' ? own : performance.now() - start
}

export function report(name: string, ours: number, yardstick: number, limit: number, unit = 'ms'): void {
  const ratio = ours / yardstick
  const figures = `${ours.toPrecision(4)} ${unit} against ${yardstick.toPrecision(4)} ${unit}`
  process.stdout.write(
    `${ratio <= limit ? 'ok  ' : 'OVER'} ${ratio.toFixed(2)}× (limit ${limit}) ${name}: ${figures}\n`,
  )
}

/** Alternates the two, so that noise hits both alike, and prints the ratio of the medians. */
export async function compare(name: string, { ours, yardstick, limit, rounds = 7 }: Comparison): Promise<void> {
  const ourTimes: number[] = []
  const yardstickTimes: number[] = []
  for (let round = 0; round < rounds; round++) {
    yardstickTimes.push(await timeOf(yardstick))
    ourTimes.push(await timeOf(ours))
  }
  report(name, median(ourTimes), median(yardstickTimes), limit)
}
