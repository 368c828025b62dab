import { act, cleanup, waitFor } from '@testing-library/react'
import { expect } from 'vitest'
import { renderWindow, settling } from './renderWindow'
import { tempBook } from './tempBook'
import type { FileTree } from './tempFolder'
import { type TestHost, type TestHostOptions, testHost } from './testHost'

interface Options extends TestHostOptions {
  /** The files of a book that is open at the start. Without them the book is made, but not opened. */
  files?: FileTree
  /** What that book's book.json holds. */
  keys?: object
}

/** The real screens on the real main process, without a browser. Script boxes and file dialogs on `shell`. */
export async function renderApp({ files, keys, ...options }: Options = {}) {
  const [book, main] = await Promise.all([tempBook(files, keys), testHost(options)])
  if (files) await main.host.settings.update({ lastFolder: book.root })
  const window = await renderWindow({
    api: { ...main.api, managesHouses: main.host.env.managesHouses },
    emit: main.host.window.send,
  })
  const { root } = window
  await act(async () => root().bookSession.opening)
  await waitFor(() => expect(!root().current || root().loadedToken || root().unreadable).toBeTruthy())
  return {
    ...main,
    ...window,
    book,
    /** Chooses an item of the real menu by its label, and fails if it is missing or disabled. */
    chooseMenu: (label: string) => settling(() => main.shell.chooseMenuItem(label)),
  }
}

/** The window of one of several main processes. It replaces the one that was on the screen. */
export async function windowOf(main: TestHost) {
  cleanup()
  localStorage.setItem('sidebar.collapsed', '{"book":false,"working":false,"editor":false}')
  const window = await renderWindow({
    api: { ...main.api, managesHouses: false },
    emit: main.host.window.send,
  })
  await act(async () => window.root().bookSession.opening)
  await act(() => window.root().pageSession.shown)
  return window
}
