/*
 * Runs the Cover Designer inside the whole rendered app, on a book made of real files, and works
 * it mostly through clicks and keys. Each test opens its own book with openCover, which writes the
 * design file, goes to the cover area and waits for the designer to appear. Results are read
 * either from the designer's state or from the design file, after saved() has waited for idle and
 * flushed what was pending. Several tests bring about a clash on purpose, such as a failed write,
 * a change from outside or a task that ends late, so the order of their steps matters.
 */
import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { act, fireEvent, screen, waitFor, within } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { expect, onTestFinished, test, vi } from 'vitest'
import { COVER_META, coverOf, startingCover } from '../../../test/support/covers'
import { renderApp } from '../../../test/support/renderApp'
import { tempBook } from '../../../test/support/tempBook'
import type { CoverDesign } from '../../shared/cover/design'
import { lineLayer, textLayer } from '../../shared/cover/layers'
import type { HouseCopy } from '../../shared/house/houseCopy'
import { notHeld } from '../../shared/house/refusals'
import { exportCover, templateSpec } from './fileCommands'
import { isSuggested } from './layoutCommands'
import { measureText } from './measureText'
import { coverOf as coverState } from './state'
// Compiled now, not while a test waits for the lazy screens.
import './CoverControls'
import './CoverScreen'
import './TemplatesPane'

// Text measures 0 wide in these tests unless one queues another answer.
vi.mock('./measureText', () => ({ measureText: vi.fn(async () => 0) }))

const FILE = 'Cover/cover-design.json'
/**
 * The fixed id lets typeTitle find the box on the canvas. The object is shared by many tests,
 * which copy it rather than change it.
 */
const TITLED = coverOf([textLayer('title', 'front', { id: 'title' })])

/**
 * A design given as a string is written to the file untouched, which is how a damaged file gets
 * in; an object is turned into JSON first.
 */
interface Given {
  design?: CoverDesign | string
  pages?: number
  keys?: object
}

async function openCover({ design = TITLED, pages, keys }: Given = {}) {
  const files = {
    'Chapters/One.md': 'One',
    [FILE]: typeof design === 'string' ? design : JSON.stringify(design),
    ...(pages && { '.kvlettrow/pages.json': JSON.stringify({ pages }) }),
  }
  // A test's own meta replaces this one whole, so tests that change one field spread COVER_META
  // into theirs.
  const app = await renderApp({ files, keys: { meta: COVER_META, ...keys } })
  // Looked up afresh at each call, because opening the area again or another book may put a
  // different designer in the store. Tests that need the earlier one keep it in a variable.
  const designer = () => coverState(app.root()).designer!
  const idle = () => waitFor(() => expect(designer().state).toMatchObject({ loaded: true, busy: null }))
  await act(() => app.root().goToArea('cover'))
  await screen.findByRole('region', { name: 'Cover Designer' })
  // Reads the file as it is at this moment, without waiting or saving. Use it where the test must
  // show that something else did the save.
  const stored = (): CoverDesign => JSON.parse(app.book.read(FILE))
  async function saved() {
    // Waits first, so that a load or a task still running can't change the design after the flush.
    await idle()
    await act(() => designer().flush())
    return stored()
  }
  return { ...app, designer, idle, stored, saved }
}

/**
 * Waits until at least one match is there and clicks the first, so a name that occurs twice on the
 * screen is no error.
 */
const press = async (name: string | RegExp, role = 'button') =>
  userEvent.click((await screen.findAllByRole(role, { name }))[0]!)
const canvas = () => screen.getByRole('application')

/**
 * Needs a layer with the id "title" on the canvas. The click picks it and brings up its field; the
 * words then arrive key by key, each a change of its own.
 */
async function typeTitle(text: string) {
  await userEvent.click(canvas().querySelector('[data-layer="title"]')!)
  const field = screen.getByRole('textbox', { name: 'The words in this box' })
  await userEvent.clear(field)
  await userEvent.type(field, text)
}

