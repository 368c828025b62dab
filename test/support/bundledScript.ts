import { join } from 'node:path'
import { build } from 'esbuild'
import { tempFolder } from './tempFolder'

/** Bundles a script of the tests, for a process of its own. Returns its path. */
export async function bundledScript(entry: string): Promise<string> {
  const outfile = join(tempFolder(), 'script.mjs')
  await build({ entryPoints: [entry], outfile, bundle: true, platform: 'node', format: 'esm' })
  return outfile
}
