import type { UpdatesState } from '../updates/state'
import { event, request } from './kinds'

export const requests = {
  'updates-state': request<() => UpdatesState>(),
  'updates-check': request<() => void>(),
  /** On unless exactly false. */
  'updates-set-auto': request<(auto?: boolean) => UpdatesState>(),
  'updates-later': request<() => void>(),
  'updates-install': request<() => void>(),
  /** The sentence that says why the application was not moved. */
  'updates-move': request<() => string | null>(),
}

export const events = {
  'updates-state': event<UpdatesState>(),
}
