import { useEffect, useReducer } from 'react'

/** Asks the main process for a picture's data URL. */
type Ask = (name: string) => Promise<string | null>

/** Caches pictures by name for the life of the page. A failed load is retried. */
export class PictureCache {
  private readonly urls = new Map<string, string>()
  private readonly asked = new Map<string, Promise<void>>()

  get(name: string): string | undefined {
    return this.urls.get(name)
  }

  keep(name: string, url: string): void {
    this.urls.set(name, url)
  }

  load(name: string, ask: Ask): Promise<void> {
    const loading =
      this.asked.get(name) ??
      ask(name)
        .catch(() => null)
        .then((url) => {
          if (url) this.keep(name, url)
          this.asked.delete(name)
        })
    this.asked.set(name, loading)
    return loading
  }
}

/** The data URL of the picture of this name, once it has come. */
export function usePicture(cache: PictureCache, name: string | undefined, ask: Ask): string | undefined {
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  const url = name && cache.get(name)
  useEffect(() => {
    if (name && !url) void cache.load(name, ask).then(redraw)
  }, [cache, name, url, ask])
  return url || undefined
}
