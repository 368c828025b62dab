/*
 * Checks how the daily word counts treat books with a shared past, which may be copies, and books
 * that only start alike.
 */
import { expect, test } from 'vitest'
import { wordsWrittenStats } from './wordsWritten'

test('what a copy of a book has in common with it counts once, and what was written in each counts', () => {
  const logOf = (title: string, days: Record<string, number>) => ({ folder: title, title, log: { days } })
  const book = logOf('Tides', { '2026-03-01': 1000, '2026-03-02': 1500, '2026-03-03': 1600 })
  const backup = logOf('Tides copy', { '2026-03-01': 1000, '2026-03-02': 1300, '2026-03-03': 1340 })
  // Both orders must agree. On March 2 the pasts are equal, so 500 and 300 count as 500; on March
  // 3 they differ, so 100 and 40 add up.
  for (const logs of [
    [book, backup],
    [backup, book],
  ])
    expect(
      wordsWrittenStats(logs, '2026-03-03', 7)
        .days.slice(-2)
        .map(({ words }) => words),
    ).toEqual([500, 140])
})

test('two new books that begin with as many words are no copies of each other', () => {
  const logOf = (title: string, words: number) => {
    // The 57 words are also the day's start, so neither book has a past to be matched by.
    const [days, starts] = [{ '2026-03-01': 57, '2026-03-02': 57 + words }, { '2026-03-01': 57 }]
    return { folder: title, title, log: { days, starts } }
  }
  expect(wordsWrittenStats([logOf('Tides', 400), logOf('Dunes', 300)], '2026-03-02', 7).words).toBe(700)
})