test('a damaged design opens the start screen, and a theme starts a cover for the known pages', async () => {
  const { saved } = await openCover({ design: '{"layers": [', pages: 312 })
  await press('Midnight', 'radio')
  // Focus and Enter rather than a click, so the theme is started from the keyboard.
  act(() => screen.getByRole('button', { name: /Theme 3/ }).focus())
  await userEvent.keyboard('{Enter}')
  await waitFor(() => expect(canvas()).toHaveFocus())
  expect(await saved()).toMatchObject({ template: 'framed', scheme: 'midnight', pages: 312 })
  // Starting a cover is no step of its own: there is nothing before it to go back to.
  expect(screen.getByRole('button', { name: 'Undo' })).toBeDisabled()
})

test('a Hebrew book’s cover starts aligned to the right, in faces that have its letters', async () => {
  const { saved } = await openCover({ design: '{}', keys: { meta: { ...COVER_META, language: 'he' } } })
  await press(/Theme 3/)
  await screen.findByRole('application')
  const { bound, layers } = await saved()
  const boxes = layers.filter((layer) => layer.kind === 'text')
  // Takes the first family of each box's font list; the Set drops repeats but keeps the order in
  // which they first occur.
  expect([bound, ...new Set(boxes.map(({ font }) => font.split(',')[0]))]).toEqual([
    'right',
    "'Rubik'",
    "'Frank Ruhl Libre'",
  ])
  expect(boxes.find(({ source }) => source === 'description')).toMatchObject({ align: 'right' })
})

test('a book thicker than the canvas draws is told so, and its figures and its own cover file go by its true count', async () => {
  // The uploaded file is noted as made for 900 pages, the true count. Measured against the 828
  // that are drawn, it would wrongly seem out of date.
  const meta = { ...COVER_META, printCover: 'Cover/own.png', printCoverFor: { pages: 900, paper: 'white' } }
  const { designer, saved } = await openCover({ design: { ...TITLED, paper: 'white' }, pages: 900, keys: { meta } })
  expect(await saved()).toMatchObject({ pages: 828 })
  act(() => designer().set({ view: 'wrap', mode: 'upload' }))
  await screen.findByText(/This book has 900 pages, and the spine is drawn here for 828/)
  // 2.027 in over 900 pages is about 0.00225 in a page; the 828 pages drawn would come to only
  // about 1.86 in.
  expect(await screen.findByRole('region', { name: 'A cover made elsewhere' })).toHaveTextContent('Spine: 2.027 in.')
  expect(screen.queryByText(/Your printed cover file was made for/)).toBeNull()
  expect(templateSpec(designer().state).pages).toBe(900)
})

test('a house copy’s cover locks when its check-out ends, and an eBook export then leaves the details alone', async () => {
  const { store, root, designer, saved } = await openCover()
  // Replaces what this copy holds of the house book. Each call gives the full set, so holding the
  // cover later also lets go of the details.
  const hold = (held: HouseCopy['held']) => {
    const house = { bookId: 'book', title: 'Low Tide', held, versions: { text: 1, look: 1, cover: 1, details: 1 } }
    act(() => store.setState({ project: { ...root().project!, house } }))
  }
  hold({ details: 'out' })
  act(() => void designer().updateLayer('title', { text: 'Ebb' }))
  // The refused edit must show in two ways: the notice says why, and the saved title still has no
  // words of its own.
  expect(root().notice).toBe(notHeld('cover'))
  expect((await saved()).layers[0]).toMatchObject({ text: null })
  await press('Upload', 'tab')
  expect(screen.getByRole('button', { name: 'Upload a whole cover' })).toBeDisabled()

  const made = { path: '/elsewhere/front.jpg', cover: 'Cover/front.jpg', notes: [] }
  // Only the call that makes the file is replaced, so no real export runs. It reports a cover
  // path, which the check below needs: the path is there, yet the details keep their empty cover.
  Object.assign(designer(), { api: { coverMake: async () => made } })
  await act(() => exportCover(designer(), 'kindle', false))
  expect(designer().state).toMatchObject({ problem: null, notice: { made }, meta: { cover: '' } })

  // The other way round: with only the cover held, the checkbox about file names is locked and the
  // same edit as before goes through.
  hold({ cover: 'out' })
  await press('Export', 'tab')
  expect(screen.getByRole('checkbox', { name: 'Name the files with the author too' })).toBeDisabled()
  act(() => void designer().updateLayer('title', { text: 'Ebb' }))
  expect((await saved()).layers[0]).toMatchObject({ text: 'Ebb' })
})

