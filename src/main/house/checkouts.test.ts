/*
 * Plays house check-outs and check-ins from start to finish against a stub backend, with one or
 * more computers signed in to the same house. Tests start from a finished import, often with an
 * editor who has unsaved work, and then arm a broken call or hold back an answer before the step
 * under test begins. The step is then repeated or overtaken by another computer. What counts
 * afterwards is the server's state, the files in the copies, and whether a copy was set aside.
 */
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, symlinkSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { describe, expect, test } from 'vitest'
import type { StubBackend } from '../../../test/support/backend/stubBackend'
import {
  AUTHOR,
  type Computer,
  computerOf,
  DESIGNER,
  EDITOR,
  HOUSE_ID,
  importedBook,
  LOW_WATER,
  MANAGER,
  stubbedHouse,
} from '../../../test/support/house'
import { historyOf, pageNames, tempBook } from '../../../test/support/tempBook'
import { writeFiles } from '../../../test/support/tempFolder'
import { filesUnder } from '../../core/files/folders'
import { markAiWork } from '../../core/house/copyRecord'
import { UNREACHABLE } from '../../shared/account/accountError'
import { NEW_BOOK_FOLDERS } from '../../shared/book/folders'
import { notHeld } from '../../shared/house/refusals'
import { openProject } from '../book/openBook'

const ONE = 'Chapters/One.md'
const TWO = 'Chapters/Two.md'
/**
 * Matches by the end of the path, so the same helper picks out a backend function by its name and
 * a picture by its extension, as with '.png'.
 */
const callOf =
  (name: string) =>
  ({ path }: { path: string }) =>
    path.endsWith(name)
const isCheckIn = callOf('house_check_in')

/** The connection breaks on the nth check-in, and on the question what became of it. */
function breakCheckIn(backend: StubBackend, when: 'before' | 'after', n = 1): void {
  // The count runs over check-ins alone, so uploads and state requests in between do not use it
  // up: n = 4 in an import of four parts means the last part.
  backend.failCall(n, when, isCheckIn)
  // Without this second break, a check-in whose answer was lost would be recognised at once by
  // asking for its version, and the caller would never see the failure.
  backend.failCall(1, 'before', callOf('house_part_versions'))
}

/** The editor has the text and the details checked out, and has written on the first page. */
async function editing() {
  const book = await importedBook()
  const eli = await computerOf(book.house, EDITOR)
  await eli.api.houseOpenBook(book.id)
  // This is written to the editor's copy and not checked in. The house is still at version 1 of
  // the text, so the next successful check-in makes version 2.
  await eli.write(ONE, 'An afternoon’s work.')
  return { ...book, eli }
}

// Follows one book through a whole round: import by `maya`, work by the editor, a return, and a
// refresh of the copy that `maya` had all along.
test('a book goes into the house, to an editor and back, and what is private stays behind', async () => {
  const files = { ...LOW_WATER, 'Journal/Diary.md': 'secret', 'Chapters/_ideas.md': 'secret' }
  const { house, maya, own, id, savedText } = await importedBook(files, { status: { 'Chapters/_ideas.md': 'work' } })
  expect(basename(maya.folder())).toBe(`Low Water (${id.slice(0, 8)})`)
  expect(maya.host.book.current()).toMatchObject({ bookId: id, house: { held: {}, houseName: 'Gull Books' } })
  // The id belongs to the house copy. The folder that the book was imported from does not get it.
  expect(own.stored().meta).not.toHaveProperty('id')
  expect(await maya.api.houseVersions(id, 'cover')).toMatchObject([{ note: 'Imported into the House Library' }])
  // Neither the diary nor the page with a leading underscore is in the saved text, while the
  // production notes travel with the chapters.
  expect(Object.keys(await savedText())).toEqual([ONE, TWO, 'Production Notes/Style.md'])

  const eli = await computerOf(house, EDITOR)
  expect(await eli.api.houseOpenBook(id)).toMatchObject({ editing: ['text', 'details'], notTaken: [] })
  expect([eli.read('Chapters/images/map.png'), eli.read('Cover/front.jpg')]).toEqual([
    LOW_WATER['Chapters/images/map.png'],
    'the front',
  ])
  // The page's status was set at the import, so its name could also have leaked through book.json,
  // even with the page itself left out.
  expect(eli.read('book.json')).not.toContain('_ideas')
  await eli.write(ONE, 'The tide ran out.')
  await eli.open().renameChapter(TWO, 'Flood')
  await eli.open().setBookMeta({ ...eli.host.book.current().meta, title: 'High Water' })
  // A part that someone else holds does not fail the request: the cover is taken, and the text
  // comes back in `notTaken` with the reason.
  expect(await maya.api.houseOpenBook(id, ['text', 'cover'])).toMatchObject({
    editing: ['cover'],
    notTaken: [{ part: 'text', why: expect.stringMatching(/ has it checked out$/) }],
  })
  expect(await eli.api.houseReturnBook(id, true, 'Tighter', true)).toMatchObject({
    saved: [
      { part: 'text', version: 2 },
      { part: 'details', version: 2 },
    ],
    notMarked: '',
    project: { house: { held: {} } },
  })

  // `maya` still has the cover checked out from the request above, so the refresh must bring in
  // the editor's text and details without touching her unsaved cover.
  writeFiles(maya.folder(), { 'Cover/back.txt': 'not checked in yet' })
  await maya.open().setChallenge({ start: '2026-11-01', days: 30, words: 50_000 })
  const project = await maya.api.houseOpen(id)
  expect(project).toMatchObject({ meta: { title: 'High Water' }, challenge: { days: 30 } })
  expect(project.journal).toMatchObject([{ file: 'Chapters/_ideas.md', status: 'work' }])
  expect(pageNames(project).sort()).toEqual(['Flood', 'One'])
  expect([maya.read(ONE), maya.read('Cover/back.txt')]).toEqual(['The tide ran out.', 'not checked in yet'])
  // The refresh replaced one chapter and dropped the other under its old name. The earlier words
  // of both must still be in History, under the file names they had.
  expect([await historyOf(project.folder, ONE), await historyOf(project.folder, TWO)]).toEqual([
    ['The tide went out.'],
    ['It came back.'],
  ])
})

