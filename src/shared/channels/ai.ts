import type { AiConnectStatus } from '../ai/connectorSetup'
import type { DetailsSuggestion, DetailsValues } from '../ai/detailsSuggestion'
import type { ProjectRecord } from '../book/project'
import type { OriginalGoing, OriginalPage } from '../translation/original'
import { bookChange, event, request } from './kinds'

/** Of the two guide files in the open book's folder. */
export interface AiGuideState {
  /** At least one is as the application wrote it. */
  ours: boolean
  /** The names of those that the author wrote. */
  theirs: string[]
}

export const requests = {
  'ai-connect-status': request<() => AiConnectStatus>(),
  /** This and the next ask first, and return null when the author cancels. */
  'ai-connect-claude': request<() => AiConnectStatus | null>(),
  'ai-connect-remove': request<() => AiConnectStatus | null>(),
  /** Null without a book, and in a journal. */
  'ai-guide-state': request<() => AiGuideState | null>(),
  /** Asks, naming the book, then adds the guide or removes it. */
  'ai-guide-change': request<() => AiGuideState | null>(),
  'details-suggested': request<() => DetailsSuggestion | null>(),
  /** Takes the keys of fields and `coverKey`s, and returns what is left. */
  'details-suggested-dismiss': bookChange<(keys: string[] | 'all') => DetailsSuggestion | null>(),
  /** Of the open book. Opens the new one, and returns it. */
  'make-translation': request<(language: string) => ProjectRecord>(),
  'translation-original-page': request<(page: string) => OriginalPage>(),
  'translation-original-going': request<() => OriginalGoing>(),
  'translation-original-details': request<() => DetailsValues | null>(),
  'translation-check': bookChange<(page: string, on: boolean, by: string) => ProjectRecord>(),
}

export const events = {
  'details-arrived': event<DetailsSuggestion>(),
}
