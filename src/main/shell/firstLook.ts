import type { WindowLook } from '../../desktop/port'
import type { Environment } from './environment'

/** The main window as it opens. Apart from the window itself, since the shell wants it before that has loaded. */
export function firstLook(env: Environment): WindowLook {
  return { title: env.title, size: { width: 1360, height: 860 }, background: { light: '#e7e3db', dark: '#1c1b18' } }
}