test('one changed word sends no picture again, and a refresh fetches none that the copy has', async () => {
  const { backend, house, maya, eli, id } = await editing()
  // The import has uploaded pictures already, so the log is emptied to count just what the save
  // and the refresh send or fetch.
  backend.log.length = 0
  await eli.api.houseSaveVersion(id, '')
  await maya.api.houseOpen(id)
  expect(backend.log.filter(({ path }) => path.includes('/files/'))).toEqual([])
  // Version 2 still lists its picture although nothing was uploaded for it: the list is made from
  // the pictures of the saved part, not from what was sent this time.
  expect(house.state.versions.filter(({ part }) => part === 'text').map(({ files }) => files.length)).toEqual([1, 1])
  // Saving a version takes the part again straight away, so the text is still held, now on top of
  // version 2.
  expect(eli.host.book.current().house).toMatchObject({ held: { text: expect.any(String) }, versions: { text: 2 } })
})

describe('a picture that only private pages show', () => {
  const [SCAN, MAP] = ['Chapters/images/scan.jpg', 'Chapters/images/map.png']
  // The diary shows the scan through a picture link but just mentions map.png in its words. The
  // scan has to stay behind, while the map must go on reaching the other copies.
  const PRIVATE = { [SCAN]: 'my scan', 'Journal/Diary.md': '![](images/scan.jpg) Is map.png needed?' }
  // Looks at the stored bytes rather than at paths, so the scan would be found under whatever name
  // it had been uploaded.
  const hasScan = ({ objects }: StubBackend) => [...objects.values()].some(({ bytes }) => String(bytes) === 'my scan')

  test('stays out of an import', async () => {
    const { backend } = await importedBook({ ...LOW_WATER, ...PRIVATE })
    expect(hasScan(backend)).toBe(false)
  })

  test('stays out of a check-in unless the house has it, and outlasts a refresh and a setting aside', async () => {
    const { backend, maya, eli, id } = await editing()
    writeFiles(eli.folder(), PRIVATE)
    // The check-in takes effect and its answer is lost, so the next opening has to settle it. That
    // opening must neither set the copy aside nor remove the private scan.
    breakCheckIn(backend, 'after')
    await expect(eli.open().houseCheckIn('text', '')).rejects.toThrow(UNREACHABLE)
    await eli.api.houseOpen(id)
    await maya.api.houseOpen(id)
    expect([hasScan(backend), maya.read(MAP), await eli.api.houseSetAside(id)]).toEqual([false, 'a map', null])
    expect(eli.read(SCAN)).toBe('my scan')

    // Taking the details back forces a real setting aside. The private scan must then also be in
    // the new working copy, not just in the folder that was put away.
    await maya.api.houseTakeBack(id, 'details')
    await eli.api.houseOpen(id)
    expect([await eli.api.houseSetAside(id), eli.read(SCAN)]).toMatchObject([{ parts: ['details'] }, 'my scan'])
  })

  // Both copies have a scan.jpg with different contents. The one from the version takes the name,
  // and the private one moves to the records folder instead of being lost.
  test('is kept among the records when a version brings another of its name', async () => {
    const { maya, eli, id } = await editing()
    writeFiles(maya.folder(), PRIVATE)
    writeFiles(eli.folder(), { [SCAN]: 'a scan for the book' })
    await eli.open().houseCheckIn('text', '')
    await maya.api.houseOpen(id)
    const replaced = await filesUnder(maya.folder(), '.kvlettrow/replaced')
    expect([SCAN, ...replaced].map(maya.read)).toEqual(['a scan for the book', 'my scan'])
  })
})

