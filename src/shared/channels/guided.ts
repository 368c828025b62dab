import type { ProjectRecord } from '../book/project'
import type { TemplateDraft, TemplateList } from '../guided/templates'
import { bookChange, request } from './kinds'

export interface StartedBook {
  /** The new book, which is now the open one. */
  project: ProjectRecord
  /** The template's. */
  title: string
  /** How many books of the shelf come from this template, the new one included. */
  copies: number
}

export const requests = {
  templatesList: request<() => TemplateList>(),
  templatesStart: request<(templateId: string, name: string) => StartedBook>(),
  /** Why the name will not do. Empty when it is free. */
  templatesNameCheck: request<(name: string, templateId: string) => string>(),
  /**
   * It changes no book, but must never publish another than the one that the dialog names. Every try from one dialog
   * has the same `retryKey`.
   */
  templatesPublish:
    bookChange<(draft: TemplateDraft, retryKey?: string) => { templateId: string; version: number; title: string }>(),
}
