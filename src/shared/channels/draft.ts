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
  'choose-draft': request<() => DraftInspection | null>(),
  'import-find-chapters': request<(file: string, headings: string[]) => ChaptersFound>(),
  /** The first lines of the file's first page, as creating the book would write them. */
  'import-preview':
    request<
      (
        file: string,
        fixes: DraftFixes | null,
        split: boolean,
        headings: string[],
        frontTo: FrontTo,
      ) => { lines: string[] }
    >(),
  'choose-image-file': request<() => string | null>(),

  // These two open the book that they make.
  'create-book-in': request<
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
  'set-up-book-in-place': request<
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
  'draft-pictures-report': request<() => DraftPicturesReport | null>(),

  'prepare-scan': request<() => PrepareScan>(),
  'prepare-apply': bookChange<(rules: CleanupRuleId[]) => PrepareOutcome>(),
}
