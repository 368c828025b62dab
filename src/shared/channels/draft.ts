import type { BookMeta } from '../book/details/details'
import type { NewPage } from '../book/pages/pages'
import type { ProjectRecord } from '../book/project'
import type { CleanupRuleId, PrepareOutcome, PrepareScan } from '../draft/cleanupRules'
import type { ChaptersFound, DraftFixes, DraftInspection } from '../draft/draft'
import type { FrontTo, ImportPlan } from '../draft/importPlan'
import type { DraftPicturesReport } from '../draft/pictures'
import { bookChange, request } from './kinds'

// The main process holds the draft that was chosen last, and answers only for its files. So a `draft` that is sent
// says no more than whether to use that one.

type UseDraft = DraftInspection | boolean | null

export const requests = {
  chooseDraft: request<() => DraftInspection | null>(),
  importFindChapters: request<(file: string, headings: string[]) => ChaptersFound>(),
  /** The first lines of the file's first page, as creating the book would write them. */
  importPreview:
    request<
      (
        file: string,
        fixes: DraftFixes | null,
        split: boolean,
        headings: string[],
        frontTo: FrontTo,
      ) => { lines: string[] }
    >(),
  chooseImageFile: request<() => string | null>(),

  // These two open the book that they make.
  createBookIn: request<
    (
      parent: string,
      name: string,
      meta: BookMeta,
      pages: NewPage[],
      draft: UseDraft,
      cover: string | null,
      fixes?: DraftFixes | null,
      plan?: ImportPlan | null,
    ) => ProjectRecord
  >((parent, name, meta, pages, draft, cover, fixes = null, plan = null) => [
    parent,
    name,
    meta,
    pages,
    draft,
    cover,
    fixes,
    plan,
  ]),
  setUpBookInPlace: request<
    (
      folder: string,
      meta: BookMeta,
      pages: NewPage[],
      cover: string | null,
      draft?: UseDraft,
      fixes?: DraftFixes | null,
      plan?: ImportPlan | null,
    ) => ProjectRecord
  >((folder, meta, pages, cover, draft = null, fixes = null, plan = null) => [
    folder,
    meta,
    pages,
    cover,
    draft,
    fixes,
    plan,
  ]),
  /** Given once. Ask after every creation: it also tells of a cover picture that could not be copied. */
  draftPicturesReport: request<() => DraftPicturesReport | null>(),

  prepareScan: request<() => PrepareScan>(),
  prepareApply: bookChange<(rules: CleanupRuleId[]) => PrepareOutcome>(),
}
