import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import * as files from 'node:fs/promises'
import { join } from 'node:path'
import { describe, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder'
import { shortDigest } from '../../core/files/fitName'
import { makeSettingsStore } from './settingsStore'

vi.mock('node:fs/promises', { spy: true })

const busy = Object.assign(new Error('resource busy'), { code: 'EBUSY' })

function storeOn(content?: object | string) {
  const folder = tempFolder()
  const path = join(folder, 'settings.json')
  const put = (content: object | string) =>
    writeFileSync(path, typeof content === 'string' ? content : JSON.stringify(content))
  const read = (name = 'settings.json') => readFileSync(join(folder, name), 'utf8')
  if (content !== undefined) put(content)
  return { store: makeSettingsStore(folder), folder, put, read, onDisk: () => JSON.parse(read()) }
}

describe('reading and writing', () => {
  test('each key goes to the computer or to the slot, and what is unknown or odd stays as it is', async () => {
    const { store, read } = storeOn({
      future: [1],
      sidebarWidth: 5,
      scheme: 'sage',
      accounts: { ada: { future: 2, aiPrivate: true } },
    })
    await store.useSettingsOf('ada')
    const after = await store.update({ theme: 'dark', scheme: undefined, lastFolder: '/a', aiPrivate: undefined })
    expect(after).toEqual({
      theme: 'dark',
      sidebarVisible: true,
      sidebarWidth: 160,
      lastFolder: '/a',
      shelf: [],
      customLooks: [],
    })
    const file = { future: [1], sidebarWidth: 5, theme: 'dark', accounts: { ada: { future: 2, lastFolder: '/a' } } }
    expect(read()).toBe(JSON.stringify(file, null, 2))
  })

  test('changes and reads that overlap lose nothing', async () => {
    const { store, onDisk } = storeOn()
    const books = Array.from({ length: 20 }, (_, n) => `/book ${n}`)
    await Promise.all(
      books.flatMap((book) => [store.update(({ shelf }) => ({ shelf: [...shelf, book] })), store.get()]),
    )
    expect(onDisk().accounts[''].shelf).toEqual(books)
  })

  test('the file is read again only when another copy has changed it', async () => {
    const { store, folder } = storeOn()
    const own = await store.update({ theme: 'dark' })
    expect(await store.get()).toBe(own)
    await makeSettingsStore(folder).update({ lightSides: true })
    expect(await store.get()).toMatchObject({ theme: 'dark', lightSides: true })
  })

  test('a follower is waited for, may read, and cannot fail the change', async () => {
    const { store } = storeOn()
    const seen: unknown[] = []
    vi.spyOn(console, 'error')
      .mockImplementationOnce(() => {})
      .mockImplementationOnce(() => {})
    store.onChange(() => Promise.reject(busy))
    store.onChange(async (_, slot) => void seen.push([slot, (await store.get()).theme]))
    await store.useSettingsOf('ada')
    await store.useSettingsOf('ada')
    await store.update({ theme: 'dark' })
    expect(seen).toEqual([
      ['ada', 'system'],
      ['ada', 'dark'],
    ])
  })
})

describe('a file in trouble', () => {
  test.each(['{"theme": "da', '[1]', '"dark"', '7'])('%s is kept aside and reads as empty', async (text) => {
    const { store, read, onDisk } = storeOn(text)
    expect((await store.get()).theme).toBe('system')
    expect(read(`settings.unreadable-${shortDigest(text)}.json`)).toBe(text)
    await store.update({ theme: 'dark' })
    expect(onDisk().theme).toBe('dark')
  })

  test('a blank file is not worth keeping', async () => {
    const { store, folder } = storeOn(' \n')
    await store.get()
    expect(readdirSync(folder)).toEqual(['settings.json'])
  })

  test('a damaged file of which no copy can be kept is never replaced', async () => {
    const { store, folder, read } = storeOn('{"shelf')
    const obstacle = join(folder, `settings.unreadable-${shortDigest('{"shelf')}.json`)
    mkdirSync(obstacle)
    await expect(store.update({ theme: 'dark' })).rejects.toThrow('no copy of it could be kept')
    expect(read()).toBe('{"shelf')
    rmSync(obstacle, { recursive: true })
    expect((await store.update({ theme: 'dark' })).theme).toBe('dark')
  })

  test('while another program holds the file, the last settings stay and changes are refused', async () => {
    const { store, put, onDisk } = storeOn({ accounts: { ada: { shelf: ['/a'] } } })
    await store.useSettingsOf('ada')
    const newer = { accounts: { ada: { shelf: ['/a', '/b'] } } }
    put(newer)
    vi.mocked(files.readFile).mockRejectedValue(busy)
    expect((await store.get()).shelf).toEqual(['/a'])
    await expect(store.update({ theme: 'dark' })).rejects.toThrow('could not be read just now')
    await store.useSettingsOf('bo', 'id-bo')
    expect((await store.get()).shelf).toEqual([])
    expect(onDisk()).toEqual(newer)

    vi.mocked(files.readFile).mockReset()
    await store.update({ theme: 'dark' })
    expect(onDisk()).toEqual({ theme: 'dark', ...newer })
  })

  test('a change that could not be written is refused, and stored with the next', async () => {
    const { store, onDisk } = storeOn({})
    vi.mocked(files.rename).mockRejectedValueOnce(busy)
    await expect(store.update({ theme: 'dark' })).rejects.toThrow('Your settings could not be saved.')
    await store.update({ lightSides: true })
    expect(onDisk()).toMatchObject({ theme: 'dark', lightSides: true })
  })
})

describe('slots', () => {
  test('no account sees the keys of another, or those of nobody', async () => {
    const { store } = storeOn()
    await store.update({ lastFolder: '/nobody', theme: 'dark' })
    await store.useSettingsOf('__proto__')
    expect(await store.update({ shelf: ['/a'] })).not.toHaveProperty('lastFolder')
    await store.useSettingsOf('')
    expect(await store.get()).toMatchObject({ lastFolder: '/nobody', shelf: [], theme: 'dark' })
  })

  test('keys from before accounts wait for their owner, whose own keys win', async () => {
    const profile = { email: 'Ada@b.c' }
    const { store, onDisk } = storeOn({
      lastFolder: '/old',
      shelf: ['/old'],
      profile,
      accounts: { 'ada@b.c': { shelf: ['/new'] } },
    })
    await store.useSettingsOf('bo@b.c')
    expect(await store.get()).not.toHaveProperty('lastFolder')
    await store.useSettingsOf('ada@b.c')
    expect(onDisk()).toEqual({
      profile,
      legacyOwner: 'ada@b.c',
      accounts: { 'ada@b.c': { lastFolder: '/old', shelf: ['/new'] } },
    })
  })

  test('without accounts they move at once, and get no owner', async () => {
    const { store, onDisk } = storeOn({ lastFolder: '/old' })
    await store.useSettingsOf('local')
    expect(onDisk()).toEqual({ accounts: { local: { lastFolder: '/old' } } })
  })

  const old = { accountId: '1', shelf: ['/a'], lastFolder: '/a', edition: 'author' }

  test.each([
    [{ edition: 'editor' }, { ...old, edition: 'editor' }],
    [{ shelf: [] }, old],
    [{ shelf: ['/b'] }, { shelf: ['/b'], accountId: '1' }],
  ])('an account with a new address whose slot holds %j', async (own, after) => {
    const { store, onDisk } = storeOn({ accounts: { 'old@b.c': old, 'new@b.c': own } })
    await store.useSettingsOf('new@b.c', '1')
    expect(onDisk().accounts).toEqual({ 'old@b.c': old, 'new@b.c': after })
  })

  test('an address that passes to another account keeps its shelf, and the old slot is kept aside', async () => {
    const slot = { accountId: '1', accountKind: 'publisher', shelf: ['/a'] }
    const { store, read, onDisk } = storeOn({ accounts: { 'a@b.c': slot } })
    await store.useSettingsOf('a@b.c', '2')
    expect(onDisk().accounts['a@b.c']).toEqual({ accountId: '2', shelf: ['/a'] })
    const kept = JSON.parse(read(`settings.account-${shortDigest('a@b.c\n1')}.json`))
    expect(kept).toEqual({ email: 'a@b.c', keptAt: expect.any(String), ...slot })
  })
})
