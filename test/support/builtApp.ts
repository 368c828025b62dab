import { copyFileSync, readdirSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { tempFolder } from './tempFolder'

const ROOT = join(import.meta.dirname, '..', '..')

/** What `npm run build` has made. */
export const OUT_FOLDER = join(ROOT, 'out')

/** The build with this HTML in place of every page, for tests that play the page's part themselves. */
export function buildWithPage(html: string): string {
  const pages = ['window', 'proof', 'print'].map((page) => [`pages/renderer/${page}/index.html`, html])
  const folder = tempFolder({ 'package.json': '{ "type": "module" }', ...Object.fromEntries(pages) })
  const others = readdirSync(join(OUT_FOLDER, 'pages')).filter((name) => name !== 'renderer')
  for (const name of ['bridge', 'inject', 'workers', ...others.map((name) => join('pages', name))])
    symlinkSync(join(OUT_FOLDER, name), join(folder, name))
  symlinkSync(join(ROOT, 'node_modules'), join(folder, 'node_modules'))
  copyFileSync(join(OUT_FOLDER, 'main.js'), join(folder, 'main.js'))
  return folder
}
