import { onTestFinished } from 'vitest'
import { createRootStore } from '../../src/renderer/root/createRootStore'
import { startRoot } from '../../src/renderer/window/start'
import type { Api } from '../../src/shared/channels/mainWindow'

/** The main window without its screens, until the test ends. */
export function startedRoot(api: Api) {
  const store = createRootStore(api)
  const root = store.getState
  onTestFinished(startRoot(store))
  onTestFinished(() => root().pageSession.show(null))
  return { store, root }
}
