// What the proof window is told of the book that it shows.

import { isOneSidedSpiral, isSpiral } from '../book/paper/bindings'
import type { PageSetup } from '../book/paper/pageSetup'
import { sizeName } from '../book/paper/pageSizes'
import { kdpInsideMargin, kdpSpines, spiralSheets } from './figures'
import type { Layout, PrintJob } from './job'

export const PROOF_SCHEME = 'book-proof'

/** The PDF stays in the main process. The page fetches what it shows from the address with "/{begin}-{end}" added. */
export interface ProofFile {
  address: string
  bytes: number
}

export type ProofStage =
  | { stage: 'laying-out' }
  | { stage: 'failed'; error: string }
  | { stage: 'ready'; layout: Layout; stats: string; file: ProofFile }

export type Proof = ProofStage &
  Pick<PrintJob, 'pageSetup' | 'language' | 'noPublish' | 'local'> & {
    /** The same book again after a change: the reader stays on their page. */
    refresh: boolean
    cutVars: Record<string, string> | null
  }

/** Whether the pages lie one under another, and not as an open book. */
export function showsSingle({ local, pageSetup }: Proof): boolean {
  return !!local || isOneSidedSpiral(pageSetup)
}

export function proofStats(pages: number, setup: PageSetup): string {
  const book = `${pages} pages · ${sizeName(setup.size)}`
  if (isSpiral(setup)) {
    const { sheets, thickness, coil } = spiralSheets(pages, setup)
    const sides = isOneSidedSpiral(setup) ? 'one side' : 'both sides'
    return `${book} · spiral-bound, printed on ${sides} · ${sheets} sheets, about ${thickness.toFixed(2)} in thick${coil ? ` (a ${coil} in coil)` : ''}`
  }
  const binding = setup.binding ?? `paperback · spine ≈ ${kdpSpines(pages)}`
  return `${book} ${binding} · gutter needed ≥ ${kdpInsideMargin(pages)} in`
}
