import { metaWithDefaults } from '../book/details/cleanMeta'
import type { BookMeta } from '../book/details/details'
import { PAGE_KINDS, type PageKind } from '../book/pages/pages'
import { asList, asRecord, asText, asTextList, oneOf } from '../values'

/** One page of the book, as it goes out. */
export interface Section {
  title: string
  kind: PageKind
  xhtml: string
  file?: string
  /** In print only. The e-book names its documents by the same rule, `ebookPageId`. */
  id?: string
}

/** The book as XHTML: the one source of the proof, the PDF and the e-book. */
export interface BookPackage {
  meta: BookMeta
  /** Made for a book that has none of its own. */
  titlePage: string | null
  chapters: Section[]
  /** For the e-book. Print has a stylesheet of its own. */
  css: string
  /** Paths from the book folder, each once. */
  images: string[]
}

export interface KindleJob extends BookPackage {
  /** The book that the package was built from. It must be the open one when the job arrives. */
  folder: string
}

export type PublishResult = ({ ok: true; file: string } | { ok: false; error: string }) & { warnings: string[] }

/** The last part of a path of the system. */
export function madeFileName(file: string): string {
  return file.replace(/^.*[\\/]/s, '')
}

export function titleOrUntitled({ title }: Pick<BookMeta, 'title'>): string {
  return title.trim() || 'Untitled'
}

function cleanSection(value: unknown): Section {
  const { title, kind, xhtml } = asRecord(value)
  return { title: asText(title), kind: oneOf(PAGE_KINDS, kind) ?? 'chapter', xhtml: asText(xhtml) }
}

export function cleanKindleJob(value: unknown): KindleJob {
  const job = asRecord(value)
  return {
    folder: asText(job.folder),
    meta: metaWithDefaults(asRecord(job.meta), ''),
    titlePage: asText(job.titlePage) || null,
    chapters: asList(job.chapters).map(cleanSection),
    css: asText(job.css),
    images: asTextList(job.images),
  }
}