test('after an export to which the printer would object, its objections are in sight', async () => {
  const { designer } = await openCover({ pages: 60 })
  // The export succeeds and still carries a note. The test never opens the Export page itself, so
  // the heading can only be in sight because the export brought it there.
  const made = { path: '/elsewhere/wrap.pdf', notes: ['KDP prints words on the spine only from 79 pages.'] }
  Object.assign(designer(), { api: { coverMake: async () => made } })
  await press('Export for KDP')
  expect(await screen.findByRole('heading', { name: 'When the cover is ready' })).toBeVisible()
})

test('a failed save stays in sight and pending, and holds back an export and another book', async () => {
  const { book, root, saved, idle, shell } = await openCover({ pages: 200 })
  rmSync(join(book.root, FILE))
  // A folder with something in it now sits where the design file belongs, so every write to that
  // path fails until it is removed.
  mkdirSync(join(book.root, FILE, 'in the way'), { recursive: true })
  // An export would draw its pages through this call. It must stay unused, as the file would
  // otherwise lack the change that could not be saved.
  shell.openHiddenPage = vi.fn()
  await typeTitle('Ebb')
  await press('Export for KDP')
  await idle()
  expect(screen.getByText(/^The cover is not saved yet/)).toBeVisible()
  expect(shell.openHiddenPage).not.toHaveBeenCalled()
  // Leaving the book has to fail as well, or the unsaved words would be lost with it.
  await act(() => expect(root().leaveBook(async () => {})).rejects.toThrow('the book stays open'))

  await act(() => root().goToArea('details'))
  // Neither the folder nor a design file is left now. When "Ebb" shows again after the return, it
  // can only come from the change that was kept waiting.
  rmSync(join(book.root, FILE), { recursive: true })
  await act(() => root().goToArea('cover'))
  expect(await within(await screen.findByRole('application')).findByText('Ebb')).toBeVisible()
  expect((await saved()).layers[0]).toMatchObject({ text: 'Ebb' })
  expect(screen.queryByText(/^The cover is not saved yet/)).toBeNull()
})

test('a change is saved into its own book before another opens', async () => {
  const { root, shell, stored, designer } = await openCover()
  const other = await tempBook({ 'Chapters/Two.md': 'Two' })
  // Kept for the end, when this designer acts once more although its book is no longer open.
  const first = designer()
  await typeTitle('Ebb')
  shell.openAnswers.push([other.root])
  await act(() => root().openFolder())
  // Read with stored(), not saved(): no flush is asked for, so the words are in the file only if
  // opening the other book saved them.
  expect(stored().layers[0]).toMatchObject({ text: 'Ebb' })
  // As an export would that ends only now.
  await act(() => first.updateDetails({ cover: 'Cover/late.jpg' }))
  // The late cover path must not land in the details of the book that is open now.
  expect(root().project).toMatchObject({ folder: other.root, meta: { cover: '' } })
})

test('a task that outlasts the screen takes back nothing that is changed after the return', async () => {
  const { root, designer, saved } = await openCover()
  const first = designer()
  let end = () => {}
  const counted = new Promise<void>((resolve) => (end = resolve))
  // Stays open until end() is called, and only then sets the page count, through the designer from
  // before the area was left.
  const task = first.runTask('count', () => counted.then(() => first.setPageCount(300)))
  await act(() => root().goToArea('details'))
  await act(() => root().goToArea('cover'))
  await typeTitle('Ebb')
  end()
  await act(() => task)
  // Both must be there: the count from the late task, and the words typed after the return, which
  // an older copy of the design would have overwritten.
  expect(await saved()).toMatchObject({ pages: 300, layers: [{ text: 'Ebb' }] })
})

