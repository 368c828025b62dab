// The folder of downloaded ebooks, and the index that tells which file is which.

import { basename, join } from 'node:path'
import { exists } from '../../core/files/exists'
import { makeFolders } from '../../core/files/folders'
import { createNumbered, numberedPath } from '../../core/files/freeName'
import { recordStore } from '../../core/files/recordStore'
import { writeAtomic } from '../../core/files/writeAtomic'
import { type ClubEbook, cleanEbook, ebookFileName } from '../../shared/club/ebooks'
import { refuse } from '../../shared/errors'
import { asRecord, isWhole } from '../../shared/values'
import type { Environment } from '../environment'

interface SavedEbook {
  file: string
  version: number
  sha256: string
  /** As it was listed then, since the backend may stop listing it. */
  ebook: ClubEbook
}

function plainName(name: unknown): name is string {
  return typeof name === 'string' && name.length <= 200 && /^[^.\\/\0][^\\/\0]*\.epub$/.test(name)
}

function cleanIndex(stored: unknown): Record<string, SavedEbook> {
  const index: Record<string, SavedEbook> = {}
  for (const [id, entry] of Object.entries(asRecord(stored))) {
    const { file, version, sha256, ebook: row } = asRecord(entry)
    const ebook = cleanEbook({ ...asRecord(row), id })
    if (ebook?.id === id && plainName(file) && isWhole(version, 0) && typeof sha256 === 'string')
      index[id] = { file, version, sha256, ebook: { ...ebook, filePath: '' } }
  }
  return index
}

export function clubBooks(env: Environment, isFake: boolean) {
  // A trial run leaves nothing in the real Documents folder.
  const parent = isFake || env.switches.MRVA_USER_DATA ? env.dataFolder : join(env.paths.documents, 'Folvane')
  const folder = join(parent, 'Club Books')
  const index = recordStore(join(env.dataFolder, 'club-books.json'), { clean: cleanIndex })

  /** An entry whose file is gone is passed over but not dropped: its disk may only be away. */
  async function stillThere(): Promise<SavedEbook[]> {
    const entries = Object.values(await index.read())
    const there = await Promise.all(entries.map(({ file }) => exists(join(folder, file)).catch(() => false)))
    return entries.filter((_, place) => there[place])
  }

  async function createFile(ebook: ClubEbook, bytes: Buffer): Promise<string> {
    const name = ebookFileName(ebook)
    if ((await numberedPath(folder, name, '.epub')).endsWith(`${name} (100).epub`))
      refuse(`There are already many copies of ${name}.epub in ${folder}.`)
    return basename(await createNumbered(folder, name, '.epub', bytes))
  }

  return {
    folder,

    /** The offered ebooks with their saved versions, then those that are saved but no longer offered. */
    async joinedWith(offered: ClubEbook[]): Promise<ClubEbook[]> {
      const saved = await stillThere()
      const unlisted = saved.map(({ ebook }) => ebook).filter(({ id }) => !offered.some((ebook) => ebook.id === id))
      return [...offered, ...unlisted].map((listed) => ({
        ...listed,
        keptVersion: saved.find(({ ebook }) => ebook.id === listed.id)?.version ?? null,
      }))
    },

    async pathOf(id: string): Promise<string> {
      const saved = (await stillThere()).find(({ ebook }) => ebook.id === id)
      return join(folder, saved?.file ?? refuse('That ebook is not in Club Books on this computer. Download it again.'))
    },

    /** A new version replaces the saved file under its name. No other file is ever replaced. */
    async save(ebook: ClubEbook, bytes: Buffer): Promise<void> {
      await index.update(async (entries) => {
        await makeFolders(folder)
        let file = entries[ebook.id]?.file
        if (file && (await exists(join(folder, file)))) await writeAtomic(join(folder, file), bytes)
        else file = await createFile(ebook, bytes)
        // Another ebook, whose file was deleted, may have had this name.
        const others = Object.entries(entries).filter(([, entry]) => entry.file !== file)
        const { id, version, sha256 } = ebook
        return { ...Object.fromEntries(others), [id]: { file, version, sha256, ebook: { ...ebook, filePath: '' } } }
      })
    },
  }
}
