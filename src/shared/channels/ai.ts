import { event, request, type Unbuilt } from './kinds'

export const requests = {
  'ai-connect-status': request<Unbuilt>(),
  'ai-connect-claude': request<Unbuilt>(),
  'ai-connect-remove': request<Unbuilt>(),
  'ai-guide-state': request<Unbuilt>(),
  'ai-guide-change': request<Unbuilt>(),
  'details-suggested': request<Unbuilt>(),
  'details-suggested-dismiss': request<Unbuilt>(),
  'make-translation': request<Unbuilt>(),
  'translation-original-page': request<Unbuilt>(),
  'translation-original-going': request<Unbuilt>(),
  'translation-original-details': request<Unbuilt>(),
  'translation-check': request<Unbuilt>(),
}

export const events = {
  'details-arrived': event<unknown>(),
}