test('a cover takes no page count from the next book while that is opening', async () => {
  const { api, shell, designer } = await openCover({ pages: 200 })
  const other = await tempBook({ 'Chapters/Two.md': 'Two', '.kvlettrow/pages.json': '{"pages":300}' })
  shell.openAnswers.push([other.root])
  // Called on the api and not on the store, so the other book is open behind a screen that still
  // shows the first. The focus event then comes in that gap, and the 300 pages of the other book
  // must not reach this cover.
  await api.openFolder()
  fireEvent.focus(window)
  await act(() => api.coverLoad())
  expect(designer().state.pageCount).toBe(200)
})

test('a design from outside replaces the shown one, unless a change waits', async () => {
  const { book, window, designer, saved } = await openCover()
  // Two steps, as from another program: the file changes first, then the app is told. Without the
  // message the designer would go on with what it has.
  function changeOutside(background: string): void {
    book.write({ [FILE]: JSON.stringify({ ...TITLED, background }) })
    window.send('book-changed', { files: [FILE] })
  }
  changeOutside('#111111')
  await waitFor(() => expect(designer().design.background).toBe('#111111'))
  // A design that comes from outside replaces the shown one without adding a step.
  expect(screen.getByRole('button', { name: 'Undo' })).toBeDisabled()

  // The change comes while the file is being read.
  changeOutside('#222222')
  act(() => void designer().update({ paper: 'cream' }))
  // The waiting change wins over the whole design from outside: #222222 is dropped, and the file
  // gets the earlier background with the new paper.
  expect(await saved()).toMatchObject({ background: '#111111', paper: 'cream' })
  expect(designer().design.background).toBe('#111111')
})

test('words that the connector puts in outlast a waiting save and an undo, and can be typed over', async () => {
  const labelled = (text: string) => coverOf([textLayer('custom', 'front', { id: 'label', text })])
  const { book, window, designer, saved } = await openCover({ design: labelled('A Novel') })
  // No message is sent yet, so the designer still has "A Novel" while the file says "Novela".
  book.write({ [FILE]: JSON.stringify(labelled('Novela')) })
  // Two saves, because the second could still put the old words back if the first had only spared
  // the file and not taken note of the new words.
  for (const background of ['#111111', '#222222']) {
    act(() => void designer().update({ background }))
    expect(await saved()).toMatchObject({ background, layers: [{ text: 'Novela' }] })
  }
  window.send('book-changed', { files: [FILE] })
  await waitFor(() => expect(designer().design.layers).toMatchObject([{ text: 'Novela' }]))
  // The step taken back dates from when the box still said "A Novel". Only the background may
  // return to its earlier value, not the words.
  act(() => designer().undo())
  expect(await saved()).toMatchObject({
    background: expect.not.stringMatching('#222222'),
    layers: [{ text: 'Novela' }],
  })
  // The same words as at the very start, but typed on purpose this time, so they must be saved and
  // not taken for a leftover.
  act(() => void designer().updateLayer('label', { text: 'A Novel' }))
  expect((await saved()).layers).toMatchObject([{ text: 'A Novel' }])
})

test('words that pass through a template’s hint stay in the field', async () => {
  const { saved } = await openCover({ design: coverOf([textLayer('custom', 'front', { id: 'title' })]) })
  // On its way, the typing passes through "Genre", which is itself a hint in a template. Were the
  // box emptied at that point, the rest would stand alone.
  await typeTitle('Genre fiction')
  expect((await saved()).layers[0]).toMatchObject({ text: 'Genre fiction' })
})

test('what a field’s own Undo brings back is no step for the cover’s Undo', async () => {
  const { designer } = await openCover()
  let now = Date.now()
  // Each reading of the clock is a second later than the last, so keys typed in quick succession
  // count as separate steps for Undo.
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => (now += 1000))
  onTestFinished(() => clock.mockRestore())
  await typeTitle('Ebb')
  const field = screen.getByRole('textbox', { name: 'The words in this box' })
  // The field goes from "Ebb" back to "Eb" as by the browser's own undo. If that were a step, the
  // cover's Undo would bring back "Ebb"; as it is none, Undo goes on to "E".
  fireEvent.input(field, { target: { value: 'Eb' }, inputType: 'historyUndo' })
  await press('Undo')
  expect(designer().design.layers[0]).toMatchObject({ text: 'E' })
})

