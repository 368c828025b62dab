import { cleanPageSetup, type PageSetup } from '../book/paper/pageSetup'
import { sizeName } from '../book/paper/pageSizes'
import { namePart } from '../exportName'
import { asRecord, asText, asTextList, compact } from '../values'
import type { LocalPrint } from './homePrint'
import { cleanPodSpec, type PodSpec } from './podSpec'

/** A book as the main window hands it over to be proofed, counted or made into a PDF. */
export interface PrintJob {
  /** The book that the job was built from. It must be the open one when the job arrives. */
  folder: string
  /** For the window and the file's name. */
  title: string
  /** The title as the running heads print it. */
  bookHead: string
  /** Empty unless the author's name is to stand in the file's name. */
  fileAuthor: string
  /** The sections of the book package. */
  html: string
  /** From `printBookCss`, or `draftPrintCss`. */
  css: string
  /** The faces of the fonts that the user added. */
  fontCss: string
  missingFonts: string[]
  /** The names of pages whose text could not be had. */
  missingPages: string[]
  /** What its author should know of the book itself, in sentences. */
  bookWarnings: string[]
  pageSetup: PageSetup
  language: string
  /** The proof is not to offer Publish. */
  noPublish?: boolean
  /** Only for printed copies: the spec that `css` was made to. Layout and checks go by it, whatever has come since. */
  pod?: PodSpec
  /** Only for a printer at home. `cleanPrintJob` drops it: `cleanLocal` reads it. */
  local?: LocalPrint
}

/** A link inside the book. The PDF has no live ones, so the proof lays these over its pages. */
export interface PageLink {
  page: number
  /** Inches from the top left corner of the sheet. */
  box: { left: number; top: number; width: number; height: number }
  text: string
  /** The page that it leads to. */
  to: number
}

/** What laying a book out finds. Pages are counted from 1, blank ones included. */
export interface Layout {
  pages: number
  /** Inches, bleed included. */
  sheet: { width: number; height: number }
  links: PageLink[]
  /** A book that has one of these is neither counted nor published. */
  problems: string[]
  /** The proof shows these, and they go with the published file. */
  warnings: string[]
  /** Those of the warnings that the finished file does not tell. */
  ofWords: string[]
}

export type PublishPrintResult =
  { ok: true; pages: number; file: string; warnings?: string[]; ofWords?: string[] } | { ok: false; error: string }

export function cleanPrintJob(value: unknown): PrintJob {
  const job = asRecord(value)
  return compact({
    folder: asText(job.folder),
    title: asText(job.title),
    bookHead: asText(job.bookHead),
    fileAuthor: asText(job.fileAuthor),
    html: asText(job.html),
    css: asText(job.css),
    fontCss: asText(job.fontCss),
    missingFonts: asTextList(job.missingFonts),
    missingPages: asTextList(job.missingPages),
    bookWarnings: asTextList(job.bookWarnings),
    pageSetup: cleanPageSetup(job.pageSetup),
    language: asText(job.language),
    noPublish: job.noPublish === true || undefined,
    pod: cleanPodSpec(job.pod) ?? undefined,
  })
}

/** The words by which the name of an interior PDF tells what it is for. */
export function pdfLabel({ pod, pageSetup }: Pick<PrintJob, 'pod' | 'pageSetup'>): string[] {
  const { binding, size, sides } = pageSetup
  if (pod) return ['interior', 'lulu']
  if (binding !== 'spiral') return ['interior', binding === 'hardcover' ? 'hc' : 'pb']
  const paper = size === 'letter' || size === 'a4' ? size : namePart(sizeName(size))
  return sides === 'one' ? ['spiral', paper, 'one-sided'] : ['spiral', paper]
}