test('a damaged version is named, and whoever saved it mends it from their copy', async () => {
  const { backend, house, maya, eli, id } = await editing()
  await eli.open().houseCheckIn('text', '')
  // Spoils the archive of the newest version in the stub's storage, while the version's entry in
  // the house stays as it was.
  backend.objects.get(`house/${house.state.versions.at(-1)!.path}`)!.bytes = Buffer.from('no archive')
  await expect(maya.api.houseOpen(id)).rejects.toThrow(/^The text on the server is not a part .* Version 2 .* by eli/)

  // An archive's path is made from its checkout, so a new checkout uploads beside the damaged
  // archive instead of being told that the path is already stored.
  await eli.api.houseCheckOut(id, 'text')
  await eli.open().houseCheckIn('text', '')
  await maya.api.houseOpen(id)
  expect(maya.read(ONE)).toBe('An afternoon’s work.')
})

test('a book whose pages stand at the top of its folder enters the house whole', async () => {
  // With pages at the top level, the book's own files lie next to private and unrelated ones, so
  // what may travel cannot be told from a chapters folder alone.
  const files = { 'One.md': 'one', 'Act 1/Two.md': 'two', 'images/a.png': 'a', '_ideas.md': 'secret', 'tax.txt': 'no' }
  const { house, maya, id } = await importedBook(files, {
    folders: { ...NEW_BOOK_FOLDERS, chapters: '', parts: ['Act 1'] },
  })
  const eli = await computerOf(house, EDITOR)
  await eli.api.houseCheckOut(id, 'text')
  // The list is exact: the underscore page and tax.txt never reach the editor's computer.
  expect(readdirSync(eli.folder()).sort()).toEqual(['.kvlettrow', 'Act 1', 'One.md', 'book.json', 'images'])
  // A page that the editor deleted must vanish from the other copy too, while the files there that
  // never belonged to the house stay.
  rmSync(join(eli.folder(), 'One.md'))
  await eli.open().houseCheckIn('text', '')
  expect(pageNames(await maya.api.houseOpen(id))).toEqual(['Two'])
  expect([maya.read('_ideas.md'), maya.read('tax.txt')]).toEqual(['secret', 'no'])
  await eli.api.houseSuggestCopy(id, 'developmental_editor')
  expect(eli.read('images/a.png')).toBe('a')
})

test('a folder that cannot be read refuses the check-in, by its name', async () => {
  const { house, eli } = await editing()
  const notes = join(eli.folder(), 'Production Notes')
  rmSync(notes, { recursive: true })
  // A link that points to itself exists but cannot be followed. Reading it gives an error, unlike
  // a folder that is simply gone, which could pass for deleted notes.
  symlinkSync(notes, notes)
  const before = house.stateText()
  await expect(eli.open().houseCheckIn('text', '')).rejects.toThrow('“Production Notes” could not be read')
  // The refusal has to come before anything is changed on the server, so the whole state is
  // compared and not just the versions.
  expect(house.stateText()).toBe(before)
})

