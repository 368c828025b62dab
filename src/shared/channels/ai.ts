import type { DetailsSuggestion, DetailsValues } from '../ai/detailsSuggestion'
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
  'make-translation': request<Unbuilt>(),
  'translation-original-page': request<Unbuilt>(),
  'translation-original-going': request<Unbuilt>(),
  'translation-original-details': request<() => DetailsValues | null>(),
  'translation-check': request<Unbuilt>(),
}

export const events = {
  'details-arrived': event<DetailsSuggestion>(),
}
