import { mkdirSync, mkdtempSync, realpathSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { onTestFinished } from 'vitest'

export type FileTree = Record<string, string | Uint8Array>

export function writeFiles(folder: string, files: FileTree): void {
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), content)
  }
}

/** A new folder with these files in it, removed when the test ends. */
export function tempFolder(files: FileTree = {}): string {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'penmark-')))
  // Only this form looks again for what a browser that is just ending has written meanwhile.
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 10 }))
  writeFiles(folder, files)
  return folder
}

/** A page "Caf\ufffd" that is listed and can't be read. Only Linux takes a name that is not Unicode. */
export function writeUnreadablePage(folder: string): void {
  writeFileSync(Buffer.concat([Buffer.from(join(folder, 'Caf')), Buffer.from([0xe9]), Buffer.from('.md')]), 'Lost')
}
