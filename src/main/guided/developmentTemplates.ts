// The templates' backend in a folder, for the development account. It keeps the hosted one's rules.

import { mkdir, readFile, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { recordStore } from '../../core/files/recordStore'
import { createAtomic } from '../../core/files/writeAtomic'
import { SIGN_IN_FIRST } from '../../shared/account/accountError'
import { refuse } from '../../shared/errors'
import { asList, asTime, isRecord } from '../../shared/values'
import type { Host } from '../host'
import { notAllowed, type TemplateBackend, type TemplateRow } from './templateBackend'

type Row = Record<string, unknown>

/**
 * One folder of 36 hex digits or dashes, then one file name with a known ending. The name cannot
 * hold a slash, so a path cannot lead deeper or back up.
 */
const FILE_PATH = /^[0-9a-f-]{36}\/[\w.-]+\.(kvbook|png|jpe?g|webp)$/i

export function developmentTemplates({ env, accountStatus }: Pick<Host, 'env' | 'accountStatus'>): TemplateBackend {
  const home = env.fakeServerFolder
  const table = recordStore(join(home, 'templates.json'), { clean: (rows) => asList(rows).filter(isRecord) })
  // The account is asked on each call, so signing out takes effect with the next one.
  const signedIn = async () => (await accountStatus()).signedIn
  const isHouse = async () => (await accountStatus()).owner === true

  async function assertHouse(): Promise<void> {
    if (!(await isHouse())) notAllowed('that')
  }

  function fileAt(path: string): string {
    return FILE_PATH.test(path) ? join(home, 'templates', path) : refuse('The server did not allow that file.')
  }

  async function list(): Promise<Row[]> {
    if (!(await signedIn())) refuse(SIGN_IN_FIRST)
    const house = await isHouse()
    // The house also sees rows that are taken down or not yet due. For others a row without
    // `active` counts as offered; only an explicit false hides it.
    return (await table.read()).filter(
      (row) => house || (row.active !== false && asTime(row.published_at) <= Date.now()),
    )
  }

  /** `change` gets the stored row of that id, and returns the fields that the backend itself sets. */
  async function store(row: TemplateRow, change: (stored: Row | undefined, now: string) => Row): Promise<void> {
    await assertHouse()
    // A template without a cover has an empty `cover_path`; the file's path then stands in for it,
    // so the check passes.
    if (![row.file_path, row.cover_path || row.file_path].every((path) => path.startsWith(`${row.id}/`)))
      refuse('The server did not allow that: a template’s files are its own.')
    await mkdir(home, { recursive: true })
    await table.update((rows) => {
      const stored = rows.find(({ id }) => id === row.id)
      // Later spreads win: the stored fields, then the sent row, then what the backend sets. A
      // field that neither of the last two holds, such as `published_at` on a new version, keeps
      // its stored value.
      const changed = { ...stored, ...row, ...change(stored, new Date().toISOString()) }
      // A new row has no stored one to leave out, so all the others stay.
      return [changed, ...rows.filter((other) => other !== stored)]
    })
  }

  return {
    signedIn,
    isHouse,
    list,
    get: async (id) => (await list()).find((row) => row.id === id) ?? null,
    async upload(path, data) {
      await assertHouse()
      await mkdir(dirname(fileAt(path)), { recursive: true })
      await createAtomic(fileAt(path), data)
    },
    async download(path) {
      // Looked up through `list`, so a file of a hidden row counts as not offered, and a
      // signed-out caller is refused before that.
      const offered = (await list()).some((row) => row.file_path === path || row.cover_path === path)
      if (!offered && !(await isHouse())) refuse('The server did not allow fetching the template.')
      return readFile(fileAt(path))
    },
    async remove(path) {
      await assertHouse()
      await rm(fileAt(path), { force: true })
    },
    add: (row) =>
      store(row, (stored, now) => {
        // The words are PostgreSQL's own for a second row with the same key.
        if (stored) refuse('duplicate key value violates unique constraint')
        return { active: true, published_at: now, updated_at: now }
      }),
    newVersion: (row) =>
      store(row, (stored, now) => {
        if (!stored) refuse('This template is not on the server.')
        const version = Number(stored.version)
        if (row.version < version) refuse(`A template’s version only goes up (it is at ${version}).`)
        // With version 2 stored, 1 is refused, 3 passes, and 2 passes only with the same file.
        // That last case lets a retry change the title or description alone.
        if (row.version === version && row.file_path !== stored.file_path)
          refuse(`A new file is a new version: raise the version (it is at ${version}) with it.`)
        return { updated_at: now }
      }),
  }
}
