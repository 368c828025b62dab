/*
 * Publishes a small book as a template and starts new books from it, through the same api calls
 * the app makes. The hosted backend is a fake whose tables and stored objects a test can read,
 * change, hold back or make fail; the development one is a shared folder. The first tests follow a
 * template from publishing to an author's own book and its cached pack. The later ones lose
 * responses at chosen requests, then compare the table's rows with the stored files, since the two
 * must agree after each try.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { onlineHost } from '../../../test/support/backend/onlineHost'
import { developmentAccount } from '../../../test/support/fakeAccounts'
import { chapterFiles, tempBook } from '../../../test/support/tempBook'
import { tempFolder } from '../../../test/support/tempFolder'
import { type TestHost, testHost } from '../../../test/support/testHost'
import { createZip } from '../../core/archive/createZip'
import { readZip } from '../../core/archive/readZip'
import { UNREACHABLE } from '../../shared/account/accountError'
import type { AccountKind } from '../../shared/account/status'
import { NOT_THE_HOUSE } from '../../shared/guided/templates'
import { openProject } from '../book/openBook'

/**
 * The first three bytes are the JPEG signature, which is enough for the cover to be accepted. In
 * base64 the four bytes read `/9j/AQ==`.
 */
const JPEG = Buffer.from([255, 216, 255, 1])
const DRAFT = { templateId: '', title: 'Thirty Days', description: 'Prompts.', category: '' }

/**
 * Puts the word `secret` in the places that must stay out of a template: notes, journal, their
 * pictures, the book's id and its draft. A test can then search the whole pack for that one word.
 */
async function openSource({ host, api }: TestHost) {
  const book = await tempBook(
    {
      ...chapterFiles('One', 'Two'),
      'Production Notes/Plan.md': 'secret ![](images/plan.png)',
      'Chapters/images/plan.png': 'secret',
      'Journal/Monday.md': 'secret',
      'Cover/c.JPEG': JPEG,
    },
    {
      sentVersion: 4,
      named: { folder: 'Book', draft: 'secret' },
      challenge: { start: '2026-01-01' },
      status: { 'Chapters/One.md': 'review', 'Chapters/Two.md': 'done', 'Production Notes/secret.md': 'work' },
      meta: { id: 'secret', title: 'Source', author: 'Pellow', isbn: '9780306406157', cover: 'Cover/c.JPEG' },
    },
  )
  await openProject(host, book.root)
  // An empty `templateId` publishes a new template. An empty `retryKey` matches no earlier try, so
  // each such call stands alone.
  return (templateId = '', retryKey = '', title = DRAFT.title) =>
    api.forBook(book.root).templatesPublish({ ...DRAFT, templateId, title }, retryKey)
}

/**
 * Signs in an account that is both the house and a publisher, as publishing needs both.
 */
async function hosted() {
  const app = await onlineHost()
  const { backend } = app
  const table = backend.tables.book_templates
  backend.procedures.is_house = { run: (_, user) => user?.email === 'house@example.com' }
  backend.auth.user('house@example.com')
  backend.profileOf('house@example.com').kind = 'publisher'
  await app.signIn('house@example.com')
  // Keeps only the last part of each key, because the folder is a random id that a test cannot
  // predict.
  const files = () => [...backend.objects.keys()].map((key) => key.split('/').at(-1))
  return { ...app, table, files, publish: await openSource(app) }
}

function development(server: string, kind: AccountKind, owner = ''): Promise<TestHost> {
  const account = developmentAccount(`${kind}@example.com`, kind)
  return testHost({ variables: { ...account, MRVA_ACCOUNT_FAKE_OWNER: owner, MRVA_EXCHANGE_DIR: server } })
}

/**
 * Each setup gives the house's publish function and a second host for an author on the same
 * server, so one test holds both backends to the same rules.
 */
const BACKENDS = {
  async hosted() {
    const { publish, backend } = await hosted()
    const author = await onlineHost({ backend })
    await author.signIn('author@example.com')
    return { publish, author }
  },
  async development() {
    const server = tempFolder()
    const publish = await openSource(await development(server, 'publisher', '1'))
    return { publish, author: await development(server, 'author') }
  },
}