// Both ways to the color editor have to keep the same rules, so one body runs for each.
test.each([
  ['the picker', () => press('Front color')],
  ['a swatch’s editor', () => userEvent.dblClick(screen.getByRole('button', { name: 'Background #821a12' }))],
])('%s previews, Escape takes that back, and Undo takes back a Save', async (_, open) => {
  const { designer, menu } = await openCover()
  // The design already has the new color while the editor is open, before any Save.
  async function preview() {
    await open()
    fireEvent.change(screen.getByLabelText('The color as hex'), { target: { value: '3a8021' } })
    expect(designer().design.background).toBe('#3a8021')
  }
  await preview()
  await userEvent.keyboard('{Escape}')
  expect(designer().design.background).toBe(TITLED.background)
  // After Escape the color is back and no trace of the preview is left among the steps.
  expect(screen.getByRole('button', { name: 'Undo' })).toBeDisabled()

  await preview()
  await press('Save')
  // One undo is enough to go from the saved color to the first one: the preview before the Save
  // adds no step in between.
  await menu('undo')
  expect(designer().design.background).toBe(TITLED.background)
  await menu('redo')
  expect(designer().design.background).toBe('#3a8021')
})

test('Undo takes back the bound side, but not the page count', async () => {
  const { designer, saved } = await openCover()
  await press('Right', 'radio')
  // Set after the bound side, so it is the latest change when Undo is pressed. Undo must pass over
  // it: the side goes back to undefined and the 300 pages stay.
  act(() => designer().setPageCount(300))
  await press('Undo')
  const { bound, pages } = await saved()
  expect([bound, pages]).toEqual([undefined, 300])
})

test('a published cover shows today’s spine and title, and changes only after Edit Anyway', async () => {
  // Holds for one measurement only; later ones get 0 again.
  vi.mocked(measureText).mockResolvedValueOnce(9.6)
  const { designer, saved, idle } = await openCover({
    design: coverOf([textLayer('title', 'front', { id: 'title', size: 40, fit: true })]),
    pages: 400,
    keys: { shelf: { is: 'completed', at: 1 } },
  })
  // The spine goes by the book's 400 pages, although the stored design still says 200.
  expect(screen.getByText(/spine 0\.901 in$/)).toBeVisible()
  // The new fit of the title is only in the designer at first. The check after Cancel shows that
  // the file got neither this nor the new page count.
  await waitFor(() => expect(designer().design.layers[0]).toMatchObject({ fitted: 20 }))
  await press('Cream', 'radio')
  await press('Cancel')
  expect(await saved()).toMatchObject({
    pages: 200,
    paper: 'white',
    layers: [expect.not.objectContaining({ fitted: 20 })],
  })

  await press('Cream', 'radio')
  await press('Edit Anyway')
  await idle()
  // Pressed again after the question is answered. From here on the cover can be changed, and the
  // save also takes along the 400 pages that were only shown before.
  await press('Cream', 'radio')
  expect(await saved()).toMatchObject({ pages: 400, paper: 'cream' })
})

test('a new text box takes the words that are typed next', async () => {
  const { saved } = await openCover({ design: coverOf() })
  await press('Layers', 'tab')
  await press('Text')
  // No click into the field: the keys reach the new box only because adding it moved the focus
  // there.
  await userEvent.keyboard('Low water at noon')
  expect((await saved()).layers).toMatchObject([{ text: 'Low water at noon' }])
})

test('a layer past the limit is refused, where a save would drop it', async () => {
  // Exactly at the limit, so one more layer is the smallest case that must be refused.
  const { saved } = await openCover({ design: coverOf(Array.from({ length: 60 }, () => lineLayer('back', '#ffffff'))) })
  await press('Layers', 'tab')
  await press('Text')
  expect(screen.getByRole('alert')).toHaveTextContent('at most 60 layers')
  expect((await saved()).layers).toHaveLength(60)
})

