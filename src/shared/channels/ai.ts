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
  aiConnectStatus: request<() => AiConnectStatus>(),
  /** This and the next ask first, and return null when the author cancels. */
  aiConnectClaude: request<() => AiConnectStatus | null>(),
  aiConnectRemove: request<() => AiConnectStatus | null>(),
  /** Null without a book, and in a journal. */
  aiGuideState: request<() => AiGuideState | null>(),
  /** Asks, naming the book, then adds the guide or removes it. */
  aiGuideChange: request<() => AiGuideState | null>(),
  detailsSuggested: request<() => DetailsSuggestion | null>(),
  /** Takes the keys of fields and `coverKey`s, and returns what is left. */
  dismissDetailsSuggested: bookChange<(keys: string[] | 'all') => DetailsSuggestion | null>(),
  /** Of the open book. Opens the new one, and returns it. */
  makeTranslation: request<(language: string) => ProjectRecord>(),
  originalPage: request<(page: string) => OriginalPage>(),
  originalGoing: request<() => OriginalGoing>(),
  originalDetails: request<() => DetailsValues | null>(),
  checkTranslationPage: bookChange<(page: string, on: boolean, by: string) => ProjectRecord>(),
}

export const events = {
  onDetailsArrived: event<DetailsSuggestion>(),
}
