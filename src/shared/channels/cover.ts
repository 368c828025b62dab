import type { CoverDesign } from '../cover/design'
import type { CoverSpec } from '../cover/geometry'
import type { CoverPicture } from '../cover/photos'
import type { CoverKind } from '../cover/printedCover'
import type { LookEntry, SeriesLook } from '../cover/seriesLooks'
import type { BoxTexts } from '../cover/words'
import { bookChange, request } from './kinds'

export interface LoadedCover {
  design: CoverDesign | null
  /** The book's last known page count. */
  pages: number | null
  /** The book is published, and its cover has not been unlocked since the application started. */
  locked: boolean
}

/** An earlier state of the design. */
export interface KeptCover {
  id: string
  at: number
  why: string
}

export interface CoverExport {
  /** Absolute. */
  path: string
  /** Of an eBook cover: its copy in the cover folder, as a path from the book's folder. */
  cover?: string
  notes: string[]
}

// The requests with `ask` return null when their save dialog is cancelled.
export const requests = {
  coverLoad: request<() => LoadedCover>(),
  coverSave: bookChange<(design: CoverDesign, seen?: BoxTexts) => CoverDesign>(),
  coverUnlock: bookChange<() => void>(),
  /** False when there is no design, or the newest copy is the same. */
  coverKeepCopy: bookChange<(why?: string) => boolean>(),
  coverHistory: request<() => KeptCover[]>(),
  coverRestore: bookChange<(id: string) => CoverDesign>(),
  coverSeriesLook: request<(name: string) => SeriesLook | null>(),
  coverSeriesLooks: request<() => LookEntry[]>(),
  coverRemoveSeriesLook: request<(name: string) => void>(),
  coverRenameSeriesLook: request<(from: string, to: string) => void>(),
  /** Changes only the series that a look is suggested for; the empty text is none. */
  coverSuggestSeriesLook: request<(name: string, forSeries: string) => void>(),
  /** Returns how many looks followed the series to its new name. */
  coverRetagSeries: request<(from: string, to: string) => number>(),
  /** Copies the design's pictures from the book. */
  coverSaveSeriesLook: bookChange<(name: string, design: CoverDesign, forSeries?: string) => SeriesLook>(),
  /** Copies the look's pictures into the book. The design that it returns is not saved. */
  coverUseSeriesLook:
    bookChange<(name: string, picture?: CoverPicture | null, mine?: CoverDesign | null) => CoverDesign>(),
  coverMake: bookChange<(kind: CoverKind, folder?: string | null, ask?: boolean) => CoverExport | null>(
    (kind, folder, ask = false) => [kind, folder ?? null, ask],
  ),
  coverImage: bookChange<() => CoverExport & { cover: string }>(),
  coverTemplate: bookChange<(of?: Partial<CoverSpec> | null, ask?: boolean) => CoverExport | null>(
    (of, ask = false) => [of ?? null, ask],
  ),
  coverPdfBytes: request<(file: string) => Uint8Array>(),
  /** Stores the PNG beside the PDF and returns its path. */
  coverPdfPicture: bookChange<(file: string, png: Uint8Array) => string>(),
}
