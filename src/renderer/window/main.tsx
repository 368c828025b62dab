import { StrictMode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { installTooltips } from '../design/tooltips'
import { createRootStore } from '../root/createRootStore'
import { MainWindow } from './MainWindow'
import { startRoot, whenStarted } from './start'
import './window.css'

/** How long the window stays blank for the last book. Drawn sooner, it would be drawn again for each answer. */
const FIRST_DRAW_MS = 300

// Turned off by `warmUp.js`.
Object.assign(Error, { stackTraceLimit: 10 })

// First, so that the main process reads the book while the editor is being made.
const lastBook = api.reopenLastFolder()

installTooltips()

const store = createRootStore(api)
startRoot(store, lastBook)

void whenStarted(store, FIRST_DRAW_MS).then(() =>
  // At once, because `bookDrawn` is sent in the next task.
  flushSync(() =>
    createRoot(document.getElementById('root') as HTMLElement).render(
      <StrictMode>
        <MainWindow store={store} />
      </StrictMode>,
    ),
  ),
)
