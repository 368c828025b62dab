// A publishing house with a team, on the development server or on the stub of the hosted one.

import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { readPart } from '../../src/core/house/partFiles'
import { makeClient } from '../../src/main/account/backendClient'
import { openProject } from '../../src/main/book/openBook'
import { type HouseBackend, type NewHouseBook, partPath } from '../../src/main/house/backend'
import { fakeHouse } from '../../src/main/house/developmentHouse'
import { supabaseHouse } from '../../src/main/house/hostedHouse'
import { type Book, emptyState, type House, type HouseState, type Team } from '../../src/main/house/rules/state'
import { HOUSE_PARTS, type HousePart } from '../../src/shared/house/vocabulary'
import { houseSchema } from './backend/houseSchema'
import { onlineHost } from './backend/onlineHost'
import { StubBackend } from './backend/stubBackend'
import { tempBook } from './tempBook'
import { type FileTree, tempFolder } from './tempFolder'
import { testEnvironment } from './testHost'

export const PUBLISHER = 'petra@gull.example'
export const MANAGER = 'maya@gull.example'
export const EDITOR = 'eli@gull.example'
export const PROOFREADER = 'pia@gull.example'
export const DESIGNER = 'dan@gull.example'
/** Not on the team. */
export const AUTHOR = 'ada@books.example'

export const HOUSE_ID = '6011b00c-0000-4000-8000-000000000001'

const gullBooks = (changes?: Partial<House>): House => ({
  id: HOUSE_ID,
  name: 'Gull Books',
  team: {
    [PUBLISHER]: ['publisher'],
    [MANAGER]: ['project_manager'],
    [EDITOR]: ['developmental_editor'],
    [PROOFREADER]: ['proofreader'],
    [DESIGNER]: ['graphic_designer'],
  },
  invited: {},
  ...changes,
})

/** What both servers offer a test. The house is "Gull Books", with the id `HOUSE_ID`. */
export interface TestHouse {
  /** The backend as that person reaches it, without an application. */
  as(email: string): HouseBackend
  /** What the channels take as a person. */
  idOf(email: string): string
  /** For what only the server does, such as `{ handedBack: Date.now() }`. */
  changeBook(id: string, change: Partial<Book>): void
  /** Equal texts are equal states. */
  stateText(): string
}

/** On the development server. `defaultTeam` is that of the house with the empty id. */
export function seedHouse(changes?: Partial<House>, defaultTeam: Team = {}) {
  const folder = tempFolder({
    'houses.json': JSON.stringify([gullBooks(changes)]),
    'team.json': JSON.stringify(defaultTeam),
  })
  const stateFile = join(folder, 'house-server.json')
  const house: TestHouse = {
    as: (email) => fakeHouse(folder, () => email),
    idOf: (email) => email,
    stateText: () => [stateFile, join(folder, 'houses.json')].map((file) => readFileSync(file, 'utf8')).join(''),
    changeBook(id, change) {
      const state: HouseState = JSON.parse(readFileSync(stateFile, 'utf8'))
      Object.assign(state.books.find((book) => book.id === id)!, change)
      writeFileSync(stateFile, JSON.stringify(state))
    },
  }
  return {
    ...house,
    folder,
    /** The `variables` of `testHost` and `renderApp`, or the `env` of `launchApp`, with that person signed in. */
    variablesFor: (email: string, { managesHouses = false } = {}) => ({
      MRVA_ACCOUNT_FAKE: '1',
      MRVA_ACCOUNT_FAKE_EMAIL: email,
      MRVA_EXCHANGE_DIR: folder,
      MRVA_MANAGES_HOUSES: managesHouses ? '1' : '',
    }),
  }
}

/** On the stub. Give `backend` to `onlineHost` or `onlineApp`, and sign in there. */
export function stubbedHouse(changes?: Partial<House>, defaultTeam: Team = {}) {
  const [backend, state] = [new StubBackend(), emptyState(defaultTeam)]
  state.houses.push(gullBooks(changes))
  backend.add(houseSchema(backend, state))
  const env = testEnvironment({ build: { env: backend.buildSettings } })

  async function signIn(email: string) {
    const client = await makeClient({ env, fetch: backend.fetch })
    await client.auth.signInWithOtp({ email })
    await client.auth.verifyOtp({ email, token: backend.auth.codes.get(email)!, type: 'email' })
    return client
  }

  const clients: Record<string, ReturnType<typeof signIn>> = {}
  const house: TestHouse = {
    as: (email) =>
      supabaseHouse({
        server: () => (clients[email] ??= signIn(email)),
        accountStatus: async () => ({ on: true, signedIn: true, kind: 'author', ...backend.auth.user(email) }),
      }),
    idOf: (email) => backend.auth.user(email).id,
    stateText: () => JSON.stringify(state),
    changeBook: (id, change) => void Object.assign(state.books.find((book) => book.id === id)!, change),
  }
  return { ...house, backend, state }
}

