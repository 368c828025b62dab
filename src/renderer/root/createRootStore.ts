import { createStore } from 'zustand'
import type { Api } from '../../shared/channels/mainWindow'
import { accountSlice } from './account'
import { accountFlowsSlice } from './accountFlows'
import { areaSlice } from './area'
import { areaStates, dropStaleStates } from './areaState'
import { bookSlice } from './book'
import { bookNoticesSlice } from './bookNotices'
import { checkNowSlice } from './checkNow'
import { compareSlice } from './compare'
import { dialogSlice } from './dialog'
import { fontsSlice } from './fonts'
import { noticesSlice } from './notices'
import { panesSlice } from './panes'
import { profileSlice } from './profile'
import { settingsSlice } from './settings'
import type { Root, RootStore } from './store'
import { todaySlice } from './today'
import { viewSlice } from './view'
import { zoomSlice } from './zoom'

/** It lives outside React, so it outlasts a crashed screen. */
export function createRootStore(api: Api): RootStore {
  const store = createStore<Root>((set, get) => {
    const tools = { api, get, set }
    return {
      api,
      areaStates: areaStates(tools),
      ...accountSlice(tools),
      ...accountFlowsSlice(tools),
      ...areaSlice(tools),
      ...bookSlice(tools),
      ...bookNoticesSlice(tools),
      ...checkNowSlice(tools),
      ...compareSlice(tools),
      ...dialogSlice(tools),
      ...fontsSlice(tools),
      ...noticesSlice(tools),
      ...panesSlice(tools),
      ...profileSlice(tools),
      ...settingsSlice(tools),
      ...todaySlice(),
      ...viewSlice(tools),
      ...zoomSlice(tools),
    }
  })
  // The first subscriber, so that no other sees a stale state.
  store.subscribe(() => dropStaleStates(store.getState()))
  return store
}
