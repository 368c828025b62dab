// A module that is bundled into several scripts exists once in each, so a state of its own would be several states.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { build } from 'esbuild'
import { expect, test } from 'vitest'
import { scriptBuilds } from '../scripts/bundle.mjs'

const ROOT = join(import.meta.dirname, '..')

/** They may exist twice. */
const HARMLESS = [
  // Only the main window makes these addresses.
  'src/shared/book/pictures/assetUrl.ts: booksOpened',
  'src/shared/book/pictures/assetUrl.ts: changes',
  // It is only set up, while the module loads.
  'src/shared/pageHtml/markdownToHtml.ts: parser',
  // A cache of what follows from its keys.
  'src/shared/reviews/text/words.ts: parted',
]

/** The modules that several scripts hold. The pages, which are bundled apart too, use nearly all of `shared`. */
async function modulesInSeveral(): Promise<string[]> {
  const modules = new Map<string, number>()
  for (const options of scriptBuilds({})) {
    const { metafile } = await build({ ...options, write: false, metafile: true })
    for (const [script, { inputs }] of Object.entries(metafile.outputs)) {
      // A process of its own, which shares with the main process only files.
      if (script.endsWith('/connector.cjs')) continue
      for (const file of Object.keys(inputs).filter((file) => file.startsWith('src/')))
        modules.set(file, (modules.get(file) ?? Number(file.startsWith('src/shared/'))) + 1)
    }
  }
  return [...modules].filter(([, scripts]) => scripts > 1).map(([file]) => file)
}

/**
 * The names that a module declares at its top and changes later, or fills with what a `makeX` returns. A `let` that only
 * `??=` sets is a constant, made when it is first needed, and a `WeakMap` a cache of what follows from its keys.
 */
function stateOf(source: string): string[] {
  const inside = String.raw`(?:[!?]?\.\w+|!?\[[^\]]*\])`
  const changesOf = (name: string) => [
    String.raw`(?<!\b(?:let|const|typeof) )${name}${inside}* [-+*/%&|^]{0,2}=\s`,
    String.raw`${name}${inside}+ \?\?=`,
    String.raw`${name}${inside}*!?(?:\+\+|--)`,
    String.raw`${name}${inside}*!?\.(?:set|add|delete|clear|push|pop|shift|unshift|splice|sort|reverse|fill)\(`,
    String.raw`(?:\+\+|--|delete |Object\.assign\()${name}\b`,
  ]
  return [...source.matchAll(/^(?:export )?(?:let|const) (\w+)(.*)/gm)]
    .filter(([, name, rest]) => {
      if (/ = new WeakMap\b/.test(rest!)) return false
      const changed = new RegExp(String.raw`(?<![.\w'"])(?:${changesOf(name!).join('|')})`)
      return changed.test(source) || / = make\w+\(/.test(rest!)
    })
    .map(([, name]) => name!)
}

test('a module that is in several scripts holds no state', async () => {
  const found = (await modulesInSeveral()).flatMap((file) =>
    stateOf(readFileSync(join(ROOT, file), 'utf8')).map((name) => `${file}: ${name}`),
  )
  expect(found.sort()).toEqual(HARMLESS)
})