// Three requests that end in the same backend call, house_check_out. Saving a version gets there
// as well, because it takes the part again after the check-in.
test.each([
  ['Check Out', (eli: Computer, id: string) => eli.api.houseOpenBook(id, ['text'])],
  ['Start Editing', (eli: Computer, id: string) => eli.api.houseCheckOut(id, 'text')],
  ['Save Version', (eli: Computer, id: string) => eli.api.houseSaveVersion(id, '')],
])('a part that %s took as the connection broke is not said to be on another computer', async (name, take) => {
  const { backend, house, eli, id } = await editing()
  const laptop = await computerOf(house, EDITOR)
  const holderOn = async ({ api }: Computer) => (await api.houseRecords(HOUSE_ID))?.[0]?.mine.access[0]?.holder
  // The first two need a free part to take. Saving a version needs one that is still held, so the
  // return is skipped for it.
  if (name !== 'Save Version') await eli.api.houseReturnBook(id, true, '', false)

  // Waiting for the arrival makes sure the server has the request before the line goes dead. The
  // part is then taken, but this computer never hears of it.
  const held = backend.hold('house_check_out')
  const taking = take(eli, id)
  await held.arrived
  backend.offline = true
  held.letGo()
  await expect(taking).rejects.toThrow(UNREACHABLE)
  backend.offline = false
  // The account is the same on both computers. The one that asked remembers that it was taking the
  // part, and so does not blame another computer; the laptop has no such memory and says
  // elsewhere.
  expect([await holderOn(eli), await holderOn(laptop)]).toEqual(['free', 'elsewhere'])

  // Opening again finds the checkout that the account already has and puts it into this copy,
  // rather than asking for a second one.
  expect(await eli.api.houseOpenBook(id, ['text'])).toMatchObject({ editing: expect.arrayContaining(['text']) })
  expect(await holderOn(eli)).toBe('here')
  // The remembered taking must not count forever. Once the part is returned and the laptop takes
  // it, this computer has to say elsewhere as well.
  await eli.api.houseReturnBook(id, true, '', false)
  await laptop.api.houseOpenBook(id, ['text'])
  expect(await holderOn(eli)).toBe('elsewhere')
})

describe('a check-in that broke off', () => {
  // The question about the checkout's version still gets through here, so the first call recovers
  // by itself and reports version 2 without a second try.
  test('counts when only its answer was lost', async () => {
    const { backend, eli } = await editing()
    backend.failCall(1, 'after', isCheckIn)
    expect(await eli.open().houseCheckIn('text', '')).toMatchObject({ version: 2 })
  })

  // The archive was uploaded before the check-in broke, under a path made from the checkout. The
  // second try therefore finishes version 2 with the old archive, even when the check-in had not
  // taken effect. If nothing was written since, that is the end of it; if something was, the part
  // is taken again and the new words follow as version 3.
  test.each([
    ['before', false, 2],
    ['after', false, 2],
    ['before', true, 3],
    ['after', true, 3],
  ] as const)('%s it took effect is finished by the next (written since: %s)', async (when, wroteOn, version) => {
    const { backend, house, eli, savedText } = await editing()
    // The mark is set before the break, so this also checks that the version which finishes the
    // work carries it, whichever way it was reached.
    await markAiWork(eli.folder(), ['text'])
    breakCheckIn(backend, when)
    await expect(eli.open().houseCheckIn('text', '')).rejects.toThrow(UNREACHABLE)
    if (wroteOn) await eli.write(TWO, 'And an evening’s.')
    const { project, ...answer } = await eli.open().houseCheckIn('text', '')
    expect([answer, Object.keys(project.house!.held)]).toEqual([{ version }, ['details']])
    expect(await savedText()).toMatchObject({ [ONE]: 'An afternoon’s work.', [TWO]: eli.read(TWO) })
    expect(house.state.versions.at(-1)).toMatchObject({ withAi: true })
  })

  // The first check-in did arrive and freed the part, which lets `maya` take it. The words written
  // afterwards can then not follow as a next version, whether she still holds the part or has
  // saved over it.
  test.each(['holds the part', 'has saved a version'])('sets later words aside when another %s', async (other) => {
    const { backend, maya, eli, id, savedText } = await editing()
    breakCheckIn(backend, 'after')
    await expect(eli.open().houseCheckIn('text', '')).rejects.toThrow(UNREACHABLE)
    await eli.write(TWO, 'And an evening’s.')
    await maya.api.houseCheckOut(id, 'text')
    if (other === 'has saved a version') await maya.open().houseCheckIn('text', '')

    await expect(eli.open().houseCheckIn('text', '')).rejects.toThrow(/as version 2.*your copy was set aside as “Low/)
    const { folder } = (await eli.api.houseSetAside(id))!
    expect(readFileSync(join(folder, TWO), 'utf8')).toBe('And an evening’s.')
    // The working copy goes back to the house's text, so the later words exist just in the folder
    // that was set aside.
    expect([eli.read(TWO), (await savedText())[TWO]]).toEqual(['It came back.', 'It came back.'])
    // The open window has to be told that files changed under it, or it would go on showing the
    // words that were moved away.
    expect(eli.window.events('book-changed')).toContainEqual({ files: expect.arrayContaining(['book.json', TWO]) })
  })

  // Opening is enough to settle the lost answer, even to read. The part is taken again on top of
  // version 2, which is why the return below has something to save as version 3.
  test.each(['to read', 'to edit'])('is followed by later words when the book is opened %s', async (how) => {
    const { backend, eli, id, savedText } = await editing()
    breakCheckIn(backend, 'after')
    await expect(eli.api.houseReturnBook(id, true, '', false)).rejects.toThrow(UNREACHABLE)
    await eli.write(TWO, 'And an evening’s.')
    await (how === 'to read' ? eli.api.houseOpen(id) : eli.api.houseOpenBook(id))
    expect([eli.read(TWO), await eli.api.houseSetAside(id)]).toEqual(['And an evening’s.', null])
    await eli.api.houseReturnBook(id, true, '', false)
    expect(await savedText(3)).toMatchObject({ [ONE]: 'An afternoon’s work.', [TWO]: 'And an evening’s.' })
  })

  // With nothing written since, copy and version are the same, so opening just ends the checkout
  // in the copy's record.
  test('sets nothing aside when it had arrived whole', async () => {
    const { backend, eli, id } = await editing()
    breakCheckIn(backend, 'after')
    await expect(eli.open().houseCheckIn('text', '')).rejects.toThrow(UNREACHABLE)
    expect((await eli.api.houseOpen(id)).house?.held).not.toHaveProperty('text')
    expect(await eli.api.houseSetAside(id)).toBeNull()
  })
})

