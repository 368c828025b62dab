/*
 * Runs the news, its pictures, the printer's figures and the switches through the host's `api`,
 * against a stub backend that can go offline, hold an answer back or lack columns. `onlineHost`
 * gives a host with accounts and that backend, `testHost` one without. Many tests change the stub
 * between two calls, so the order of their steps matters: what was loaded or kept before the
 * change is what the next answer is measured against.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test, vi } from 'vitest'
import { fastForwardTimers, onlineHost } from '../../../test/support/backend/onlineHost'
import type { Row } from '../../../test/support/backend/schema'
import { StubBackend } from '../../../test/support/backend/stubBackend'
import { tempBook } from '../../../test/support/tempBook'
import { testHost } from '../../../test/support/testHost'
import { BUILT_IN_LIST } from '../../shared/news/news'
import { SWITCHES_OFF } from '../../shared/news/switches'
import { BUILT_IN_POD } from '../../shared/print/podSpec'
import { MAKER_SITE } from '../../shared/shell/site'
import { NEWS_IMAGE_MAX_BYTES } from './newsThumbnail'

const PICTURE = '0a1b2c3d-0000-4000-8000-123456789abc.png'
const PNG = Buffer.from([137, 80, 78, 71, 1, 2, 3])
const PNG_URL = `data:image/png;base64,${PNG.toString('base64')}`
/**
 * The image is named as in a backend row, by its bare file name; the bytes belong to the stub's
 * storage or to a folder on disk.
 */
const ROW = { id: 'one', kind: 'news', title: 'Out now', url: `${MAKER_SITE}/get`, version: '2.0.0', image: PICTURE }

function backendWith(table: 'product_news' | 'print_specs' | 'app_switches', rows: Row[]): StubBackend {
  const backend = new StubBackend()
  backend.tables[table].rows = rows
  return backend
}

test('a build without accounts has the built-in answers, and asks nobody', async () => {
  const fetch = vi.fn()
  const { api } = await testHost({ fetch })
  expect(await api.productNews()).toEqual(BUILT_IN_LIST)
  expect([await api.newsThumbnail(PICTURE), await api.appUpdate()]).toEqual([null, null])
  expect(await api.appSwitches()).toEqual(SWITCHES_OFF)
  expect(await api.printSpecs()).toMatchObject({ id: BUILT_IN_POD.id })
  // This comes last, so that it also covers requests made at registration, where the switches and
  // the print specs start loading.
  expect(fetch).not.toHaveBeenCalled()
})

