// Finds free file names. A name is free only if no file system, whatever its case folding, would confuse it with
// another.

import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { nameKey } from '../../shared/book/names'
import { cutToBytes } from '../../shared/values'
import { errorCode, ifThere } from './errorCode'
import { exists } from './exists'
import { MAX_NAME_BYTES } from './fitName'
import { createAtomic } from './writeAtomic'

/** Leaves room within a file name's 255 bytes for what temporary names and record keys add. */
export const MAX_NEW_NAME_BYTES = 160

/** Every entry counts, also folders, links and hidden files. A folder that is not there yet has none. */
export async function namesIn(folder: string): Promise<string[]> {
  return (await ifThere(readdir(folder))) ?? []
}

/** Returns a `freeName` for many files of one folder: each name that it hands out counts as taken. */
export function nameGiver(taken: readonly string[]): (stem: string, extension: string, joiner?: string) => string {
  const keys = new Set(taken.map(nameKey))
  return (stem, extension, joiner = ' ') => {
    for (let number = 1; ; number++) {
      const tail = (number > 1 ? joiner + number : '') + extension
      const name = cutToBytes(stem, MAX_NEW_NAME_BYTES - 1 - Buffer.byteLength(tail)) + tail
      if (keys.has(nameKey(name))) continue
      keys.add(nameKey(name))
      return name
    }
  }
}

/** The first of "stem.ext", "stem 2.ext", "stem 3.ext"… that is not taken. A stem that is too long is cut. */
export function freeName(taken: readonly string[], stem: string, extension: string, joiner?: string): string {
  return nameGiver(taken)(stem, extension, joiner)
}

/** For an exported file: the first of "name.ext", "name (2).ext", "name (3).ext"… that the folder lacks. */
export async function numberedPath(folder: string, name: string, extension: string): Promise<string> {
  for (let number = 1; ; number++) {
    const tail = (number > 1 ? ` (${number})` : '') + extension
    const path = join(folder, cutToBytes(name, MAX_NAME_BYTES - tail.length) + tail)
    if (!(await exists(path))) return path
  }
}

/** Creates a file at `numberedPath`, whole or not at all: half a file would pass for the newest version. */
export async function createNumbered(
  folder: string,
  name: string,
  extension: string,
  content: Uint8Array,
): Promise<string> {
  for (;;) {
    const path = await numberedPath(folder, name, extension)
    try {
      await createAtomic(path, content)
      return path
    } catch (failure) {
      if (errorCode(failure) !== 'EEXIST') throw failure
    }
  }
}
