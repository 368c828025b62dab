// The scripts that run in a page before its own, as the build has bundled them.

import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { PageName } from '../port'

export function injectedScript(outFolder: string, name: 'guard' | 'transport' | 'hidden' | 'pictures'): string {
  return readFileSync(join(outFolder, 'inject', `${name}.js`), 'utf8')
}

/** The transport and the page's bridge share `shell`, which no later script can see. Frames in the page get neither. */
export function bridgeScript(outFolder: string, page: PageName, pageArguments: string[] = []): string {
  const file = join(outFolder, 'bridge', `${page}.js`)
  if (!existsSync(file)) return ''
  return `if (parent === top) {
    const shell = { arguments: ${JSON.stringify(pageArguments)} };
    ${injectedScript(outFolder, 'transport')};
    ${readFileSync(file, 'utf8')}
  }`
}
