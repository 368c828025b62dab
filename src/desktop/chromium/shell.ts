import { refuse } from '../../shared/errors'
import type { Shell } from '../port'

export interface ChromiumOptions {
  /** The browser's profile, with the pages' local storage, is kept in here. */
  dataFolder: string
  /** The build's output, which holds `pages`, `bridge` and `inject`. */
  outFolder: string
  /** By default, where there is no display. */
  headless?: boolean
  /** Lets a browser driver attach on loopback. */
  debugPort?: number
  /** Writes what the first window shows to this file, once it is ready, and quits. */
  screenshot?: string
}

/** Refuses with a sentence that says what to do when the shell cannot run here. So does the first `openWindow`. */
export async function startChromiumShell(_options: ChromiumOptions): Promise<Shell> {
  refuse('The desktop shell is not built yet.')
}
