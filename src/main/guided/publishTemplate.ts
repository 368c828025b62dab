import { randomUUID } from 'node:crypto'
import { extname } from 'node:path'
import { realPathInside } from '../../core/files/insideFolder'
import { readPlainFile } from '../../core/files/readPlainFile'
import { packTemplate } from '../../core/guided/templatePack'
import { PICTURE_KINDS } from '../../shared/book/pictures/pictureKind'
import type { ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import { assertStorable } from '../../shared/exchange/pack'
import { type BookTemplate, cleanTemplate, type TemplateDraft } from '../../shared/guided/templates'
import type { TemplateBackend, TemplateRow } from './templateBackend'
import { coverKind, packName } from './templateCache'

type Words = Omit<TemplateDraft, 'templateId'>

interface Upload {
  path: string
  data: Buffer
  type: string
}

async function coverUpload({ folder, meta }: ProjectRecord, stem: string): Promise<Upload | undefined> {
  const file = await realPathInside(folder, meta.cover).catch(() => undefined)
  const data = file && (await readPlainFile(file).catch(() => undefined))
  const kind = data ? coverKind(meta.cover, data) : undefined
  if (!data || !kind) return undefined
  return {
    path: stem + extname(meta.cover).toLowerCase().replace('.jpeg', '.jpg'),
    data,
    type: PICTURE_KINDS[kind].mediaType,
  }
}

async function removeUnnamed(backend: TemplateBackend, files: Upload[], stored?: BookTemplate): Promise<void> {
  for (const { path } of files) {
    if (path !== stored?.filePath && path !== stored?.coverPath) await backend.remove(path).catch(() => {})
  }
}

/** Uploads the files, then stores the row. It never removes a file that the stored row names, or might name. */
async function send(
  backend: TemplateBackend,
  files: Upload[],
  row: TemplateRow,
  store: 'add' | 'newVersion',
): Promise<void> {
  let uploaded = false
  try {
    for (const { path, data, type } of files) await backend.upload(path, data, type)
    uploaded = true
    await backend[store](row)
  } catch (failure) {
    // Perhaps the row was stored, and only the response was lost.
    const stored = cleanTemplate(await backend.get(row.id).catch(() => Promise.reject(failure)))
    if (uploaded && stored?.filePath === row.file_path) return
    // Also the upload that failed: it may have arrived.
    await removeUnnamed(backend, files, stored)
    throw failure
  }
}

async function prepare(project: ProjectRecord, words: Words, id: string, version: number) {
  const { data, chapters } = await packTemplate(project, version, words.title)
  assertStorable(data)
  const pack = { path: `${id}/${packName(version)}`, data, type: 'application/zip' }
  const cover = await coverUpload(project, `${id}/cover-v${version}`)
  const row: TemplateRow = {
    id,
    ...words,
    version,
    file_path: pack.path,
    cover_path: cover?.path ?? '',
    size_bytes: data.length,
    chapters,
  }
  return { files: cover ? [pack, cover] : [pack], row }
}

/** Returns the function that publishes a book. Call it one at a time. */
export function makeTemplatePublisher() {
  /** The last try. When both its response and the read-back were lost, it failed here and yet is on the server. */
  let last: { retryKey: string; templateId: string; row: TemplateRow } | undefined

  return async (
    backend: TemplateBackend,
    project: ProjectRecord,
    { templateId, ...words }: TemplateDraft,
    retryKey: string,
  ): Promise<TemplateRow> => {
    const tried = retryKey && last?.retryKey === retryKey && last.templateId === templateId ? last.row : undefined
    const knownId = templateId || tried?.id
    const before = knownId ? cleanTemplate(await backend.get(knownId)) : undefined
    if (tried && before?.filePath === tried.file_path && before.sizeBytes === tried.size_bytes) {
      // The book cannot have changed behind the dialog, but the words in it can.
      const row = { ...tried, ...words }
      await backend.newVersion(row)
      return row
    }
    if (templateId && !before)
      refuse('That template is not on the server any more. Publish this as a new template instead.')

    const { files, row } = await prepare(project, words, knownId ?? randomUUID(), (before?.version ?? 0) + 1)
    // An earlier try may have left files of these names, and an upload never replaces one.
    // The row is read afresh: that try's row may have arrived while the book was being packed.
    if (knownId) await removeUnnamed(backend, files, cleanTemplate(await backend.get(knownId)) ?? before)
    last = { retryKey, templateId, row }
    await send(backend, files, row, before ? 'newVersion' : 'add')
    return row
  }
}
