import type { UpdatesState } from '../updates/state'
import { event, request } from './kinds'

export const requests = {
  updatesState: request<() => UpdatesState>(),
  updatesCheck: request<() => void>(),
  /** On unless exactly false. */
  updatesSetAuto: request<(auto?: boolean) => UpdatesState>(),
  updatesLater: request<() => void>(),
  updatesInstall: request<() => void>(),
  /** The sentence that says why the application was not moved. */
  updatesMove: request<() => string | null>(),
}

export const events = {
  onUpdatesState: event<UpdatesState>(),
}
