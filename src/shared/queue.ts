/** Runs work after everything queued before it has settled. Work that waits for its own queue deadlocks. */
export type Queue = <T>(work: () => T | Promise<T>) => Promise<T>

export function makeQueue(): Queue {
  let last: Promise<unknown> = Promise.resolve()
  return (work) => {
    const result = last.then(work)
    last = result.catch(() => {})
    return result
  }
}

/** Like `Promise.all` over a `map`, with at most `width` items in work at a time. After a failure it begins no other. */
export async function mapFew<T, R>(items: readonly T[], width: number, work: (item: T) => Promise<R>): Promise<R[]> {
  const results: R[] = []
  let next = 0
  async function lane(): Promise<void> {
    while (next < items.length) {
      const place = next++
      results[place] = await work(items[place] as T)
    }
  }
  try {
    await Promise.all(Array.from({ length: width }, lane))
  } finally {
    next = items.length
  }
  return results
}

/** For the books of the shelf: all at once would run out of file handles, and queue thousands of reads ahead of a save. */
export function mapBooks<T, R>(books: readonly T[], work: (book: T) => Promise<R>): Promise<R[]> {
  return mapFew(books, 8, work)
}

/** One queue a key, forgotten when it runs empty. */
export function makeQueues(): <T>(key: string, work: () => T | Promise<T>) => Promise<T> {
  const lasts = new Map<string, Promise<unknown>>()
  return (key, work) => {
    const result = (lasts.get(key) ?? Promise.resolve()).then(work)
    const forget = () => lasts.get(key) === last && lasts.delete(key)
    const last: Promise<unknown> = result.then(forget, forget)
    lasts.set(key, last)
    return result
  }
}
