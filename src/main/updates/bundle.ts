// What a macOS bundle says of itself.

import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Updater } from '../../desktop/updater'
import { type Feed, readFeedFile } from '../../shared/updates/feed'
import { bundleOf } from '../../shared/updates/place'

function textOf(path: string): string {
  try {
    return readFileSync(path, 'utf8')
  } catch {
    return ''
  }
}

/** The identifier of the bundle that holds this executable, or the empty text. */
export function builtInAppId(executable: string): string {
  const bundle = bundleOf(executable)
  const plist = bundle && textOf(join(bundle, 'Contents', 'Info.plist'))
  return /<key>CFBundleIdentifier<\/key>\s*<string>([^<]*)<\/string>/.exec(plist)?.[1] ?? ''
}

export function builtInFeed({ resourcesFolder }: Updater): Feed | undefined {
  return readFeedFile(textOf(join(resourcesFolder, 'app-update.yml')))
}
