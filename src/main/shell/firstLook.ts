import type { WindowLook } from '../../desktop/port'
import type { Environment } from './environment'

/**
 * The main window's initial look. Separate from `mainWindow.ts`, since the shell needs it before that module has
 * loaded.
 */
export function firstLook(env: Environment): WindowLook {
  return { title: env.title, size: { width: 1360, height: 860 }, background: { light: '#e7e3db', dark: '#1c1b18' } }
}
