import { useEffect, useState } from 'react'
import { errorText } from '../../shared/errors'
import type { ProofFile } from '../../shared/print/proof'
import { openPdf, paintPage } from '../proof/openPdf'

const PAGES_CACHED = 61

/** The order's interior PDF, once it is open. */
export interface Interior {
  pages: number
  /** `width` is in CSS pixels. Undefined when it was aborted, or has failed. */
  draw(page: number, width: number, signal: AbortSignal): Promise<HTMLCanvasElement | undefined>
}

/** A page that cannot be drawn is a problem of the whole file: nobody should approve what was not seen. */
export function useInterior(file: ProofFile): { interior?: Interior; problem?: string } {
  const [state, setState] = useState<{ interior?: Interior; problem?: string }>({})

  useEffect(() => {
    let open = true
    const cache = new Map<string, HTMLCanvasElement>()
    const fail = (failure: unknown) => void (open && setState({ problem: errorText(failure) }))
    const { document, close } = openPdf(file, fail)

    async function draw(page: number, width: number, signal: AbortSignal) {
      const key = `${page} ${width}`
      const canvas = cache.get(key) ?? (await paintPage(await document, page, (points) => width / points, signal))
      cache.set(key, canvas)
      const [oldest = ''] = cache.keys()
      if (cache.size > PAGES_CACHED) cache.delete(oldest)
      return canvas
    }

    document.then(({ numPages: pages }) => {
      const drawOrFail: Interior['draw'] = (page, width, signal) =>
        draw(page, width, signal).catch((failure) => (signal.aborted ? undefined : fail(failure)))
      if (open) setState({ interior: { pages, draw: drawOrFail } })
    }, fail)
    return () => {
      open = false
      close()
    }
  }, [file])

  return state
}