/** Checks a held part in, with `text` in the place of a part file. */
export async function checkInText(backend: HouseBackend, book: string, part: HousePart, text: string = part) {
  const checkout = (await backend.state(book)).find((state) => state.part === part)!.myCheckout!
  await backend.upload(partPath(book, part, checkout), Buffer.from(text), 'application/zip')
  return backend.checkIn(checkout, '', [])
}

/** A manuscript for `importBook`. It is the house's own unless it has an author's address. */
export function newBook(id: string, details: Partial<NewHouseBook> = {}): NewHouseBook {
  return { id, title: 'Low Water', author: 'Ada Marsh', authorEmail: '', mode: 'notes', house: HOUSE_ID, ...details }
}

/** A book with version 1 of every part, to list and plan. It cannot be opened: `houseImport` makes one that can. */
export async function listedBook(
  house: TestHouse,
  { title = 'Low Water', authorEmail = AUTHOR } = {},
): Promise<string> {
  const [manager, book] = [house.as(MANAGER), crypto.randomUUID()]
  await manager.importBook(newBook(book, { title, authorEmail, mode: 'suggest' }))
  for (const part of HOUSE_PARTS) await checkInText(manager, book, part)
  return book
}

export const LOW_WATER: FileTree = {
  'Chapters/One.md': 'The tide went out.',
  'Chapters/Two.md': 'It came back.',
  'Chapters/images/map.png': 'a map',
  'Production Notes/Style.md': 'No semicolons.',
  'Cover/front.jpg': 'the front',
}

type StubbedHouse = ReturnType<typeof stubbedHouse>

/** That person's own computer, signed in. Give the `home` of an earlier one to start it again. */
export async function computerOf(house: StubbedHouse, email: string, home?: string) {
  const computer = await onlineHost({ backend: house.backend, home })
  await computer.signIn(email)
  const { api, host } = computer
  const folder = () => host.book.folder()
  return {
    ...computer,
    folder,
    /** The requests that change the open book. */
    open: () => api.forBook(folder()),
    read: (file: string) => readFileSync(join(folder(), file), 'utf8'),
    /** As the editor does it. Throws when the text is not saved. */
    async write(file: string, text: string) {
      await api.readChapter(file).catch(() => {})
      const result = await api.forBook(folder()).saveChapter(file, text)
      if (!result.ok) throw new Error(result.error)
    },
  }
}

export type Computer = Awaited<ReturnType<typeof computerOf>>

/** A real book that the manager has imported and has open, with the editor and the designer on it. */
export async function importedBook(files = LOW_WATER, keys: object = {}) {
  const house = stubbedHouse()
  const maya = await computerOf(house, MANAGER)
  const own = await tempBook(files, { meta: { title: 'Low Water', author: 'Ada Marsh' }, ...keys })
  await openProject(maya.host, own.root)
  const id = (await maya.api.houseImport(AUTHOR, 'suggest', HOUSE_ID)).house!.bookId
  await maya.api.houseAssign(id, house.idOf(EDITOR), 'developmental_editor', false)
  await maya.api.houseAssign(id, house.idOf(DESIGNER), 'graphic_designer', false)

  /** The files of a saved version of the text, by default the newest. */
  async function savedText(version?: number): Promise<Record<string, string>> {
    const saved = house.state.versions.filter((one) => one.book === id && one.part === 'text')
    const { path } = saved.at(version ? version - 1 : -1)!
    const { entries } = await readPart('text', house.backend.objects.get(`house/${path}`)!.bytes)
    return Object.fromEntries(entries.map(({ name, data }) => [name.slice('text/'.length), data.toString()]))
  }
  return { house, backend: house.backend, maya, own, id, savedText }
}
