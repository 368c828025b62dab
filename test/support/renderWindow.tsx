import { act, render, waitFor } from '@testing-library/react'
import { StrictMode } from 'react'
import { expect, vi } from 'vitest'
import { MainWindow } from '../../src/renderer/window/MainWindow'
import type { Api } from '../../src/shared/channels/mainWindow'
import type { MenuCommand } from '../../src/shared/shell/menu'
import { startedRoot } from './startedRoot'

interface MainProcess {
  api: Api
  emit(event: 'onMenu', command: MenuCommand): void
}

/** Runs the step, and waits for the screens that it opens to load. */
export async function settling(step: () => unknown): Promise<void> {
  await act(async () => void step())
  await act(vi.dynamicImportSettled)
}

/** The whole main window, started and with its first page up. `fakeBook` scripts a main process; `renderApp` has the real one. */
export async function renderWindow(main: MainProcess) {
  // Chapters starts folded, and most tests want to click a chapter.
  if (localStorage.getItem('sidebar.collapsed') === null) localStorage.setItem('sidebar.collapsed', '{"book":false}')
  const { store, root } = startedRoot(main.api)
  render(<MainWindow store={store} />, { wrapper: StrictMode })
  await waitFor(() =>
    expect(root().accountKnown && (!root().current || root().loadedToken || root().unreadable)).toBeTruthy(),
  )
  return {
    store,
    root,
    menu: (command: MenuCommand) => settling(() => main.emit('onMenu', command)),
    type: (text: string) => act(() => root().editor.view.dispatch(root().editor.state.tr.insertText(text))),
  }
}