test('a new theme keeps typed words, and History puts the cover back', async () => {
  // This starting cover has its own title box; giving it the id "title" below lets typeTitle find
  // it.
  const design = startingCover('top')
  Object.assign(
    design.layers.find((layer) => layer.kind === 'text' && layer.source === 'title' && layer.panel === 'front')!,
    { id: 'title' },
  )
  const { saved, root } = await openCover({ design })
  await typeTitle('Ebb')
  act(() => root().showRightPane('templates'))
  await press(/^Template 3/)
  await press('Lay It Out Again')
  expect(await saved()).toMatchObject({
    template: 'framed',
    layers: expect.arrayContaining([expect.objectContaining({ text: 'Ebb' })]),
  })

  await press('History', 'tab')
  // The entry in History is found by its words, and the button is looked for within the same list
  // item, as each entry has its own.
  await userEvent.click(within((await screen.findByText(/^before the theme/)).closest('li')!).getByRole('button'))
  await userEvent.click(within(screen.getByRole('dialog')).getByRole('button', { name: 'Restore' }))
  expect((await saved()).template).toBe('top')
})

test('a template is saved, used, renamed, suggested and removed', async () => {
  // The series name is needed for the new templates to be suggested for it.
  const { root, api, saved, idle } = await openCover({ keys: { meta: { ...COVER_META, seriesName: 'Marsh' } } })
  act(() => root().showRightPane('templates'))
  for (const name of ['Dawn', 'Dusk']) {
    await press('Save this cover as a new template')
    await userEvent.keyboard(`${name}{Enter}`)
    await screen.findByText(new RegExp(`saved as the template “${name}”, suggested for “Marsh”`))
  }
  await press('Template Dawn')
  await press('Use the Template')
  // Both templates were saved from the same cover, so using the first changes nothing and says so.
  await screen.findByText(/already has the design of the template “Dawn”/)

  await press(/^Dusk: rename/)
  await press(/^Suggest it/, 'checkbox')
  // The change to the suggestion has to be finished before the renaming starts.
  await idle()
  const field = screen.getByLabelText('The template’s name')
  await userEvent.clear(field)
  // With a leading space and a small letter this still counts as the name "Dawn", which is taken.
  // The added "ing" then makes it a free one.
  await userEvent.type(field, ' dawn{Enter}')
  expect(await within(screen.getByRole('dialog')).findByRole('alert')).toHaveTextContent('already called “dawn”')
  await userEvent.type(field, 'ing{Enter}')
  // The cover came to belong to "Dusk" when that was saved, and its stored reference follows the
  // new name.
  expect((await saved()).template).toBe('look:dawning')

  await press(/^Dawn: rename/)
  await press('Remove')
  await userEvent.click(
    within(screen.getByRole('dialog', { name: 'Remove this template?' })).getByRole('button', { name: 'Remove' }),
  )
  await idle()
  expect((await api.coverSeriesLooks()).map(({ name, forSeries }) => [name, forSeries || ''])).toEqual([
    ['dawning', ''],
  ])
})

