/*
 * Reads and writes templates on the server: rows in a table, packs and covers as files in a
 * storage bucket. `hostedTemplates` fetches the client from the account for each call, and most
 * answers pass through `dataOf`, which turns a reported error into a refusal in words. Callers get
 * raw rows and must clean them.
 */
import { refuse } from '../../shared/errors'
import { MAX_TEMPLATES } from '../../shared/guided/templates'
import type { Account } from '../account/account'
import { type Answer, downloadFrom, type Refusals, refuseFailed } from '../account/backendAnswers'

/**
 * The names are the table's columns, since `add` inserts the object as it is. `active` and the two
 * dates are read through `COLUMNS` but not written from here.
 */
export interface TemplateRow {
  id: string
  title: string
  description: string
  category: string
  version: number
  file_path: string
  /** Empty without a cover. */
  cover_path: string
  size_bytes: number
  chapters: number
}

/** Where the templates are. Rows come back unchecked; a failure is a sentence for the author. */
export interface TemplateBackend {
  signedIn(): Promise<boolean>
  isHouse(): Promise<boolean>
  list(): Promise<unknown[]>
  /** Null when this account sees no such row. */
  get(id: string): Promise<unknown>
  /** Never replaces a file. */
  upload(path: string, data: Buffer, contentType: string): Promise<void>
  download(path: string): Promise<Buffer>
  remove(path: string): Promise<void>
  add(row: TemplateRow): Promise<void>
  newVersion(row: TemplateRow): Promise<void>
}

const BUCKET = 'templates'
const COLUMNS =
  'id,title,description,category,version,file_path,cover_path,size_bytes,chapters,active,published_at,updated_at'

export function notAllowed(doing: string): never {
  return refuse(`The server did not allow ${doing}. Publishing templates is for Pellow Press’s own account.`)
}

const REFUSALS: Refusals = {
  notAllowed,
  tooLarge: 'This book is larger than the 50 MB the server takes for one file (pictures are usually why).',
}

/**
 * The client reports an error inside its answer instead of throwing, so it has to be looked for
 * here. `doing` names the action for the refusal, as in “reading the templates”.
 */
async function dataOf<T>(doing: string, request: PromiseLike<Answer & { data: T }>): Promise<T> {
  const answer = await request
  return answer.error ? refuseFailed(answer, doing, REFUSALS) : answer.data
}

export function hostedTemplates(account: Account): TemplateBackend {
  const table = async () => (await account.server()).from('book_templates')
  const bucket = async () => (await account.server()).storage.from(BUCKET)
  return {
    signedIn: async () => (await account.userId()) !== null,
    // Anything but a plain `true` counts as no, including an answer that carries an error.
    isHouse: async () => (await (await account.server()).rpc('is_house')).data === true,
    async list() {
      // Newest first, so that the limit cuts off the oldest templates.
      const rows = (await table()).select(COLUMNS).order('published_at', { ascending: false }).limit(MAX_TEMPLATES)
      return (await dataOf('reading the templates', rows.retry(false))) ?? []
    },
    // `maybeSingle` gives null for no match, where `single` would give an error. That keeps an
    // absent template apart from a failed request.
    get: async (id) =>
      dataOf('finding this template', (await table()).select(COLUMNS).eq('id', id).retry(false).maybeSingle()),
    async upload(path, data, contentType) {
      // With `upsert: false` a path that is already taken comes back as an error, which keeps the
      // promise that no file is replaced.
      await dataOf<unknown>('sending the file', (await bucket()).upload(path, data, { contentType, upsert: false }))
    },
    async download(path) {
      const downloading = downloadFrom(await account.server(), BUCKET, path)
      const file = await dataOf<Blob | null>('fetching the template', downloading)
      return file ? Buffer.from(await file.arrayBuffer()) : refuse('Could not finish fetching the template.')
    },
    remove: async (path) => void (await (await bucket()).remove([path])),
    add: async (row) => void (await dataOf('publishing this template', (await table()).insert(row))),
    // The id is split off to pick the row, and so is not among the fields being written.
    async newVersion({ id, ...fields }) {
      const doing = 'publishing the new version'
      // `select('id')` makes the update return the rows it changed. Without it there would be no
      // data, and every successful update would be reported as not allowed.
      const updated = await dataOf(doing, (await table()).update(fields).eq('id', id).select('id'))
      // Row security gives no error for an update: it matches no row.
      if (!updated?.length) notAllowed(doing)
    },
  }
}