test('a check-in from my other computer is not undone by this one’s older copy', async () => {
  const { house, eli, id, savedText } = await editing()
  const laptop = await computerOf(house, EDITOR)
  // The account's checkout is shared by its computers, so the laptop can write and check in
  // without taking the text first. Doing so ends the checkout that the first copy still has on
  // record.
  await laptop.api.houseOpen(id)
  await laptop.write(TWO, 'An evening at home.')
  await laptop.open().houseCheckIn('text', '')

  // That checkout has a version, but with other contents than this copy and not from an upload
  // made here. It is therefore reported as coming from another computer, and the older copy does
  // not become a version on top of it.
  await expect(eli.open().houseCheckIn('text', '')).rejects.toThrow(/another computer.*your copy was set aside/)
  expect([(await savedText())[TWO], eli.read(TWO)]).toEqual(['An evening at home.', 'An evening at home.'])
  expect(readFileSync(join((await eli.api.houseSetAside(id))!.folder, ONE), 'utf8')).toBe('An afternoon’s work.')
})

test('a chapter whose name cannot travel refuses the check-in, until it is renamed', async () => {
  const { eli, id, savedText } = await editing()
  writeFiles(eli.folder(), { 'Chapters/Agents.md': 'Two spies.' })
  // The refusal leaves the checkout as it is, so after the rename the same part can be checked in
  // without being taken again.
  await expect(eli.open().houseCheckIn('text', '')).rejects.toThrow('“Chapters/Agents.md” cannot go into the House')
  await eli.api.houseOpen(id)
  await eli.open().renameChapter('Chapters/Agents.md', 'Spies')
  await eli.open().houseCheckIn('text', '')
  expect(await savedText()).toMatchObject({ 'Chapters/Spies.md': 'Two spies.' })
})

test('a version that would make a private page one of the book’s is refused', async () => {
  const { maya, eli, id } = await editing()
  writeFiles(maya.folder(), { 'Journal/Diary.md': 'secret' })
  const book = JSON.parse(eli.read('book.json'))
  // Makes Journal the folder for notes, which travel with the text. In the copy that has a diary
  // there, the private page would become part of the book at the next check-in.
  const folders = { ...book.folders, journal: 'Elsewhere', notes: 'Journal' }
  writeFiles(eli.folder(), { 'book.json': JSON.stringify({ ...book, folders }) })
  // This passes, since the editor's copy has no diary of its own. The clash exists in the other
  // copy alone, and must be caught when that one is refreshed.
  await eli.open().houseCheckIn('text', '')
  await expect(maya.api.houseOpen(id)).rejects.toThrow('“Journal/Diary.md” would no longer be private')
})

