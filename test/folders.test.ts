// The linter finds cycles between files. This finds them between folders, which can use each other through several files.
import { readdirSync, readFileSync } from 'node:fs'
import { join, posix } from 'node:path'
import { expect, test } from 'vitest'

/** For each folder of `side`: the other folders that it imports, each with one file that does. */
function importsOf(side: string) {
  const top = join(import.meta.dirname, '../src', side)
  const imports = new Map<string, Map<string, string>>()
  for (const name of readdirSync(top, { recursive: true, encoding: 'utf8' })) {
    const file = name.replaceAll('\\', '/')
    const [folder, inside] = file.split('/')
    if (!inside || !/\.tsx?$/.test(file) || file.includes('.test.')) continue
    for (const [, path] of readFileSync(join(top, file), 'utf8').matchAll(/(?:from |import[ (])'(\.\.\/.+?)'/g)) {
      const [other, within] = posix.join(file, '..', path!).split('/')
      if (within && other !== '..' && other !== folder)
        imports.set(folder!, (imports.get(folder!) ?? new Map()).set(other, file))
    }
  }
  return imports
}

test.each(['renderer', 'main', 'core'])('no folder of src/%s needs one that needs it', (side) => {
  const imports = importsOf(side)
  const seen = new Set<string>()
  const cycles: string[] = []
  function visit(folder: string, way: [folder: string, file: string][]): void {
    const start = way.findIndex(([passed]) => passed === folder)
    if (start >= 0) cycles.push([...way.slice(start).map(([, file]) => file), folder].join(' > '))
    if (seen.has(folder)) return
    seen.add(folder)
    for (const [other, file] of imports.get(folder) ?? []) visit(other, [...way, [folder, file]])
  }
  for (const folder of imports.keys()) visit(folder, [])
  expect(imports.size).toBeGreaterThan(1)
  expect(cycles).toEqual([])
})
