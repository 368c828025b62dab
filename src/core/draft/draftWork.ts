// Everything that goes through a draft's whole text, which takes seconds for a long book in one file. The application
// runs these in `draft.worker.ts`, so none may change a book: its queue and page memory belong to the main thread.

import type { BookFormat } from '../../shared/book/formats'
import { cleanedPieces, scanCleanup } from '../../shared/draft/cleanup'
import type { DraftFixes } from '../../shared/draft/draft'
import type { FileRole, PlanFile } from '../../shared/draft/importPlan'
import { fixedDraft, incomingPages, previewLines } from '../../shared/draft/incomingPages'
import { namedPictures } from '../../shared/draft/pictures'
import { readDraftText } from './draftFiles'
import { chaptersIn, inspectDraft } from './inspectDraft'

async function readIncoming(file: PlanFile, format: BookFormat, fixes: DraftFixes | null, role?: FileRole) {
  const text = await readDraftText(file.path)
  return { ...incomingPages(text, file, format, fixes, role), pictures: namedPictures(text) }
}

async function preview(file: PlanFile, format: BookFormat, fixes: DraftFixes | null): Promise<string[]> {
  const { pages } = await readIncoming(file, format, fixes)
  return previewLines(pages[0]?.text ?? '', format)
}

export const draftWork = {
  inspectDraft,
  chaptersIn,
  readIncoming,
  preview,
  fixedDraft: async (...args: Parameters<typeof fixedDraft>) => fixedDraft(...args),
  scanCleanup: async (...args: Parameters<typeof scanCleanup>) => scanCleanup(...args),
  cleanedPieces: async (...args: Parameters<typeof cleanedPieces>) => cleanedPieces(...args),
}

export type DraftWork = typeof draftWork