test('a copy whose record is damaged is set aside, not overwritten', async () => {
  const { eli, id } = await editing()
  // The tagline is in neither a saved version nor a page's History, so overwriting the copy would
  // lose it for good.
  await eli.open().setBookMeta({ ...eli.host.book.current().meta, tagline: 'Not in any History' })
  writeFiles(eli.folder(), { '.kvlettrow/house.json': '' })
  await eli.api.houseOpen(id)
  const aside = await openProject(eli.host, (await eli.api.houseSetAside(id))!.folder)
  // The copy put away keeps the work but holds no parts, so nothing can be checked in from it by
  // mistake.
  expect([aside.meta.tagline, aside.house?.held]).toEqual(['Not in any History', {}])
})

test('a return that is finished by a second try leaves every part ready', async () => {
  const { backend, house, eli, id } = await editing()
  // The text is checked in and the details fail. On the second try the text is no longer held and
  // is not visited again, so it must have been marked ready in the first round.
  backend.failCall(2, 'before', isCheckIn)
  await expect(eli.api.houseReturnBook(id, true, '', true)).rejects.toThrow(UNREACHABLE)
  await eli.api.houseReturnBook(id, true, '', true)
  expect(house.state.plans.map(({ part, status }) => `${part} ${status}`)).toEqual(['text ready', 'details ready'])
})

test('a save waits for a check-in, and is then refused, or made when the part is still held', async () => {
  const { backend, eli, id, savedText } = await editing()
  // The check-in is held at the server while a save is started, and then let go. The save must not
  // be awaited before that: it waits for the check-in, and neither would ever finish.
  async function saveDuring(step: () => Promise<unknown>, text: string) {
    const answer = backend.hold('house_check_in')
    const running = step()
    await answer.arrived
    const saving = eli.open().saveChapter(ONE, text)
    answer.letGo()
    return (await Promise.all([saving, running]))[0]
  }
  // Saving a version takes the text again, so the waiting save finds it held and goes through. A
  // plain check-in gives the text up, and the save that waited for it is refused.
  expect(await saveDuring(() => eli.api.houseSaveVersion(id, ''), 'Second.')).toMatchObject({ ok: true })
  await expect(saveDuring(() => eli.open().houseCheckIn('text', ''), 'Third.')).rejects.toThrow(notHeld('text'))
  // The third text reached neither the file nor the house. The second was written after version 2
  // and went in with the check-in that followed.
  expect([eli.read(ONE), (await savedText())[ONE]]).toEqual(['Second.', 'Second.'])
})

test('saving a version does not take a part again that someone else has saved in between', async () => {
  const { backend, maya, eli, id } = await editing()
  const answer = backend.hold('house_check_in')
  const saving = eli.api.houseSaveVersion(id, '')
  // Version 2 is in the house by now and the text is free, but the editor's computer does not know
  // yet. That leaves room for someone else to save version 3.
  await answer.arrived
  await maya.api.houseCheckOut(id, 'text')
  await maya.open().houseCheckIn('text', '')
  answer.letGo()
  // The text counts as lost because the house is at version 3 and not at the 2 just saved, even
  // though nobody holds it. The save itself still succeeded for both parts.
  expect(await saving).toMatchObject({ lost: ['text'], saved: { length: 2 } })
  expect((await maya.api.houseBook(id)).state[0]).toMatchObject({ version: 3, heldBy: null })
})