test.each(Object.entries(BACKENDS))('a published book becomes a book of an author’s own (%s)', async (_, setUp) => {
  const { publish, author } = await setUp()
  const { api } = author
  const { templateId } = await publish()
  expect(await api.templatesList()).toMatchObject({
    items: [
      { title: 'Thirty Days', category: 'Guided Journal', chapters: 2, cover: 'data:image/jpeg;base64,/9j/AQ==' },
    ],
    house: false,
  })

  // The outer spaces go, and the colon stays in the book's title but not in its folder's name.
  const { project, copies } = await api.templatesStart(templateId, ' Network: Notes ')
  expect([project.title, copies]).toEqual(['Network Notes', 1])
  expect(project).toMatchObject({
    meta: { title: 'Network: Notes', author: '', isbn: '', cover: '' },
    chapters: [{ name: 'One' }, { name: 'Two', status: 'done' }],
    bookId: expect.stringMatching(/^[\da-f-]{36}$/),
    startedFrom: { templateId, version: 1 },
  })
  // `join` turns undefined and null into empty text, so one comparison shows that all four values
  // are unset.
  expect([project.handoff, project.sentVersion, project.challenge, project.chapters[0]?.status].join('')).toBe('')
  const pack = readFileSync(join(author.dataFolder, 'templates/files', templateId, 'v1.kvbook'))
  // Each entry is unpacked before the search, since compressed bytes could hide the word.
  expect((await readZip(pack)).filter(({ data }) => data.includes('secret'))).toEqual([])

  // A refusal that holds the word "network" is not taken for a network failure.
  await expect(api.templatesStart(templateId, 'Network Notes')).rejects.toThrow(
    'already a folder named “Network Notes”',
  )
  expect(await api.templatesNameCheck('thirty DAYS', templateId)).toMatch('not the template’s (“Thirty Days”)')
  expect(await api.templatesNameCheck('network: notes', templateId)).toMatch(
    'already have a book named “Network: Notes”',
  )

  expect(await publish(templateId)).toMatchObject({ templateId, version: 2 })
  expect(await api.templatesStart(templateId, 'Second')).toMatchObject({ copies: 2 })
  // The newest start comes first, and the older book still records the version it was made from.
  expect((await api.templatesList()).started.map(({ version }) => version)).toEqual([2, 1])
  expect(readdirSync(join(author.dataFolder, 'templates/files', templateId))).toEqual(['v2.kvbook'])
})

// Each row grants one half of the right and lacks the other.
test.each<[AccountKind, string]>([
  ['publisher', ''],
  ['author', '1'],
])('publishing needs both the kind and the house: %s, owner %j', async (kind, owner) => {
  const publish = await openSource(await development(tempFolder(), kind, owner))
  await expect(publish()).rejects.toThrow(NOT_THE_HOUSE)
})

test('offline, the cached list shows, and a template starts only from a whole cached pack', async () => {
  const { api, backend, publish, dataFolder } = await hosted()
  const { templateId } = await publish()
  // Kept from the online call, to show that the offline list carries the time of the last fetch
  // and not the present one.
  const { at } = await api.templatesList()
  await api.templatesStart(templateId, 'First')
  backend.offline = true
  expect(await api.templatesList()).toMatchObject({
    offline: true,
    at,
    items: [{ cover: expect.stringMatching(/^data:/) }],
  })
  await api.templatesStart(templateId, 'Second')
  // The damaged pack has to be fetched again, and with the server offline that is what fails.
  writeFileSync(join(dataFolder, 'templates/files', templateId, 'v1.kvbook'), 'cut off')
  await expect(api.templatesStart(templateId, 'Third')).rejects.toThrow(UNREACHABLE)
})

test('a template that is taken down cannot be started, and its pack leaves the cache', async () => {
  const { api, table, publish, dataFolder } = await hosted()
  const { templateId } = await publish()
  await api.templatesStart(templateId, 'First')
  // The pack is still cached from the first start, so the refusal must come from the row and not
  // from a missing file.
  table.rows[0]!.active = false
  await expect(api.templatesStart(templateId, 'Second')).rejects.toThrow('no longer offered')
  await api.templatesList()
  expect(readdirSync(join(dataFolder, 'templates/files'))).toEqual([])
})

test('a hostile template gets its own sentence and leaves no folder', async () => {
  const { api, backend, publish, host } = await hosted()
  const { templateId } = await publish()
  const stored = backend.objects.get(`templates/${templateId}/v1.kvbook`)!
  // Repacks the real entries with one more, whose name points outside the new book's folder.
  stored.bytes = await createZip([...(await readZip(stored.bytes)), { name: '../out.md', data: JPEG }])
  await expect(api.templatesStart(templateId, 'Mine')).rejects.toThrow('holds a name that is not allowed (../out.md)')
  expect(existsSync(join(host.book.folder(), '../Mine'))).toBe(false)
})

test('an upload that arrived although its response was lost is removed again', async () => {
  const { backend, publish, files, table } = await hosted()
  backend.answerNext('cover-v1.jpg', () => {
    // The pack is uploaded first, so the first key is its own. Changing the file name gives the
    // path at which the cover would have arrived.
    const [pack = ''] = backend.objects.keys()
    backend.objects.set(pack.replace('v1.kvbook', 'cover-v1.jpg'), { type: 'image/jpeg', bytes: JPEG })
    throw new TypeError('fetch failed')
  })
  await expect(publish()).rejects.toThrow(UNREACHABLE)
  // The cover's upload was reported as failed, yet it has to be removed along with the pack.
  expect([files(), table.rows]).toEqual([[], []])
})