describe('the news', () => {
  test.each([
    [[], { version: '2.0.0', image: PICTURE }],
    [['image'], { version: '2.0.0', image: '' }],
    [['version', 'image'], { version: '', image: '' }],
  ])('comes from a backend that lacks the columns %j', async (lacks, item) => {
    const backend = backendWith('product_news', [ROW])
    const news = backend.tables.product_news
    // With `image` gone the first column set is refused and the second answers, so the version
    // survives; with both gone only the third does, and both fields come out empty.
    news.columns = news.columns.filter((name) => !lacks.some((lacking) => lacking === name))
    const { api } = await onlineHost({ backend })
    expect(await api.productNews()).toMatchObject({ items: [{ title: 'Out now', ...item }], offline: false })
  })

  test('without a network is the built-in list or the kept one, marked', async () => {
    const { api, backend, dataFolder } = await onlineHost({ backend: backendWith('product_news', [ROW]) })
    backend.offline = true
    // Nothing has been kept yet, so the built-in list is what remains.
    expect(await api.productNews()).toEqual({ ...BUILT_IN_LIST, offline: true })
    backend.offline = false
    const { items, at } = await api.productNews()
    // The file leaves out `offline`, which tells of one answer and not of the list.
    expect(readFileSync(join(dataFolder, 'news.json'), 'utf8')).toBe(JSON.stringify({ items, at }))
    backend.offline = true
    // `at` is still the time of the fetch, not of this call.
    expect(await api.productNews()).toEqual({ items, at, offline: true })
  })

  test('is answered after six seconds when the backend hangs, and a late list is dropped', async () => {
    fastForwardTimers()
    const kept = JSON.stringify({ items: [ROW], at: 5 })
    const { api, backend, dataFolder } = await onlineHost({ data: { 'news.json': kept } })
    const held = backend.hold('product_news')
    const news = api.productNews()
    // The request must have reached the backend before the clock moves, or the six seconds would
    // not be spent waiting for it.
    await held.arrived
    await vi.advanceTimersByTimeAsync(6000)
    // The answer is released only after the limit has passed, so the rows arrive when nobody uses
    // them any more. The kept list, known by its `at` of 5, is both returned and left as it was on
    // disk.
    held.letGo()
    expect(await news).toMatchObject({ items: [{ id: 'one' }], at: 5, offline: true })
    expect(readFileSync(join(dataFolder, 'news.json'), 'utf8')).toBe(kept)

    // An empty list in time is news too.
    await api.productNews()
    backend.offline = true
    expect(await api.productNews()).toMatchObject({ items: [], offline: true })
  })

  test('announces a newer release, but not to the edition for houses', async () => {
    const { api, host, backend } = await onlineHost({ backend: backendWith('product_news', [ROW]) })
    expect(await api.appUpdate()).toEqual({ version: '2.0.0', title: 'Out now', url: ROW.url })
    host.env.edition = 'typhane'
    expect(await api.appUpdate()).toBeNull()
    // Still one request, from the first call: the edition is checked before the news is asked for.
    expect(backend.calls('product_news')).toHaveLength(1)
  })

  test('has a development list, with a release and pictures of its own', async () => {
    // The app's version is set too, so that 1.0.0 counts as newer whatever the build says.
    const variables = { MRVA_NEWS_FAKE: '1', MRVA_NEWS_FAKE_RELEASE: '1.0.0', MRVA_APP_VERSION: '0.9.0' }
    const { api } = await testHost({ variables, data: { [`news-server-images/${PICTURE}`]: PNG } })
    const kinds = (await api.productNews()).items.map(({ kind }) => kind)
    // The rows go in as webinar, webinar, news, info, news, so this order shows that the cleaning
    // sorts them.
    expect(kinds).toEqual(['webinar', 'news', 'news', 'info', 'webinar'])
    expect(await api.appUpdate()).toMatchObject({ version: '1.0.0' })
    expect(await api.newsThumbnail(PICTURE)).toBe(PNG_URL)
  })
})

describe('a news picture', () => {
  test('is downloaded once, with a bare request; a name that is none asks nothing', async () => {
    // The kept file lacks a picture's first bytes, so it counts as absent and the download
    // replaces it.
    const { api, backend } = await onlineHost({ data: { [`news-thumbs/${PICTURE}`]: 'damaged' } })
    backend.objects.set(`news-images/${PICTURE}`, { type: 'image/png', bytes: PNG })
    // Starting the host makes requests of its own; without this they would be counted below.
    backend.log.length = 0
    for (const name of ['picture.png', PICTURE.replace('abc', 'ABC'), `../${PICTURE}`])
      expect(await api.newsThumbnail(name)).toBeNull()
    // The array's awaits run one after the other, so the second call finds the file that the first
    // one wrote.
    expect([await api.newsThumbnail(PICTURE), await api.newsThumbnail(PICTURE)]).toEqual([PNG_URL, PNG_URL])
    // One entry means one request, and its empty list of headers means that no account token went
    // with it.
    expect(backend.log.map(({ headers }) => [...headers])).toEqual([[]])
  })

  // The cases fail at different checks. The SVG has the bytes of a PNG but the wrong type, the
  // HTML the right type but the wrong bytes. The large one is padded with zeros to one byte over
  // the limit, so its beginning is still a PNG's.
  test.each([
    ['missing', undefined],
    ['of another type', { type: 'image/svg+xml', bytes: PNG }],
    ['no picture', { type: 'image/png', bytes: Buffer.from('<html>') }],
    ['too large', { type: 'image/png', bytes: Buffer.concat([PNG], NEWS_IMAGE_MAX_BYTES + 1) }],
  ])('that is %s is neither shown nor kept', async (_, object) => {
    const { api, backend, dataFolder } = await onlineHost()
    if (object) backend.objects.set(`news-images/${PICTURE}`, object)
    expect(await api.newsThumbnail(PICTURE)).toBeNull()
    expect(existsSync(join(dataFolder, 'news-thumbs'))).toBe(false)
  })
})