test('the Export page follows the format and the printer, and its eBook becomes the book’s cover image', async () => {
  const { shell, book, root, saved, idle } = await openCover({ pages: 200 })
  // Stands in for the page that draws the export. The word "jpeg" as picture data can be
  // recognised at the end in the file that was written.
  shell.openHiddenPage = async () => ({
    call: async () => ({ missingPictures: [], fontsMissing: false }) as never,
    printToPdf: async () => Buffer.alloc(0),
    captureJpeg: async () => Buffer.from('jpeg'),
    close: async () => {},
  })
  await press('Export', 'tab')
  expect(screen.queryByRole('radio', { name: 'Lulu' })).toBeNull()
  await press('Hardback', 'radio')
  expect(screen.getByRole('spinbutton', { name: 'Spine extra (in)' })).toHaveValue('0.06')
  await press('Other', 'radio')
  // Each number is typed over and confirmed with Enter. The wrap of 2 is brought down to 1, and
  // "many" is no number, so the pages per inch stay at 444.
  for (const [role, name, text] of [
    ['textbox', 'The printer’s name', 'On Press'],
    ['spinbutton', 'Wrap (in)', '2{Enter}'],
    ['spinbutton', 'Pages per inch', 'many{Enter}'],
  ] as const) {
    await userEvent.clear(screen.getByRole(role, { name }))
    await userEvent.keyboard(text)
  }
  expect(await saved()).toMatchObject({ target: 'other-hardcover', custom: { label: 'On Press', bleed: 1, ppi: 444 } })

  await press('eBook', 'radio')
  await press('Export (eBook)')
  // No answer is queued for the save dialog yet, which counts as closing it without a choice.
  await screen.findByText('Not exported: no place was chosen.')
  shell.saveAnswers.push(join(book.root, 'Cover/front.jpg'))
  await press('Export (eBook)')
  await idle()
  // Goes by the path in the book's details, so it proves both that the file was written and that
  // it became the cover image.
  expect(book.read(root().project!.meta.cover)).toBe('jpeg')
})

test('boxes in the barcode’s corner are cut short from their warning', async () => {
  // Reaches from 0.3 to 0.9 across the foot of the back. Cut to a width of 0.305, it ends at
  // 0.605, with its left end where it was.
  const corner = textLayer('publisher', 'back', { x: 0.3, y: 0.9, w: 0.6, align: 'right' })
  const { saved } = await openCover({ design: coverOf([...TITLED.layers, corner]), pages: 200 })
  await press('Export', 'tab')
  await press('Clear the corner for me')
  expect(screen.queryByText(/prints its barcode/)).toBeNull()
  expect((await saved()).layers[1]!.w).toBe(0.305)
})

test('a spiral-bound book has only a front', async () => {
  await openCover({ pages: 200, keys: { pageSetup: { size: 'letter', binding: 'spiral' } } })
  expect(screen.getByRole('radio', { name: 'Whole Cover' })).toBeDisabled()
  expect(screen.getByRole('button', { name: 'Export for KDP' })).toBeDisabled()
  for (const absent of ['Spine', 'Echo on back', 'Back, spine']) expect(screen.queryByText(absent)).toBeNull()
})

test('the canvas and the proof set their words in the book’s language, as the file does', async () => {
  await openCover({ keys: { meta: { ...COVER_META, language: 'he' } } })
  await press('Proof Cover')
  // Looks only at words on the boards, not at the same title elsewhere on the screen. All three
  // copies must sit inside an element that is marked as Hebrew and runs from right to left.
  const titles = screen.getAllByText('Low Tide', { selector: '.board *' })
  expect(titles.map((title) => title.closest('[lang="he"]')?.getAttribute('dir'))).toEqual(['rtl', 'rtl', 'rtl'])
})

test('a template named after the series is not suggested for it once that is unticked', async () => {
  const { api, book, designer } = await openCover({ keys: { meta: { ...COVER_META, seriesName: 'Marsh' } } })
  await api.forBook(book.root).coverSaveSeriesLook('Marsh', TITLED, '')
  // The template was saved past the designer, which has to load its list again to know of it.
  await act(() => designer().reloadLooks())
  const { state } = designer()
  expect(state.looks.map((look) => isSuggested(state, look))).toEqual([false])
})

test('a new theme on a cover bound on the right keeps its words and hints out of the barcode’s corner', async () => {
  const { root, saved } = await openCover({ design: { ...TITLED, bound: 'right' } })
  act(() => root().showRightPane('templates'))
  await press(/^Template 3:/)
  await press('Lay It Out Again')
  await screen.findByText(/^The cover is laid out again/)
  // Picks out what stands near the foot of the back. Both boxes found there start at the middle,
  // 0.5, and so leave the left half free.
  const atFoot = (await saved()).layers.filter(({ panel, y }) => panel === 'back' && y > 0.85)
  expect(atFoot).toMatchObject([
    { text: 'Genre', x: 0.5 },
    { source: 'publisher', x: 0.5 },
  ])
})
