// What the server feeds share. None of them throws: each has a cached or built-in fallback.

export const FEED_LIMIT_MS = 6000

/** Starts loading now and caches the promise, until a caller asks for a refresh. */
export function sharedLoad<T>(load: () => Promise<T>): (refresh?: boolean) => Promise<T> {
  let latest = load()
  return (refresh) => {
    if (refresh === true) latest = load()
    return latest
  }
}