describe('the printer’s figures', () => {
  const spec = { ...BUILT_IN_POD, id: 'next-year', bleed: 0.25 }
  // What a row has beyond the spec: `active` serves the query, and the cleaned spec drops it.
  const active = { ...spec, active: true }

  test('are loaded once at the start, and kept for a run without a network', async () => {
    // The inactive row has to be left out by the query, or two rows would count as ambiguous.
    const backend = backendWith('print_specs', [{ ...BUILT_IN_POD, active: false }, active])
    const { api, home } = await onlineHost({ backend })
    expect(await api.printSpecs()).toEqual(spec)
    expect(backend.calls('print_specs')).toHaveLength(1)
    backend.offline = true
    // A second host on the same home folder stands for the next run, which has only the kept file
    // to go by.
    expect(await (await onlineHost({ home, backend })).api.printSpecs()).toEqual(spec)
    // The text `null` parses to a value, not to undefined, so it counts as given: the kept file is
    // not read, and the built-in figures take over.
    const override = await testHost({ home, variables: { MRVA_PRINT_SPEC: 'null' } })
    expect(await override.api.printSpecs()).toEqual(BUILT_IN_POD)
  })

  test('that were withdrawn do not come back while a later check waits for its answer', async () => {
    const backend = backendWith('print_specs', [{ ...active, maxPages: 90 }])
    const { api, host } = await onlineHost({ backend })
    host.book.set((await tempBook()).project)
    const refusals = async () => (await api.printOrderQuote(100)).problems.filter((problem) => /pages/.test(problem))
    expect(await refusals()).toEqual([expect.stringContaining('at most 90 pages')])
    // After this refresh the built-in figures are current, but the file on disk still has the
    // limit of 90 pages.
    backend.tables.print_specs.rows = []
    await api.printSpecs(true)

    const held = backend.hold('print_specs')
    const checking = api.printSpecs(true)
    await held.arrived
    // The check is under way and has no answer. Were the kept file read again at each load, the
    // withdrawn limit would show here.
    expect(await refusals()).toEqual([])
    held.letGo()
    await checking
  })

  test.each([
    ['no active row', []],
    ['two', [active, active]],
    ['a bad one', [{ ...active, bleed: 9 }]],
  ])('are the built-in ones again with %s, and the kept file stays', async (_, rows) => {
    const { api, backend, dataFolder } = await onlineHost({ backend: backendWith('print_specs', [active]) })
    backend.tables.print_specs.rows = rows
    expect(await api.printSpecs(true)).toEqual(BUILT_IN_POD)
    // The file has the spec from the load at the start; a refresh without a usable row writes
    // nothing.
    expect(readFileSync(join(dataFolder, 'print-specs.json'), 'utf8')).toBe(JSON.stringify(spec))
  })
})

describe('the switches', () => {
  test('are read without the account, again only on a refresh, and are off without a network', async () => {
    // The text 'true' is not the value true, so the load at the start leaves the switch off.
    const row = { key: 'picture_books', on: 'true' as unknown }
    const { api, backend, signIn } = await onlineHost({ backend: backendWith('app_switches', [row]) })
    await signIn('ada@books.example')
    row.on = true
    // The row is on by now, but without a refresh the answer is the one already loaded.
    expect(await api.appSwitches()).toEqual(SWITCHES_OFF)
    // The refresh replaces the shared promise, so the plain call after it gets the new answer
    // without another request.
    expect([await api.appSwitches(true), await api.appSwitches()]).toEqual(Array(2).fill({ pictureBooks: true }))
    backend.offline = true
    expect(await api.appSwitches(true)).toEqual(SWITCHES_OFF)
    // Three requests: at the start, at the refresh and at the one offline. None has a token,
    // though somebody is signed in.
    expect(backend.calls('app_switches').map(({ token }) => token)).toEqual([undefined, undefined, undefined])
  })

  // Both spellings of a switch are taken, and an unknown name beside it does no harm.
  test.each([
    ['other, picture_books', true],
    ['pictureBooks', true],
    ['', false],
  ])('follow MRVA_SWITCHES="%s" alone', async (MRVA_SWITCHES, pictureBooks) => {
    const { api, backend } = await onlineHost({ variables: { MRVA_SWITCHES } })
    expect(await api.appSwitches()).toEqual({ pictureBooks })
    // Even an empty variable counts as set, so the backend is not asked.
    expect(backend.calls('app_switches')).toEqual([])
  })
})
