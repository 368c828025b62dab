import { copyFileSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { ROOT } from './run.mjs'
import { whenChanged } from './stamp.mjs'

const FOLDER = join(ROOT, 'src/renderer/public/fonts')
const INPUTS = [
  'src/shared/fonts/catalogue.ts',
  'src/shared/fonts/fontSheet.ts',
  'scripts/fonts.mjs',
  'package-lock.json',
]
/** Those that let a font be embedded in a book that is sold, by their texts: some packages name another than they hold. */
const LICENCES = [
  { name: 'SIL Open Font License 1.1', words: /SIL OPEN FONT LICENSE Version 1\.1/i },
  { name: 'Apache License 2.0', words: /Apache License\s+Version 2\.0/ },
  { name: 'Bitstream Vera Fonts licence', words: /Bitstream Vera Fonts Copyright/ },
]

const inPackage = (slug, file) => join(ROOT, 'node_modules/@fontsource', slug, file)

/** The catalogue is TypeScript, which Node 20 cannot import as it is. */
async function loadCatalogue() {
  const esbuild = await import('esbuild')
  const contents = "export * from './fontSheet'"
  const stdin = { contents, resolveDir: join(ROOT, 'src/shared/fonts') }
  const { outputFiles } = await esbuild.build({ stdin, bundle: true, format: 'esm', write: false })
  return import(`data:text/javascript,${encodeURIComponent(outputFiles[0].text)}`)
}

function noticeLine({ family, slug }) {
  const text = readFileSync(inPackage(slug, 'LICENSE'), 'utf8')
  const licence = LICENCES.find(({ words }) => words.test(text))
  if (!licence) throw new Error(`May ${family} be embedded in a book that is sold?`)
  return `- ${family}: ${licence.name} (licenses/${slug}.txt)`
}

async function writeFonts() {
  const { FONT_SHEET, SHIPPED_FONTS, fontFiles, fontSheet } = await loadCatalogue()
  rmSync(FOLDER, { recursive: true, force: true })
  mkdirSync(join(FOLDER, 'licenses'), { recursive: true })
  for (const font of SHIPPED_FONTS) {
    for (const { file } of fontFiles(font)) copyFileSync(inPackage(font.slug, `files/${file}`), join(FOLDER, file))
    copyFileSync(inPackage(font.slug, 'LICENSE'), join(FOLDER, `licenses/${font.slug}.txt`))
  }
  writeFileSync(join(FOLDER, FONT_SHEET), fontSheet())
  writeFileSync(
    join(FOLDER, 'NOTICE.md'),
    `# The fonts and their licences\n\n${SHIPPED_FONTS.map(noticeLine).join('\n')}\n`,
  )
}

/** Fills the pages' fonts folder from the fonts' packages, unless it is up to date. */
export async function buildFonts() {
  const inputs = INPUTS.map((file) => readFileSync(join(ROOT, file), 'utf8'))
  await whenChanged(join(FOLDER, '.built'), inputs.join(), writeFonts)
}
