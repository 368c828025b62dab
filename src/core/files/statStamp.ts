import type { Stats } from 'node:fs'

/** Differs after any write of the file, also one that puts the old modification time back. */
export function statStamp({ ino, size, mtimeMs, ctimeMs }: Stats): string {
  return `${ino} ${size} ${mtimeMs} ${ctimeMs}`
}
