import { copyFileSync, readdirSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { build } from 'esbuild'
import { BUILD } from '../../src/shared/shell/build'
import { tempFolder } from './tempFolder'

const ROOT = join(import.meta.dirname, '..', '..')

/** What `npm run build` has made. */
export const OUT_FOLDER = join(ROOT, 'out')

/** A folder that shares these parts of the build, and those that no test replaces. */
function folderSharing(parts: string[], files: Record<string, string> = {}): string {
  const folder = tempFolder({ 'package.json': '{ "type": "module" }', ...files })
  for (const name of ['bridge', 'chunks', 'inject', 'workers', ...parts])
    symlinkSync(join(OUT_FOLDER, name), join(folder, name))
  symlinkSync(join(ROOT, 'node_modules'), join(folder, 'node_modules'))
  return folder
}

/** The build with this HTML in place of every page, for tests that play the page's part themselves. */
export function buildWithPage(html: string): string {
  const pages = ['window', 'proof', 'layout'].map((page) => [`pages/renderer/${page}/index.html`, html])
  const others = readdirSync(join(OUT_FOLDER, 'pages')).filter((name) => name !== 'renderer')
  const folder = folderSharing(
    ['shell.js', 'startApp.js', ...others.map((name) => join('pages', name))],
    Object.fromEntries(pages),
  )
  copyFileSync(join(OUT_FOLDER, 'main.cjs'), join(folder, 'main.cjs'))
  return folder
}

/** The build with a main process that has these settings, and runs `prelude` first. */
export async function buildWithSettings(env: Record<string, string>, prelude: string): Promise<string> {
  const folder = folderSharing(['pages', 'connector.cjs'], { 'main.cjs': `import('./main.js')` })
  await build({
    entryPoints: [join(ROOT, 'src/main/main.ts')],
    outdir: folder,
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
    define: { __BUILD__: JSON.stringify({ ...BUILD, env }) },
    banner: { js: prelude },
  })
  return folder
}
