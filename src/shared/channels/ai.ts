import type { DetailsSuggestion, DetailsValues } from '../ai/detailsSuggestion'
import type { ProjectRecord } from '../book/project'
import type { OriginalGoing, OriginalPage } from '../translation/original'
import { bookChange, event, request, type Unbuilt } from './kinds'

export const requests = {
  'ai-connect-status': request<Unbuilt>(),
  'ai-connect-claude': request<Unbuilt>(),
  'ai-connect-remove': request<Unbuilt>(),
  'ai-guide-state': request<Unbuilt>(),
  'ai-guide-change': request<Unbuilt>(),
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
