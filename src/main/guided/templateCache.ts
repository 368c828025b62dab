// The list, packs and covers that were fetched, so that a template can be shown and started again offline.

import { readdir, readFile, rm } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { readCache, writeCache } from '../../core/files/cacheFile'
import { PICTURE_KINDS, pictureKindOf } from '../../shared/book/pictures/pictureKind'
import { HANDOFF_EXT } from '../../shared/exchange/pack'
import { type BookTemplate, cleanTemplates } from '../../shared/guided/templates'
import { asRecord, isNumber, oneOf } from '../../shared/values'
import { pictureUrl } from '../pictureUrl'

const MAX_COVER_BYTES = 2 * 1024 ** 2

/** Undefined unless the bytes are a small picture of the kind that the name promises. */
export function coverKind(name: string, bytes: Buffer) {
  const kind = oneOf(['png', 'jpeg', 'webp'] as const, pictureKindOf(bytes))
  const isAsNamed = kind && PICTURE_KINDS[kind].extensions.includes(extname(name).toLowerCase())
  return isAsNamed && bytes.length <= MAX_COVER_BYTES ? kind : undefined
}

export const packName = (version: number) => `v${version}.${HANDOFF_EXT}`

async function removeAllBut(folder: string, keep: string[]): Promise<void> {
  for (const name of await readdir(folder).catch(() => [])) {
    if (!keep.includes(name)) await rm(join(folder, name), { recursive: true, force: true }).catch(() => {})
  }
}

/** Nothing here fails: what cannot be read or written is a miss. */
export function templateCache(dataFolder: string) {
  const home = join(dataFolder, 'templates')
  const listFile = join(home, 'templates.json')
  const files = join(home, 'files')
  const dropOtherVersions = ({ id, version }: BookTemplate) => removeAllBut(join(files, id), [packName(version)])

  return {
    async list(): Promise<{ items: BookTemplate[]; at: number | null }> {
      const { rows, at } = asRecord(await readCache(listFile))
      return Array.isArray(rows) && isNumber(at) ? { items: cleanTemplates(rows), at } : { items: [], at: null }
    },

    /** Also drops the packs that are no longer offered. */
    async keepList(rows: unknown[], at: number): Promise<void> {
      await writeCache(listFile, JSON.stringify({ rows, at }))
      const offered = cleanTemplates(rows).filter(({ active }) => active)
      await removeAllBut(
        files,
        offered.map(({ id }) => id),
      )
      await Promise.all(offered.map(dropOtherVersions))
    },

    async pack({ id, version, sizeBytes }: BookTemplate): Promise<Buffer | undefined> {
      const bytes = await readFile(join(files, id, packName(version))).catch(() => undefined)
      return !sizeBytes || bytes?.length === sizeBytes ? bytes : undefined
    },

    async keepPack(template: BookTemplate, bytes: Buffer): Promise<void> {
      await writeCache(join(files, template.id, packName(template.version)), bytes)
      await dropOtherVersions(template)
    },

    /** As a `data:` URL, or empty. Without `download`, only a cached cover is found. */
    async cover(path: string, download?: (path: string) => Promise<Buffer | undefined>): Promise<string> {
      if (!path) return ''
      const file = join(home, 'covers', path.replace(/[^\w.-]/g, '_'))
      const cached = await readFile(file).catch(() => undefined)
      const bytes = cached ?? (await download?.(path))
      const kind = bytes && coverKind(path, bytes)
      if (!kind) return ''
      if (!cached) await writeCache(file, bytes)
      return pictureUrl(kind, bytes)
    },
  }
}