test('a copy that lost a part is set aside whole, and the new one goes on with what is still held', async () => {
  const { house, maya, eli, id } = await editing()
  await eli.open().setBookMeta({ ...eli.host.book.current().meta, tagline: 'Lost with the details' })
  const diary = await eli.open().createPage({ section: 'journal', kind: 'chapter', name: 'Diary', text: 'Mine.' })
  // Both parts are marked, but the mark on the details belongs to the work that goes aside. The
  // new copy must keep just the one for the text.
  await markAiWork(eli.folder(), ['text', 'details'])
  await maya.api.houseTakeBack(id, 'details')
  await maya.api.houseCheckOut(id, 'details')
  await expect(eli.open().houseCheckIn('details', '')).rejects.toThrow(/took the details of this book back \(.+ has it/)

  const project = await eli.api.houseOpen(id)
  expect(project).toMatchObject({ meta: { tagline: '' }, house: { ai: ['text'] } })
  // The text is still held, so its unsaved work moves into the new copy, and so does the private
  // diary.
  expect([eli.read(ONE), eli.read(diary.file)]).toEqual(['An afternoon’s work.', 'Mine.'])

  // A second start on the same home folder: the note about the copy set aside has to outlive the
  // running program. It is handed out once, and the next question gets null.
  const again = await computerOf(house, EDITOR, eli.home)
  const note = await again.api.houseSetAside(id)
  expect(note).toEqual({ folder: expect.stringContaining(`${project.folder} (set aside `), parts: ['details'] })
  expect(await again.api.houseSetAside(id)).toBeNull()
  const aside = await openProject(again.host, note!.folder)
  expect([aside.meta.tagline, aside.house?.held]).toEqual(['Lost with the details', {}])
})

test('wherever a refresh breaks off, the copy is as it was', async () => {
  const { backend, maya, eli, id } = await editing()
  // With the details taken back, the refresh has to set the copy aside as well as fetch the new
  // cover, so the breaks fall into both kinds of work.
  await maya.api.houseTakeBack(id, 'details')
  await maya.api.houseCheckOut(id, 'cover')
  writeFiles(maya.folder(), { 'Cover/front.jpg': 'a new front' })
  await maya.open().houseCheckIn('cover', '')

  const folder = eli.folder()
  // Breaks the first call, then the second, and so on, until a refresh makes fewer calls than the
  // number armed and gets through. The unused break is cancelled so that it cannot hit a later
  // round.
  for (let call = 1; ; call++) {
    const failed = backend.failCall(call, 'before')
    const opened = await eli.api.houseOpen(id).catch(() => undefined)
    failed.cancel()
    if (opened) break
    // After a failure there must be exactly the one folder, with the old cover in it: no
    // half-built copy and none set aside.
    expect(readdirSync(dirname(folder))).toEqual([basename(folder)])
    expect(eli.read('Cover/front.jpg')).toBe('the front')
  }
  expect([eli.read(ONE), eli.read('Cover/front.jpg')]).toEqual(['An afternoon’s work.', 'a new front'])
})

test('a picture that is not what its name says is refused', async () => {
  const { backend, house, id } = await importedBook()
  for (const [path, stored] of backend.objects) if (path.endsWith('.jpg')) stored.bytes = Buffer.from('swapped')
  // A computer that has no copy yet is used, because it must fetch the picture and so meets the
  // swapped bytes.
  await expect((await computerOf(house, DESIGNER)).api.houseOpen(id)).rejects.toThrow('not what its name says')
})

test('letting go replaces the work, keeps it in History, and can be repeated', async () => {
  const { backend, eli, id } = await editing()
  // The server lets go of the text but the answer is lost. The copy's record still names both
  // parts, so the second try can go through them again and skip the checkout that has already
  // ended.
  backend.failCall(1, 'after', ({ path }) => path.endsWith('house_let_go'))
  await expect(eli.api.houseReturnBook(id, false, '', false)).rejects.toThrow(UNREACHABLE)
  expect(await eli.api.houseReturnBook(id, false, '', false)).toMatchObject({ letGo: ['text', 'details'] })
  expect([eli.read(ONE), await eli.api.houseSetAside(id)]).toEqual(['The tide went out.', null])
  expect(await historyOf(eli.folder(), ONE)).toContain('An afternoon’s work.')
  await expect(eli.open().houseLetGo('text')).rejects.toThrow('You are not editing that part.')
})

test('two accounts on one computer have a copy each, and a lost place is found again by its checkout', async () => {
  const { eli, id } = await editing()
  const elis = eli.folder()
  const become = (email: string) => eli.api.accountSignOut().then(() => eli.signIn(email))
  await become(DESIGNER)
  // The folder of the first account is left alone, and the second account's copy gets a number
  // after the same name.
  expect((await eli.api.houseOpen(id)).folder).toBe(`${elis} 2`)

  await become(EDITOR)
  // Without the list of places, the folder has to be recognised by the checkout in its own record.
  // Otherwise a fresh copy would be made and the unsaved page left behind.
  renameSync(join(eli.dataFolder, 'house-places.json'), join(eli.dataFolder, 'elsewhere.json'))
  expect((await eli.api.houseOpen(id)).folder).toBe(elis)
  expect(eli.read(ONE)).toBe('An afternoon’s work.')
})

test('wherever an import breaks off, the house has no book or one that can be opened and finished', async () => {
  const house = stubbedHouse()
  const [maya, own] = await Promise.all([computerOf(house, MANAGER), tempBook(LOW_WATER)])
  // The first part's calls stand for those of the other three.
  for (let call = 1; call <= 8; call++) {
    // The import works on the open book, and the end of a round leaves the house copy open, so the
    // author's folder has to be opened again.
    await openProject(maya.host, own.root)
    const known = house.state.books.length
    const failed = house.backend.failCall(call, call % 2 ? 'before' : 'after')
    const imported = await maya.api.houseImport(AUTHOR, 'notes', HOUSE_ID).catch(() => undefined)
    failed.cancel()
    const id = house.state.books[known]?.id
    // The break came before the house had the book, so there is nothing to finish in this round.
    if (!id) continue
    if (!imported) await maya.api.houseReturnBook(id, true, '', false)
    // A book whose import broke off is finished by an ordinary return. Version 1 for all four
    // parts shows that no part was saved twice on the way.
    expect((await maya.api.houseBook(id)).state.map(({ version }) => version)).toEqual([1, 1, 1, 1])
    await maya.api.houseOpen(id)
    expect(maya.read(ONE)).toBe('The tide went out.')
  }
  // One folder for each book in the house, so the broken attempts left no stray copies.
  expect(readdirSync(dirname(maya.folder()))).toHaveLength(house.state.books.length)
})

// From no book in the house at all to one with its four parts saved and just the last answer
// missing. The second import must lead to the same end from each of these.
test.each([
  ['the import', (backend: StubBackend) => backend.failCall(1, 'before', callOf('house_import'))],
  ['a picture', (backend: StubBackend) => backend.failCall(1, 'before', callOf('.png'))],
  ['the first check-in', (backend: StubBackend) => breakCheckIn(backend, 'before')],
  ['the answer to the first check-in', (backend: StubBackend) => breakCheckIn(backend, 'after')],
  ['the answer to the last check-in', (backend: StubBackend) => breakCheckIn(backend, 'after', 4)],
])('an import that broke off at %s is continued, with what was written since', async (_, breakOff) => {
  const house = stubbedHouse()
  const [maya, own] = await Promise.all([computerOf(house, MANAGER), tempBook(LOW_WATER)])
  await openProject(maya.host, own.root)
  breakOff(house.backend)
  await expect(maya.api.houseImport(AUTHOR, 'notes', HOUSE_ID)).rejects.toThrow(UNREACHABLE)
  await maya.write(ONE, 'Written in between.')
  // Asks for another mode than the first time. There must still be one book, and it takes the mode
  // of the second request.
  const { bookId, held } = (await maya.api.houseImport(AUTHOR, 'suggest', HOUSE_ID)).house!
  expect(house.state.books).toMatchObject([{ id: bookId, mode: 'suggest' }])
  await maya.api.houseOpen(bookId)
  expect([held, maya.read(ONE), readdirSync(dirname(maya.folder())).length]).toEqual([{}, 'Written in between.', 1])
})

test('a book that was imported whole, or opened since, is imported again as a second book', async () => {
  const { backend, house, maya, own } = await importedBook()
  const again = () => openProject(maya.host, own.root).then(() => maya.api.houseImport(AUTHOR, 'notes', HOUSE_ID))
  backend.failCall(1, 'before', isCheckIn)
  await expect(again()).rejects.toThrow(UNREACHABLE)
  // Opening the unfinished book turns its copy into a place of work. A further import must then
  // make a third book, since continuing into that copy could overwrite what was written there.
  const { folder } = await maya.api.houseOpen(house.state.books[1]!.id)
  await maya.write(ONE, 'Work in the house copy.')
  await again()
  expect([house.state.books.length, readFileSync(join(folder, ONE), 'utf8')]).toEqual([3, 'Work in the house copy.'])
})

test('a book that was handed back becomes the author’s own, and is still offered after a failed fetch', async () => {
  const { backend, house, id } = await importedBook()
  const ada = await computerOf(house, AUTHOR)
  await expect(ada.api.houseTakeHandBack(id)).rejects.toThrow('No such book was handed back to you.')
  house.changeBook(id, { handedBack: Date.now() })
  backend.failCall(1, 'before', ({ path }) => path.endsWith('.png'))
  await expect(ada.api.houseTakeHandBack(id)).rejects.toThrow(UNREACHABLE)
  // The failed fetch leaves no folder on record, so `here` is null and the book can still be asked
  // for.
  expect(await ada.api.houseAccess()).toMatchObject({ handedBack: [{ bookId: id, here: null }], closed: [id] })

  const project = await ada.api.houseTakeHandBack(id)
  // The author's book has no tie to the house any more: no house record, and an id of its own.
  expect([project.title, project.house, project.bookId === id]).toEqual(['Low Water', undefined, false])
  expect(existsSync(join(project.folder, 'Chapters/images/map.png'))).toBe(true)
  expect((await ada.api.houseAccess()).handedBack).toMatchObject([{ here: project.folder }])
})
