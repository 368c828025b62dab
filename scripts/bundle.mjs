import { readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { basename, join } from 'node:path'
import { buildSettings } from './buildSettings.mjs'
import { buildFonts } from './fonts.mjs'
import { ROOT } from './run.mjs'
import { whenChanged } from './stamp.mjs'

/** Each edition has its own, so that building one leaves a running copy of the other whole. */
export const outFolder = () => join(ROOT, process.env.MRVA_EDITION === 'typhane' ? 'out/typhane' : 'out')

function buildValues(packaged) {
  const { version } = JSON.parse(readFileSync(join(ROOT, 'package.json'), 'utf8'))
  return { packaged, version, env: buildSettings(process.env) }
}

function filesBelow(folder) {
  return readdirSync(join(ROOT, folder), { recursive: true })
    .map((file) => `${folder}/${file.replaceAll('\\', '/')}`)
    .filter((file) => /\.\w+$/.test(file) && !file.includes('.test.'))
}

function stateOf(file) {
  const { mtimeMs, size } = statSync(join(ROOT, file))
  return `${file} ${mtimeMs} ${size}`
}

/** `main.cjs` imports these while the browser starts. */
const loadedLater = {
  name: 'loaded-later',
  setup: ({ onResolve }) =>
    onResolve({ filter: /\/(startApp|shell)$/ }, ({ path, kind }) =>
      kind === 'dynamic-import' ? { path: `./${basename(path)}.js`, external: true } : undefined,
    ),
}

/**
 * The scripts that no page loads itself. What two of them use exists twice, unless one build makes both.
 *
 * @returns {import('esbuild').BuildOptions[]}
 */
export function scriptBuilds(values, sources = filesBelow('src')) {
  const define = { __BUILD__: JSON.stringify(values) }
  const common = { absWorkingDir: ROOT, bundle: true, outdir: outFolder(), define, logLevel: 'warning' }
  const entries = (pattern, folder, suffix) =>
    sources
      .filter((file) => pattern.test(file))
      .map((file) => ({ in: file, out: `${folder}/${basename(file, suffix)}` }))
  return [
    {
      ...common,
      entryPoints: [
        { in: 'src/main/startApp.ts', out: 'startApp' },
        { in: 'src/desktop/chromium/shell.ts', out: 'shell' },
        ...entries(/\.worker\.ts$/, 'workers', '.worker.ts'),
      ],
      platform: 'node',
      format: 'esm',
      target: 'node20',
      packages: 'external',
      splitting: true,
      chunkNames: 'chunks/[name]-[hash]',
      sourcemap: true,
    },
    // One file each, since a running connector outlives a rebuild's chunks, and `main.cjs` is to start the browser at
    // once. CommonJS starts faster, and loads Node's own modules only when they are needed.
    {
      ...common,
      entryPoints: [
        { in: 'src/main/main.ts', out: 'main' },
        { in: 'src/connector/main.ts', out: 'connector' },
      ],
      platform: 'node',
      format: 'cjs',
      target: 'node20',
      outExtension: { '.js': '.cjs' },
      define: { ...define, 'import.meta.dirname': '__dirname' },
      plugins: [loadedLater],
    },
    // These are injected before a page's own scripts, so each must be one classic script.
    {
      ...common,
      entryPoints: [
        ...entries(/^src\/bridge\/\w+\.ts$/, 'bridge', '.ts'),
        ...entries(/\.inject\.ts$/, 'inject', '.inject.ts'),
      ],
      format: 'iife',
    },
  ]
}

async function bundleScripts(sources, values) {
  const { build: bundle } = await import('esbuild')
  rmSync(join(outFolder(), 'chunks'), { recursive: true, force: true })
  await Promise.all(scriptBuilds(values, sources).map((options) => bundle(options)))
}

const MAIN_WINDOW = 'src/renderer/window/index.html'
const FRAME = 'src/desktop/chromium/page/index.html'

/**
 * The files of the main window's start. Each request costs milliseconds, and each file is parsed on one core: so a
 * few of like size. All that imports CSS stays in the last, which keeps the rules in order.
 */
const START_FILES = [
  { name: 'react', test: /node_modules.(react|scheduler)/ },
  { name: 'prosemirror', test: /node_modules.prosemirror-/ },
  { name: 'tiptap', test: /node_modules.@tiptap/ },
  { name: 'libraries', test: /node_modules.*js$/ },
  { name: 'shared', test: /src.shared/ },
  { name: 'window' },
].map((group) => ({ ...group, tags: ['$initial'] }))

/** Requests are answered in their order, and `warmUp.js` can only run once the stylesheets are there. */
const stylesFirst = {
  name: 'styles-first',
  transformIndexHtml: {
    order: 'post',
    handler: (html) => html.replace(/(<script.*?)(<link rel="stylesheet".*?>)/s, '$2\n    $1'),
  },
}

async function bundlePages(sources, values, dev) {
  const vite = await import('vite')
  const outDir = join(outFolder(), 'pages')
  const bundle = (pages, output) =>
    vite.build({
      configFile: join(ROOT, 'vite.config.ts'),
      define: { __BUILD__: JSON.stringify(values) },
      plugins: [stylesFirst],
      build: {
        outDir,
        emptyOutDir: false,
        copyPublicDir: pages.includes(MAIN_WINDOW),
        rolldownOptions: { input: pages.map((page) => join(ROOT, page)), output },
        // The browser's inspector cannot fetch a map through the shell, so a build to debug carries its maps inside.
        sourcemap: dev ? 'inline' : true,
        minify: !dev,
      },
    })
  rmSync(outDir, { recursive: true, force: true })
  // The two pages of the start are built apart, or what they share with other pages would be cut into small files.
  await Promise.all([
    bundle([MAIN_WINDOW], { codeSplitting: { groups: START_FILES } }),
    bundle([FRAME]),
    bundle(sources.filter((file) => file.endsWith('/index.html') && file !== MAIN_WINDOW && file !== FRAME)),
  ])
}

/** Builds the main process, the connector, the bridges and the pages into `out`, unless nothing has changed. */
export async function build({ packaged = false, dev = false } = {}) {
  await buildFonts()
  const values = buildValues(packaged)
  const sources = filesBelow('src')
  const inputs = [...sources, ...filesBelow('scripts'), 'package-lock.json', 'vite.config.ts'].map(stateOf)
  await whenChanged(join(outFolder(), '.built'), JSON.stringify([values, dev, inputs]), async () => {
    console.log('Building…')
    await Promise.all([bundleScripts(sources, values), bundlePages(sources, values, dev)])
  })
}