test.each([
  ['arrived', true],
  ['did not arrive', false],
])('a try that could not be confirmed, and %s, is published once by the next', async (_, arrived) => {
  const { backend, publish, files, table } = await hosted()
  // A first publish reads no row, so this catches the insert itself. The `failNext` inside then
  // breaks the read-back too, and the publisher cannot tell whether its row exists.
  backend.answerNext('/book_templates', () => {
    if (arrived) table.rows.push({ ...(backend.log.at(-1)?.body as object), active: true, published_at: '2020-01-01' })
    backend.failNext('/book_templates', 500, 'down')
    throw new TypeError('fetch failed')
  })
  await expect(publish('', 'dialog')).rejects.toThrow(UNREACHABLE)
  // The same key finds the earlier try. If its row arrived, only the words are updated and the
  // version stays 1; if not, the leftover files are replaced and the row is added under the same
  // id.
  expect(await publish('', 'dialog', 'Forty Days')).toMatchObject({ version: 1 })
  expect(table.rows).toMatchObject([{ version: 1, title: 'Forty Days' }])
  expect(files()).toEqual(['v1.kvbook', 'cover-v1.jpg'])

  // Another key is no retry, so the same book becomes a second template.
  await publish('', 'another dialog')
  expect(table.rows).toHaveLength(2)
})

test('a file that went live while the book was being packed is no leftover', async () => {
  const { backend, publish, table } = await hosted()
  const { templateId } = await publish()
  // Holds the read that tells the publisher the current version. The row moves to version 2
  // meanwhile, but the publisher goes on from version 1 and so also aims at `v2.kvbook`.
  const firstRead = backend.hold('/book_templates')
  const publishing = publish(templateId)
  await firstRead.arrived
  const live = { type: 'application/zip', bytes: JPEG }
  backend.objects.set(`templates/${templateId}/v2.kvbook`, live)
  Object.assign(table.rows[0]!, { version: 2, file_path: `${templateId}/v2.kvbook` })
  firstRead.letGo()
  await expect(publishing).rejects.toThrow()
  // `toBe` compares identity: the live file was neither removed as a leftover nor overwritten by
  // the upload.
  expect(backend.objects.get(`templates/${templateId}/v2.kvbook`)).toBe(live)
})

describe('when a new version is not confirmed', () => {
  const V1 = ['v1.kvbook', 'cover-v1.jpg']
  const BOTH = [...V1, 'v2.kvbook', 'cover-v2.jpg']

  // Publishes version 1 normally, then lets the test answer the update to version 2. Each `hold`
  // that is let go at once takes up one request and passes it on unchanged.
  async function failingUpdate(answer: (app: Awaited<ReturnType<typeof hosted>>) => Response) {
    const app = await hosted()
    const { templateId } = await app.publish()
    // Two requests read the row; the third is the update.
    app.backend.hold('/book_templates').letGo()
    app.backend.hold('/book_templates').letGo()
    app.backend.answerNext('/book_templates', () => answer(app))
    return { ...app, again: () => app.publish(templateId) }
  }

  test.each([
    ['an error', () => Response.json({ message: 'permission denied' }, { status: 403 })],
    ['an update that matches no row', () => Response.json([])],
  ])('%s takes the uploads away again', async (_, answer) => {
    // In both cases the read-back works and still names the files of version 1, so only the new
    // uploads are removed. The empty array is a successful response that changed nothing, and must
    // count as a failure too.
    const { again, files } = await failingUpdate(answer)
    await expect(again()).rejects.toThrow('The server did not allow publishing the new version.')
    expect(files()).toEqual(V1)
  })

  test('a row that was stored after all counts as done', async () => {
    // Applies the logged request to the row before losing the response. The read-back then finds
    // the path of version 2, and the publish succeeds without a second try.
    const { again, files } = await failingUpdate(({ table, backend }) => {
      Object.assign(table.rows[0]!, backend.log.at(-1)?.body)
      throw new TypeError('fetch failed')
    })
    expect(await again()).toMatchObject({ version: 2 })
    expect(files()).toEqual(BOTH)
  })

  test('nothing is removed while the row cannot be read, and the next try replaces the leftovers', async () => {
    // With the read-back failing as well, the row may name either version, so removing any file
    // could break a live template.
    const { again, files, backend } = await failingUpdate(({ backend }) => {
      backend.failNext('/book_templates', 500, 'down')
      throw new TypeError('fetch failed')
    })
    await expect(again()).rejects.toThrow(UNREACHABLE)
    expect(files()).toEqual(BOTH)
    expect(await again()).toMatchObject({ version: 2 })
    // One upload of the pack for each try: the second removed the leftover and sent its own.
    expect(backend.calls('v2.kvbook')).toHaveLength(2)
  })
})
