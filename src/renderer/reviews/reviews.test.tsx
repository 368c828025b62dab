import { existsSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { Selection, TextSelection } from '@tiptap/pm/state'
import { expect, test, vi } from 'vitest'
import { clipboard } from '../../../test/support/clipboards'
import { docx, paragraph, run } from '../../../test/support/docx'
import { renderApp, windowOf } from '../../../test/support/renderApp'
import { renderWindow } from '../../../test/support/renderWindow'
import { press, shows } from '../../../test/support/screenSteps'
import { editorsCopy } from '../../../test/support/shelvedBooks'
import { historyOf, tempBook } from '../../../test/support/tempBook'
import { type FileTree, tempFolder } from '../../../test/support/tempFolder'
import type { TestHost } from '../../../test/support/testHost'
import { deleted, inserted } from '../../../test/support/trackedChanges'
import { INBOX } from '../../shared/ai/inbox'
import type { ProjectRecord } from '../../shared/book/project'
import type { SuggestedEdit } from '../../shared/reviews/review'
import { cleanUpBook } from '../draft/prepare'
import { reviewFromEditedCopy } from '../editor/review/fromCopy/editedCopy'
import { suggestionItems } from '../editor/review/liveSuggestions'
import { acceptSuggestions, rejectSuggestions } from '../editor/review/suggestions'
import { namesOf } from '../pages/state'
import type { Root } from '../root/store'
import { changedSinceSentOf } from './changedSinceSent'
import { decideAllInBook } from './decideAll'
import { openReviewFile } from './intake'
import { returnCuts } from './movedCorrections'
import { placeAgain, placeWaiting } from './openPage'
import { reviewsOf, undecidedWithoutMark } from './state'

const [EBB, FLOOD, SLACK] = ['Chapters/Ebb.md', 'Chapters/Flood.md', 'Chapters/Slack.md']
const FILES = {
  [EBB]: '# Ebb\n\nThe tide went out slowly.\n\nNell waited.\n',
  [FLOOD]: '# Flood\n\nThe water came back.\n\nShe ran.\n',
  [SLACK]: '# Slack\n\nNothing moved.\n',
}

type Edit = Partial<SuggestedEdit>
const edit = (page: string, find: string, replace: string): Edit => ({ page, find, replace, reason: '' })
const EDITS = [edit('Ebb', 'slowly', 'at once'), edit('Flood', 'She ran.', 'She ran. So did he.')]
const MOVE = [edit('Ebb', 'Nell waited.', ''), edit('Flood', 'She ran.', 'She ran.\n\nNell waited.')]

/** An author whose book has gone to an editor once. */
async function author({ files = FILES as FileTree, settings = {}, keys = {} } = {}) {
  localStorage.setItem('sidebar.collapsed', '{"book":false,"working":false,"editor":false}')
  const app = await renderApp({ files, keys, settings: { plainFileWarningOff: true, ...settings } })
  const { root, shell, book } = app
  shell.saveAnswers.push(join(tempFolder(), 'Book.kvbook'))
  await app.menu('send-to-editor')
  await shows('Nothing changed since it went.')
  // The card may come first: the window reads the book again while the version is being recorded.
  const [{ id: handoffId }] = await waitFor(() => JSON.parse(book.read('.kvlettrow/handoff/sendings.json')).sendings)

  return {
    ...app,
    async openReview(edits: Edit[], more = {}) {
      const review = { format: 2, handoffId, bookVersion: 1, editor: 'Hugh', edits, ...more }
      shell.openAnswers.push([join(tempFolder({ 'a.kvreview': JSON.stringify(review) }), 'a.kvreview')])
      act(() => root().showGoodNews(null))
      await app.menu('open-review')
      await waitFor(() =>
        expect(root().goodNews).toContain(`Review of version ${review.bookVersion} from ${review.editor}`),
      )
    },
    /** What tells the second version from the first. */
    async sendAgain() {
      shell.saveAnswers.push(join(tempFolder(), 'Book.kvbook'))
      await app.menu('send-to-editor')
      await shows('This is version 2 of your book')
      const { sendings } = JSON.parse(book.read('.kvlettrow/handoff/sendings.json'))
      return { handoffId: sendings[1].id as string, bookVersion: 2 }
    },
    async open(file: string) {
      await act(() => root().selectPage(file))
      await act(() => root().pageSession.shown)
    },
    save: () => act(() => root().beforeLeave()),
    statuses: () => root().project?.chapters.map(({ status }) => status),
    outcomes: async () => (await app.api.reviewCurrent())?.edits.map(({ outcome }) => outcome),
    async changedSinceSent() {
      await act(() => changedSinceSentOf(root()).reload())
      return (await app.api.changedSinceSent())?.changed.map(({ name }) => name)
    },
  }
}

/** As `windowOf`, on a disk so slow that the reviews are there before the first page. */
function slowWindowOf(app: TestHost) {
  const { forBook } = app.api
  let slow: Promise<void> | undefined
  vi.spyOn(app.api, 'forBook').mockImplementation((folder) => {
    const api = forBook(folder)
    const readChapter: typeof api.readChapter = async (...page) => {
      slow ??= pause(300)
      await slow
      return api.readChapter(...page)
    }
    return { ...api, readChapter }
  })
  return windowOf(app)
}

test('the open page stays in sight in the sidebar when a review’s card pushes its row down', async () => {
  const app = await author()
  const row = document.querySelector('.sidebar [aria-current]')
  const scroll = vi.spyOn(Element.prototype, 'scrollIntoView')
  await app.openReview(EDITS)
  expect(row).toHaveTextContent('Ebb')
  expect(scroll.mock.contexts).toContain(row)
})

test('a review is worked through change by change, over a restart, and each page gets its own mark back', async () => {
  const app = await author()
  await act(() => app.root().bookSession.setPageStatus(FLOOD, 'done'))
  await app.open(SLACK)
  const remark = { ...edit('Flood', 'came back', ''), reason: 'Too fast?', comment: true as const }
  await app.openReview([...EDITS, remark, edit('Lost', 'a', 'b')], { letter: 'Lovely.' })
  expect(app.root().goodNews).toMatch(/3 changes and 1 remark on 3 pages\..*The remark is on the page as Notes\./)
  expect(app.book.read(FLOOD)).toContain('Too fast?')
  await shows('Version 1 has come back from your editor.')
  await shows('1 change from Hugh to review on this page.')
  await shows('3 changes, 1 remark · 2 still to decide · 1 no longer applies')
  await expect.poll(app.statuses).toEqual(['review', 'review', undefined])

  await press('Reject All on Page')
  await expect.poll(app.outcomes).toEqual(['rejected', undefined, undefined, undefined])
  await app.menu('undo')
  await expect.poll(app.outcomes).toEqual([undefined, undefined, undefined, undefined])
  await press('Accept All on Page')
  await expect.poll(app.statuses).toEqual([undefined, 'review', undefined])
  await app.save()
  expect(await app.changedSinceSent()).toEqual([])

  await act(() => app.root().pageSession.show(null))
  cleanup()
  const { root } = await renderWindow({ api: { ...app.api, managesHouses: false }, emit() {} })
  await press('Next Change')
  await waitFor(() => expect(document.querySelector('.sugg-focus')?.textContent).toContain('So did he.'))
  await press('Accept All on Page')
  await shows('all decided')
  await expect.poll(() => root().project?.chapters.map(({ status }) => status)).toEqual([undefined, 'done', undefined])
  await press('Editor’s Feedback')
  await shows('Lovely.')
  expect(app.book.read(EBB)).toContain('went out at once.')
  expect(app.book.read(FLOOD)).toContain('She ran. So did he.')
})

test('Next Change takes the author to each change in turn, decided or not, and then to the first again', async () => {
  const app = await author()
  await app.open(SLACK)
  await app.openReview([edit('Ebb', 'slowly', 'at once'), edit('Ebb', 'Nell', 'Ann'), edit('Flood', 'She', 'They')])
  for (const words of ['slowly', 'Nell', 'She', 'slowly']) {
    await press('Next Change')
    await waitFor(() => expect(document.querySelector('.sugg-focus')?.textContent).toContain(words))
  }
})

test('Next Change passes by a change that has no mark because an earlier review cuts its words', async () => {
  const app = await author()
  await app.openReview([edit('Ebb', 'Nell waited.', '')])
  await app.openReview([edit('Ebb', 'Nell', 'Ann'), edit('Flood', 'She', 'They')], { editor: 'Vera' })
  for (const words of ['She', 'Nell waited.', 'She']) {
    await press('Next Change')
    await waitFor(() => expect(document.querySelector('.sugg-focus')?.textContent).toBe(words))
  }
})

test('a Word file’s tracked change comes in on its page', async () => {
  const app = await author()
  const body = paragraph(run('Nothing ') + deleted('moved') + inserted('stirred') + run('.'))
  app.shell.openAnswers.push([join(tempFolder({ 'Book.docx': await docx(body) }), 'Book.docx')])
  await app.menu('open-word-review')
  await press('Accept All on Page')
  await shows('all decided')
  await app.save()
  expect(app.book.read(SLACK)).toBe('# Slack\n\nNothing stirred.\n')
})

test('a Word file that is opened again neither offers nor tells the cut that was accepted, though the line stands twice', async () => {
  const app = await author({ files: { [EBB]: '# Ebb\n\nNell waited.\n\nIt rained.\n\nNell waited.\n' } })
  const body = [deleted('Nell waited.'), run('It rained.'), run('Nell waited.')].map((text) => paragraph(text)).join('')
  const file = join(tempFolder({ 'Book.docx': await docx(body) }), 'Book.docx')
  app.shell.openAnswers.push([file], [file])
  await app.menu('open-word-review')
  await press('Accept All on Page')
  await shows('all decided')
  await app.menu('open-word-review')
  await shows('0 changes')
  expect(await app.api.reviewCurrent()).toMatchObject({ edits: [], earlier: [] })
  expect((await app.api.reviewCurrent())?.byHand).toBeUndefined()
  expect(app.book.read(EBB)).toBe('# Ebb\n\nIt rained.\n\nNell waited.\n')
})

test('a text from History brings back the changes that had been made or lost since', async () => {
  const app = await author()
  await app.openReview([EDITS[0]!, edit('Ebb', 'Nell waited.', 'Nell sang.'), edit('Ebb', 'The tide', 'A tide')])
  await waitFor(() => expect(suggestionItems(app.root().editor.state)).toHaveLength(3))
  const { editor } = app.root()
  const [slowly, , tide] = suggestionItems(editor.state)
  act(() => void rejectSuggestions(editor, [tide!.id]))
  act(() => void acceptSuggestions(editor, [slowly!.id]))
  act(() => void (editor.commands.setFindTerm('waited') && editor.commands.replaceAll('slept')))
  await shows('all decided')
  await app.save()

  await app.menu('history')
  await press('Restore')
  await shows('2 still to decide')
  await press('Accept All on Page')
  await app.save()
  expect(app.book.read(EBB)).toBe('# Ebb\n\nThe tide went out at once.\n\nNell sang.\n')
  expect(await app.outcomes()).toEqual(['accepted', 'accepted', 'rejected'])
})

test('a change that an earlier text of its page has already is none to decide', async () => {
  const app = await author()
  await app.openReview([edit('Ebb', 'Nell waited.', 'Nell waited.\n\nIt rained.')])
  const { editor } = app.root()
  act(() => void editor.commands.insertContentAt(editor.state.doc.content.size, '<p>It rained.</p>'))
  await act(() => placeAgain(app.root()))
  await shows('all decided')
})

test('while all changes in the book are being accepted, every page says so, and nothing can start it again', async () => {
  const app = await author()
  await app.openReview(EDITS)
  let accepted: Promise<unknown> | undefined
  act(() => {
    accepted = decideAllInBook(app.root(), 'accepted')
    void decideAllInBook(app.root(), 'rejected')
  })
  screen.getByRole('progressbar', { name: 'Accepting every change in the book…' })
  expect(screen.queryByText('Accept All in Book')).toBeNull()
  await act(() => accepted)
  await shows('2 changes accepted on 2 pages.')
  expect(screen.queryByRole('progressbar')).toBeNull()
})

test.each([
  ['with Accept All in Book', 'She ran.'],
  ['though the author has changed its new place', 'He hid.'],
])('a paragraph that the editor moved to another page goes there %s', async (_, line) => {
  const app = await author()
  app.book.write({ [FLOOD]: `# Flood\n\n${line}\n` })
  await app.openReview(MOVE)
  await app.open(SLACK)
  await press('Next Change')
  await waitFor(() => expect(app.root().pageSession.openFile).toBe(FLOOD))
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await shows('all decided')
  await app.save()
  await expect.poll(app.outcomes).toEqual(['accepted', 'accepted'])
  expect([EBB, FLOOD].map((file) => app.book.read(file).split('Nell waited.').length - 1)).toEqual([0, 1])
})

test.each(['by itself', 'with all others'])(
  'a paragraph that is accepted %s keeps its looks on its new page',
  async (how) => {
    const line = 'Nell *waited* for **the last** boat.[^1]'
    const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${line}\n\n[^1]: It never came.\n` } })
    const plain = 'Nell waited for the last boat.\ufffc'
    await app.openReview([edit('Ebb', plain, ''), edit('Flood', 'She ran.', `She ran.\n\n${plain}`)])
    await app.open(how === 'by itself' ? FLOOD : SLACK)
    if (how === 'by itself') await press('Accept All on Page')
    else await act(() => decideAllInBook(app.root(), 'accepted'))
    await app.save()
    expect(app.book.read(FLOOD)).toContain('She ran.\n\nNell *waited* for **the last** boat.\n')
  },
)

test.each([
  ['changed and joined to another', { [EBB]: 'The tide went out slowly, and Nell waited long.' }],
  ['moved there herself', { [EBB]: 'It rose.', [FLOOD]: 'She ran.\n\nNell waited.' }],
  ['changed and joined to a third page', { [EBB]: undefined, [SLACK]: 'Nell waited long.' }],
])('a paragraph that the author has %s is neither doubled nor lost by the editor’s move', async (_, own) => {
  const app = await author()
  await app.open(FLOOD)
  for (const [file, text] of Object.entries(own))
    if (text) app.book.write({ [file]: text })
    else rmSync(join(app.book.root, file))
  await app.openReview(MOVE)
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await app.save()
  const pages = [EBB, FLOOD, SLACK].map((file) => (existsSync(join(app.book.root, file)) ? app.book.read(file) : ''))
  expect(pages.join('\n').split('Nell waited')).toHaveLength(2)
})

const [LAST, BELOW] = ['Nell waited for the last boat.', 'Her brother slept below in his hammock.']

test.each([
  ['rewords it', 'Nell waited.', 'Nell waited.', 'waited', 'slept'],
  [
    'cuts a sentence that the editor has corrected',
    `${LAST} ${BELOW}`,
    `${LAST} ${BELOW.replace('below', 'soundly below')}`,
    ` ${BELOW}`,
    '',
  ],
  ['cuts the only sentence that the editor has left', `${LAST} ${BELOW}`, LAST, `${LAST} `, ''],
])(
  'a paragraph stays, and nothing comes twice or back, where the author %s while its move is offered',
  async (...row) => {
    const [, line, his, was, now] = row
    const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${line}\n` } })
    await app.openReview([edit('Ebb', line, ''), edit('Flood', 'She ran.', `She ran.\n\n${his}`)])
    // The first page with something to decide.
    await waitFor(() => expect(app.root().pageSession.openFile).toBe(FLOOD))
    await waitFor(() => expect(suggestionItems(app.root().editor.state)).toHaveLength(1))
    await app.open(EBB)
    const { editor } = app.root()
    act(() => void (editor.commands.setFindTerm(was) && editor.commands.replaceAll(now)))
    await app.open(FLOOD)
    await waitFor(() => expect(suggestionItems(app.root().editor.state)).toEqual([]))
    await shows('was left as you have it, because it, or its new place, has changed since')
    await shows('all decided · 2 no longer apply')
    expect([EBB, FLOOD].map((file) => app.book.read(file))).toEqual([
      `# Ebb\n\nLow.\n\n${line.replace(was, now)}\n`,
      FILES[FLOOD],
    ])
  },
)

const [SOUP, MAN] = ['“Is there any soup?” he asked.', 'Nobody moved. Then the man laughed.']
const STRANGER = MAN.replace('the man', 'the stranger')

test.each([
  ['deleted', 'at once', ['It rained.', MAN], ['It rained.', SOUP, LAST, MAN]],
  ['deleted', 'one by one', ['It rained.', MAN], ['It rained.', SOUP, LAST, MAN]],
  ['deleted with all above it', 'at once', [MAN], [SOUP, LAST, MAN]],
  ['deleted with all above it', 'one by one', [MAN], [SOUP, LAST, MAN]],
  [
    'rewritten with the next',
    'at once',
    ['It rained.', 'Tom hid.', 'It grew dark.'],
    ['It rained.', SOUP, 'Tom hid.', LAST, 'It grew dark.'],
  ],
])(
  'a paragraph goes to another page, also in the author’s words, where she has %s the one behind which the editor puts it, decided %s',
  async (_, how, own, wanted) => {
    const pageOf = (title: string, lines: string[]) => [`# ${title}`, ...lines].join('\n\n')
    const was = LAST.replace('last', 'next')
    const flood = pageOf('Flood', ['It rained.', 'She ran.', MAN])
    const app = await author({ files: { ...FILES, [SLACK]: pageOf('Slack', ['Low.', was, SOUP]), [FLOOD]: flood } })
    app.book.write({ [SLACK]: pageOf('Slack', ['Low.', LAST, SOUP]), [FLOOD]: pageOf('Flood', own) })
    await app.openReview([
      edit('Slack', was, ''),
      edit('Slack', SOUP, ''),
      edit('Flood', 'It rained.', `It rained.\n\n${SOUP}`),
      edit('Flood', 'She ran.', `She ran.\n\n${was}`),
    ])
    if (how === 'at once') await act(() => decideAllInBook(app.root(), 'accepted'))
    else
      for (const file of [FLOOD, SLACK]) {
        await app.open(file)
        const marks = () => suggestionItems(app.root().editor.state)
        await waitFor(() => expect(marks()).not.toEqual([]))
        for (const { id } of marks()) act(() => void acceptSuggestions(app.root().editor, [id]))
      }
    await app.save()
    expect([SLACK, FLOOD].map((file) => app.book.read(file).trim())).toEqual([
      pageOf('Slack', ['Low.']),
      pageOf('Flood', wanted),
    ])
  },
)

/** An author who may change a word in the second half of a chapter. */
async function authorOfScene() {
  const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${SOUP}\n\n${MAN}\n` } })
  async function correct() {
    await app.open(EBB)
    const { editor } = app.root()
    act(() => void (editor.commands.setFindTerm('the man') && editor.commands.replaceAll('the stranger')))
    await app.save()
  }
  return { ...app, correct }
}

test.each(['before the review comes', 'while it is offered', 'before a restart', 'as another editor wants it'])(
  'a part of a chapter that the editor puts into another goes whole, with what the author corrects there %s',
  async (when) => {
    const app = await authorOfScene()
    if (when.startsWith('as')) {
      await app.openReview([edit('Ebb', MAN, STRANGER)], { editor: 'Eve' })
      await press('Accept All on Page')
    }
    if (when === 'before the review comes') await app.correct()
    const joined = edit('Flood', 'She ran.', `She ran.\n\n${SOUP}\n\n${MAN}`)
    await app.openReview([edit('Ebb', SOUP, ''), edit('Ebb', MAN, ''), joined])
    if (when === 'while it is offered' || when === 'before a restart') await app.correct()
    await app.open(FLOOD)
    await waitFor(() => expect(suggestionItems(app.root().editor.state)[0]?.replace).toContain(STRANGER))
    const { root } = when === 'before a restart' ? await windowOf(app) : app
    for (const file of [FLOOD, EBB]) {
      await act(() => root().selectPage(file))
      await press('Accept All on Page')
      await act(() => root().beforeLeave())
    }
    expect([EBB, FLOOD].map((file) => app.book.read(file))).toEqual([
      '# Ebb\n\nLow.\n',
      `# Flood\n\nThe water came back.\n\nShe ran.\n\n${SOUP}\n\n${STRANGER}\n`,
    ])
  },
)

const SILENT = 'Nobody had seen her come.'

test.each([
  ['goes along', SOUP, [SOUP, MAN], ['Low.'], [SOUP, SILENT, MAN]],
  ['stays behind the last', MAN, [SOUP, MAN], ['Low.', SILENT], [SOUP, MAN]],
  [
    'stays above one that does',
    SOUP,
    [SOUP, 'It rained all day.', MAN],
    ['Low.', SILENT, 'It rained all day.'],
    [SOUP, MAN],
  ],
])(
  'a paragraph that the author writes in a scene while the move of that to another chapter is offered %s',
  async (_, above, scene, left, gone) => {
    const pageOf = (title: string, lines: string[]) => `${[`# ${title}`, ...lines].join('\n\n')}\n`
    const app = await author({ files: { ...FILES, [EBB]: pageOf('Ebb', ['Low.', ...scene]) } })
    const joined = edit('Flood', 'She ran.', `She ran.\n\n${SOUP}\n\n${MAN}`)
    await app.openReview([edit('Ebb', SOUP, ''), edit('Ebb', MAN, ''), joined])
    await app.open(EBB)
    const { editor } = app.root()
    const end = editor.$doc.children.find(({ textContent }) => textContent === above)!.to
    act(() => void editor.commands.insertContentAt(end, `<p>${SILENT}</p>`))
    await app.save()
    await act(() => decideAllInBook(app.root(), 'accepted'))
    await app.save()
    const flood = ['The water came back.', 'She ran.', ...gone]
    expect([EBB, FLOOD].map((file) => app.book.read(file))).toEqual([pageOf('Ebb', left), pageOf('Flood', flood)])
  },
)

test.each(['accepted', 'rejected', 'accepted on its old page alone'])(
  'a chapter that is too long for one change goes to the one to which the editor has joined it, or stays: %s',
  async (how) => {
    const boat = (n: number) => `Boat ${n} left the harbour at dawn, and nobody saw lamp ${n} go out.`
    const short = Array.from({ length: 34 }, (_, k) => Array.from({ length: 40 }, (_, n) => boat(40 * k + n)).join(' '))
    const lines = [...short.slice(0, 12), short.slice(12).join(' ')]
    const pages = (ebb: string[], flood: string[]) => ({
      [EBB]: ['# Ebb', 'Low.', ...ebb].join('\n\n'),
      [FLOOD]: ['# Flood', 'High.', ...flood].join('\n\n'),
    })
    const [base, now] = [pages(lines, []), pages([], lines)]
    const app = await author({ files: base })
    const chapters = [EBB, FLOOD].map((file) => ({ file, name: file.slice(9, -3), kind: 'chapter' as const }))
    await app.openReview(reviewFromEditedCopy({ format: 'markdown', chapters, notes: [], base, now }).edits)
    if (how.endsWith('alone')) {
      await app.open(EBB)
      acceptSuggestions(app.root().editor)
    } else await act(() => decideAllInBook(app.root(), how === 'accepted' ? how : 'rejected'))
    await app.save()
    const wanted = how === 'accepted' ? now : base
    expect([EBB, FLOOD].map((file) => app.book.read(file).trim())).toEqual([wanted[EBB], wanted[FLOOD]])
  },
)

const YES = '“Yes.”'

test.each([
  ['deletes it', 'Slack', [SOUP, YES], [SOUP]],
  ['corrects the one before', 'Slack', [SOUP, YES], [SOUP.replace('asked', 'said'), YES]],
  ['leaves it as it is', 'New', [YES, SOUP], [YES, SOUP]],
])(
  'a line that stands twice in a chapter goes along where the editor parts that, though the author %s (%s)',
  async (_, to, moved, own) => {
    const pageOf = (...lines: string[]) => `${lines.join('\n\n')}\n`
    const stays = ['# Flood', SOUP.replace('soup', 'bread'), YES, 'It rained.']
    const app = await author({ files: { ...FILES, [FLOOD]: pageOf(...stays, ...moved, MAN) } })
    app.book.write({ [FLOOD]: pageOf(...stays, ...own, MAN) })
    const isFirst = moved[0] === YES
    const cuts = isFirst
      ? [edit('Flood', `It rained.\n\n${YES}`, 'It rained.'), edit('Flood', SOUP, '')]
      : [edit('Flood', `${SOUP}\n\n${YES}`, '')]
    const text = [...moved, MAN].join('\n\n')
    const isNew = to === 'New'
    const joined = isNew ? [] : [edit('Slack', 'Nothing moved.', `Nothing moved.\n\n${text}`)]
    await app.openReview([...cuts, edit('Flood', MAN, ''), ...joined], {
      pages: isNew ? [{ name: to, after: 'Flood', text: `# New\n\n${text}\n` }] : [],
    })
    await act(() => decideAllInBook(app.root(), 'accepted'))
    await app.save()
    expect(app.book.read(FLOOD)).toBe(pageOf(...stays))
    const before = isNew ? ['# New'] : ['# Slack', 'Nothing moved.']
    expect(app.book.read(`Chapters/${to}.md`)).toBe(pageOf(...before, ...own, MAN))
  },
)

test.each(['New', 'Slack'])(
  'a part of a chapter whose order the author has changed stands only where the editor puts it, and in his: %s',
  async (to) => {
    const [stays, moved] = [`# Flood\n\n${YES}\n\nIt rained.`, [SOUP, YES, MAN, 'She ran.'].join('\n\n')]
    const hers = [MAN, YES, 'She ran.', SOUP].join('\n\n')
    const app = await author({ files: { ...FILES, [FLOOD]: `${stays}\n\n${moved}\n` } })
    app.book.write({ [FLOOD]: `${stays}\n\n${hers}` })
    const cuts = [edit('Flood', `${SOUP}\n\n${YES}`, ''), edit('Flood', MAN, ''), edit('Flood', 'She ran.', '')]
    const isNew = to === 'New'
    const joined = isNew ? [] : [edit('Slack', 'Nothing moved.', `Nothing moved.\n\n${moved}`)]
    const pages = isNew ? [{ name: to, after: 'Flood', text: `# New\n\n${moved}\n` }] : []
    await app.openReview([...cuts, ...joined], { pages })
    await act(() => decideAllInBook(app.root(), 'accepted'))
    await app.save()
    expect(app.book.read(FLOOD).trim()).toBe(stays)
    expect(app.book.read(`Chapters/${to}.md`)).toContain(moved)
  },
)

test.each([[[`${SOUP} ${YES}`, MAN]], [[SOUP, `${YES} ${MAN}`]]])(
  'a line that the author has joined to one beside it goes to its new page once, with that: %j',
  async (own) => {
    const [stays, moved] = [`# Flood\n\n${YES}\n\nIt rained.`, [SOUP, YES, MAN]]
    const app = await author({ files: { ...FILES, [FLOOD]: [stays, ...moved].join('\n\n') } })
    app.book.write({ [FLOOD]: [stays, ...own].join('\n\n') })
    const cuts = [edit('Flood', `${SOUP}\n\n${YES}`, SOUP), edit('Flood', SOUP, ''), edit('Flood', MAN, '')]
    const joined = edit('Slack', 'Nothing moved.', ['Nothing moved.', ...moved].join('\n\n'))
    await app.openReview([joined, ...cuts])
    await act(() => decideAllInBook(app.root(), 'accepted'))
    await app.save()
    expect(app.book.read(FLOOD).trim()).toBe(stays)
    expect(app.book.read(SLACK).trim()).toBe(['# Slack', 'Nothing moved.', ...own].join('\n\n'))
  },
)

const [LOW, NETS] = [
  'The tide had left the boats on the sand.',
  'Children were fast asleep under the old harbour nets.',
]

test.each([
  ['the one before it', [NETS], 2, ['# Ebb', LOW, MAN], [NETS]],
  ['the next', [NETS], 3, ['# Ebb', LOW, MAN], [NETS]],
  ['another that goes there', [LOW, NETS], 2, ['# Ebb', MAN], [`${LOW} ${NETS}`]],
  ['its title', [LOW], 1, [`# Ebb ${LOW}`, NETS, MAN], []],
])(
  'only what the editor moved leaves a chapter where the author has joined that to %s',
  async (_, moved, at, stays, comes) => {
    for (const isOffered of [false, true]) {
      const app = await author({ files: { ...FILES, [EBB]: ['# Ebb', LOW, NETS, MAN].join('\n\n') } })
      // Its title may be another now.
      const fileOfEbb = () => app.root().project?.chapters[0]?.file ?? ''
      async function join() {
        await app.open(EBB)
        const { state, view } = app.root().editor
        const start = state.doc.children.slice(0, at).reduce((size, { nodeSize }) => size + nodeSize, 0)
        act(() => view.dispatch(state.tr.join(start).insertText(' ', start - 1)))
        await app.save()
      }
      const joined = edit('Flood', 'She ran.', ['She ran.', ...moved].join('\n\n'))
      if (!isOffered) await join()
      await app.openReview([...moved.map((line) => edit('Ebb', line, '')), joined])
      if (isOffered) await join()
      for (const fileOf of [() => FLOOD, fileOfEbb]) {
        await app.open(fileOf())
        if (comes.length > 0) await press('Accept All on Page')
        else if (isOffered) await shows('was left as you have it')
        await app.save()
      }
      expect([fileOfEbb(), FLOOD].map((file) => app.book.read(file).trim().split('\n\n'))).toEqual([
        stays,
        ['# Flood', 'The water came back.', 'She ran.', ...comes],
      ])
      cleanup()
    }
  },
)

test.each([
  ['rewords them', 'New', [LOW, '“No.”', NETS, '“Never.”'], []],
  ['rewords one', 'Slack', [LOW, '“No.”', NETS, '“Perhaps.”'], []],
  ['deletes them', 'New', [LOW, NETS], []],
  ['writes all anew', 'New', ['He ran.', 'He hid.', 'He slept.', 'He woke.'], [LOW, YES, NETS, '“Perhaps.”']],
])(
  'short lines leave their old page with the long ones that stand on the new one, where the author %s (%s)',
  async (_, to, own, left) => {
    const text = [LOW, YES, NETS, '“Perhaps.”'].join('\n\n')
    const slack = '# Slack\n\nNothing moved.\n\nIt rained.\n'
    const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${text}\n`, [SLACK]: slack } })
    const isNew = to === 'New'
    const joined = edit('Slack', 'Nothing moved.', `Nothing moved.\n\n${text}`)
    const cuts = text.split('\n\n').map((line) => edit('Ebb', line, ''))
    await app.openReview([...cuts, ...(isNew ? [] : [joined])], {
      pages: isNew ? [{ name: to, after: 'Ebb', text: `# New\n\n${text}\n` }] : [],
    })
    const file = `Chapters/${to}.md`
    await app.open(file)
    if (!isNew) await press('Accept All on Page')
    await app.save()
    await app.open(EBB)
    app.book.write({ [file]: app.book.read(file).replace(text, own.join('\n\n')) })
    await act(() => decideAllInBook(app.root(), 'accepted'))
    await app.save()
    expect(app.book.read(EBB).trim().split('\n\n')).toEqual(['# Ebb', 'Low.', ...left])
    expect(app.book.read(file)).toContain(own.join('\n\n'))
  },
)

test.each([
  ['both pages, the old one first', ['Ebb', 'New'], false],
  ['both pages, the new one first', ['New', 'Ebb'], false],
  ['the old page alone', ['Ebb'], true],
])(
  'a word that the author replaces on %s leaves a paragraph twice only if she has it twice',
  async (_, names, isLeft) => {
    const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${LOW}\n\n${NETS}\n` } })
    const his = NETS.replace('Children', 'Boys')
    const pages = [{ name: 'New', after: 'Ebb', text: `# New\n\n${LOW}\n\n${his}\n` }]
    await app.openReview([edit('Ebb', LOW, ''), edit('Ebb', NETS, '')], { pages })
    for (const name of names) {
      await app.open(`Chapters/${name}.md`)
      if (name === 'Ebb') await waitFor(() => expect(suggestionItems(app.root().editor.state)).toHaveLength(2))
      const { editor } = app.root()
      act(() => void (editor.commands.setFindTerm('harbour') && editor.commands.replaceAll('fishing')))
      await app.save()
    }
    await act(() => decideAllInBook(app.root(), 'accepted'))
    await app.save()
    expect(app.book.read(EBB).includes('fishing')).toBe(isLeft)
    expect(app.book.read('Chapters/New.md')).toContain(isLeft ? his : his.replace('harbour', 'fishing'))
    expect(app.root().notice?.includes('stand twice') ?? false).toBe(isLeft)
  },
)

test.each([
  ['adds a sentence', 'New', 'nets.', 'nets. Nobody spoke.'],
  ['adds a sentence', 'Slack', 'nets.', 'nets. Nobody spoke.'],
  ['corrects a word', 'New', 'old', 'new'],
  ['corrects a word', 'Slack', 'old', 'new'],
])(
  'where the author %s in a paragraph that stands on another page by now, it stays whole, also once the review is opened again: %s',
  async (_, to, was, now) => {
    const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${LOW}\n\n${NETS}\n` } })
    const isNew = to === 'New'
    const moved = `${LOW}\n\n${NETS}`
    const brought = isNew ? [] : [edit('Slack', 'Nothing moved.', `Nothing moved.\n\n${moved}`)]
    const pages = isNew ? [{ name: to, after: 'Ebb', text: `# New\n\n${moved}\n` }] : []
    const open = () => app.openReview([edit('Ebb', LOW, ''), edit('Ebb', NETS, ''), ...brought], { pages })
    await open()
    if (!isNew) {
      await app.open(SLACK)
      await press('Accept All on Page')
    }
    await app.open(EBB)
    await waitFor(() => expect(suggestionItems(app.root().editor.state)).toHaveLength(2))
    const { editor } = app.root()
    act(() => void (editor.commands.setFindTerm(was) && editor.commands.replaceAll(now)))
    await shows(twice('Ebb', NETS, to))
    await app.save()
    for (const _ of ['at first', 'opened again']) {
      await act(() => decideAllInBook(app.root(), 'accepted'))
      await app.save()
      expect(app.book.read(EBB)).toBe(`# Ebb\n\nLow.\n\n${NETS.replace(was, now)}\n`)
      expect(app.book.read(`Chapters/${to}.md`)).toContain(moved)
      await open()
    }
  },
)

test('a word that the author replaces on both pages leaves no half paragraph twice where a new page begins with the other half', async () => {
  const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\n${LOW} ${NETS}\n` } })
  await app.openReview([edit('Ebb', `${LOW} ${NETS}`, LOW)], { pages: [{ name: 'New', after: 'Ebb', text: NETS }] })
  for (const name of ['Ebb', 'New']) {
    await app.open(`Chapters/${name}.md`)
    const { editor } = app.root()
    act(() => void (editor.commands.setFindTerm('harbour') && editor.commands.replaceAll('fishing')))
    await app.save()
  }
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await app.save()
  expect(app.book.read(EBB).trim()).toBe(`# Ebb\n\n${LOW}`)
  expect(app.book.read('Chapters/New.md')).toContain(NETS.replace('harbour', 'fishing'))
})

test('a sentence that the editor only cuts, and the author has corrected, stays though another page has it so too', async () => {
  const own = `${LOW} ${NETS.replace('harbour', 'fishing')}`
  const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\n${own}\n`, [SLACK]: `# Slack\n\n${own}\n` } })
  for (const _ of ['at first', 'opened again']) {
    await app.openReview([edit('Ebb', `${LOW} ${NETS}`, LOW), edit('Flood', 'She ran.', 'She ran on.')])
    await act(() => decideAllInBook(app.root(), 'accepted'))
    await app.save()
    expect(app.book.read(EBB)).toContain(own)
  }
})

const [NOON, ONE] = ['The first bell rang at noon, and nobody came.', 'The second bell rang at one, and nobody came.']

test.each([
  ['stays', 'before the review comes', ONE, [ONE, MAN]],
  ['stays', 'while it is offered', ONE, [ONE, MAN]],
  ['stays and is corrected', 'while it is offered', ONE, [ONE, MAN]],
  ['goes there too', 'while it is offered', NOON, [NOON, ONE, MAN]],
])(
  'of two like paragraphs, one that %s is not taken for the one that the author deletes (%s)',
  async (how, when, deleted, moved) => {
    const all = [NOON, ONE, MAN]
    const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\n${all.join('\n\n')}\n` } })
    async function write() {
      await app.open(EBB)
      const { editor } = app.root()
      const replace = (was: string, now: string) => editor.commands.setFindTerm(was) && editor.commands.replaceAll(now)
      act(() => void replace(deleted, ''))
      if (how.includes('corrected')) act(() => void replace('at noon', 'at two'))
      await app.save()
    }
    if (when.startsWith('before')) await write()
    const joined = edit('Flood', 'She ran.', ['She ran.', ...moved].join('\n\n'))
    await app.openReview([...moved.map((line) => edit('Ebb', line, '')), joined])
    if (when.startsWith('while')) await write()
    for (const file of [FLOOD, EBB]) {
      await app.open(file)
      if (file === FLOOD && !when.startsWith('before')) await shows(/was left as you have it/)
      await press('Accept All on Page')
      await app.save()
    }
    const [own, left] = [app.book.read(EBB), moved.filter((line) => line !== deleted)]
    expect(app.book.read(FLOOD)).toBe(`# Flood\n\nThe water came back.\n\n${['She ran.', ...left].join('\n\n')}\n`)
    expect(own.includes('The first bell')).toBe(how.startsWith('stays'))
  },
)

test('Accept All in Book puts a part of a chapter into another with what a second editor corrects in both', async () => {
  const app = await authorOfScene()
  await app.open(SLACK)
  const joined = edit('Flood', 'She ran.', `She ran.\n\n${SOUP}\n\n${MAN}`)
  await app.openReview([edit('Ebb', SOUP, ''), edit('Ebb', MAN, ''), joined])
  await app.openReview([edit('Ebb', MAN, STRANGER), edit('Flood', 'She ran.', 'She ran home.')], { editor: 'Eve' })
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await app.save()
  expect([EBB, FLOOD].map((file) => app.book.read(file))).toEqual([
    '# Ebb\n\nLow.\n',
    `# Flood\n\nThe water came back.\n\nShe ran home.\n\n${SOUP}\n\n${STRANGER}\n`,
  ])
})

test.each(['at once', 'once she has accepted that alone, and undone it'])(
  'Accept All in Book puts a list into another chapter with what a second editor corrects in an item of two words, %s',
  async (when) => {
    const items = ['A jar of honey.', 'Fresh eggs.', 'Bread.']
    const list = items.map((item) => `- ${item}\n`).join('')
    const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${list}` } })
    const cuts = items.map((item) => edit('Ebb', item, ''))
    await app.openReview([...cuts, edit('Flood', 'She ran.', ['She ran.', ...items].join('\n\n'))])
    await app.openReview([edit('Ebb', 'Fresh eggs.', 'Brown eggs.')], { editor: 'Eve' })
    if (when.includes('undone')) {
      await press('Accept All on Page')
      await app.save()
      await app.open(FLOOD)
      await waitFor(() => expect(suggestionItems(app.root().editor.state)[0]?.replace).toContain('Brown eggs.'))
      await app.open(EBB)
      await app.menu('undo')
    }
    await app.open(SLACK)
    await act(() => decideAllInBook(app.root(), 'accepted'))
    await app.save()
    expect([EBB, FLOOD].map((file) => app.book.read(file))).toEqual([
      '# Ebb\n\nLow.\n',
      '# Flood\n\nThe water came back.\n\nShe ran.\n\n- A jar of honey.\n- Brown eggs.\n- Bread.\n',
    ])
    expect(app.root().notice).toBeNull()
  },
)

const [RAIN, BOAT, DOG] = [
  'Tobias mended every lantern.',
  'Nobody in the village had a boat.',
  'The old dog was asleep.',
]

test.each([
  [
    'a paragraph of another chapter',
    [edit('Ebb', `${RAIN}\n\n${BOAT}`, [DOG, RAIN, BOAT].join('\n\n')), edit('Ebb', RAIN, ''), edit('Flood', DOG, '')],
    [`${RAIN}\n\n${DOG}`, DOG, RAIN],
  ],
  [
    'new words',
    [edit('Ebb', `${RAIN}\n\n${BOAT}`, `It snowed.\n\n${BOAT}`)],
    [`${RAIN} ${DOG}`, 'It snowed.', `${RAIN} ${DOG}`],
  ],
  [
    'new words above what goes to the new one',
    [edit('Ebb', BOAT, `It snowed.\n\n${BOAT}`), edit('Ebb', RAIN, '')],
    [`${RAIN}\n\n${DOG}`, 'It snowed.', `${RAIN}\n\n${DOG}`],
  ],
] as const)(
  'Accept All in Book parts a chapter between another and a new one, and puts %s in its place',
  async (_, edits, [joined, ebb, flood]) => {
    const files = { ...FILES, [EBB]: `# Ebb\n\n${RAIN}\n\n${BOAT}\n`, [FLOOD]: `# Flood\n\n${DOG}\n` }
    const app = await author({ files })
    await app.openReview([...edits, edit('Ebb', BOAT, ''), edit('Flood', DOG, joined)], {
      pages: [{ name: 'Neap', after: 'Ebb', text: `# Neap\n\n${BOAT}` }],
    })
    await app.open(SLACK)
    await act(() => decideAllInBook(app.root(), 'accepted'))
    await app.save()
    expect([EBB, FLOOD].map((file) => app.book.read(file))).toEqual([`# Ebb\n\n${ebb}\n`, `# Flood\n\n${flood}\n`])
  },
)

test('a part of a chapter that the editor has made a new one stands there as the author has corrected it, and only there', async () => {
  const app = await authorOfScene()
  await app.correct()
  const pages = [{ name: 'Neap', after: 'Ebb', text: `# Neap\n\n${SOUP}\n\n${MAN}` }]
  await app.openReview([edit('Ebb', SOUP, ''), edit('Ebb', MAN, '')], { pages })
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await app.save()
  expect([EBB, 'Chapters/Neap.md'].map((file) => app.book.read(file))).toEqual([
    '# Ebb\n\nLow.\n',
    `# Neap\n\n${SOUP}\n\n${STRANGER}`,
  ])
})

test.each([
  ['before', [1, 0]],
  ['after', [0, 1]],
])(
  'what an editor corrects in a paragraph is made on the new page where another has put it, opened %s his review',
  async (when, order) => {
    const app = await author()
    const pages = [{ name: 'Neap', after: 'Ebb', text: '# Neap\n\nNell waited.' }]
    const correction = edit('Ebb', 'Nell waited.', 'Nell slept.')
    const reviews = [
      () => app.openReview([MOVE[0]!], { pages }),
      () => app.openReview([correction, EDITS[0]!], { editor: 'Eve' }),
    ]
    for (const index of order) await reviews[index]!()
    await app.open('Chapters/Neap.md')
    await shows('1 change from Eve to review on this page.')
    if (when === 'after') await press('Accept All on Page')
    await app.open(EBB)
    await press('Accept All on Page')
    await act(() => decideAllInBook(app.root(), 'accepted'))
    await app.save()
    expect([EBB, 'Chapters/Neap.md'].map((file) => app.book.read(file).trim())).toEqual([
      '# Ebb\n\nThe tide went out at once.',
      '# Neap\n\nNell slept.',
    ])
  },
)

test.each([
  ['leaves', [0, 1], 'below', 'above', [BELOW.replace('below', 'above'), LAST]],
  ['leaves', [1, 0], 'below', 'above', [BELOW.replace('below', 'above'), LAST]],
  ['takes', [0, 1], 'last', 'first', [BELOW, LAST.replace('last', 'first')]],
  ['takes', [1, 0], 'last', 'first', [BELOW, LAST.replace('last', 'first')]],
] as const)(
  'of a paragraph whose first sentence one editor takes to a new page, another can correct what he %s (opened in order %j)',
  async (_, order, was, now, [left, taken]) => {
    const whole = `${LAST} ${BELOW}`
    const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${whole}\n` } })
    const pages = [{ name: 'Neap', after: 'Ebb', text: `# Neap\n\n${LAST}` }]
    const reviews = [
      () => app.openReview([edit('Ebb', whole, BELOW)], { pages }),
      () => app.openReview([edit('Ebb', whole, whole.replace(was, now))], { editor: 'Eve' }),
    ]
    for (const index of order) await reviews[index]!()
    for (const file of ['Chapters/Neap.md', EBB, 'Chapters/Neap.md']) {
      await app.open(file)
      await act(() => decideAllInBook(app.root(), 'accepted'))
    }
    await app.save()
    expect([EBB, 'Chapters/Neap.md'].map((file) => app.book.read(file).trim())).toEqual([
      `# Ebb\n\nLow.\n\n${left}`,
      `# Neap\n\n${taken}`,
    ])
  },
)

test.each(['on Page', 'in Book', 'in Book, from another page'])(
  'a paragraph that two editors have put on new pages stands on one of them with Accept All %s',
  async (how) => {
    const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${LAST}\n\n${BELOW}\n` } })
    const cuts = [edit('Ebb', LAST, ''), edit('Ebb', BELOW, '')]
    const pageOf = (name: string, text: string) => ({ pages: [{ name, after: 'Ebb', text: `# ${name}\n\n${text}` }] })
    await app.openReview(cuts, pageOf('Neap', `${LAST}\n\n${BELOW}`))
    await app.openReview(cuts.slice(1), { editor: 'Vera', ...pageOf('Spring', BELOW) })
    await app.open(how.includes('from') ? SLACK : EBB)
    if (how === 'on Page') await press('Accept All on Page')
    else await act(() => decideAllInBook(app.root(), 'accepted'))
    await app.save()
    const statuses = () => [...reviewsOf(app.root()).changes.values()].map(({ status }) => status)
    await expect.poll(statuses).toEqual(['accepted', 'accepted'])
    expect([app.root().notice, app.book.read(EBB).trim()]).toEqual([null, '# Ebb\n\nLow.'])
    const having = ['Neap', 'Spring'].filter((name) => app.book.read(`Chapters/${name}.md`).includes(BELOW))
    expect(having).toEqual(['Neap'])
    if (how.includes('from')) return
    await app.menu('undo')
    expect(statuses()).toEqual(['placed', 'placed'])
  },
)

const twice = (page: string, line: string, there = 'Neap') =>
  `Some of what your editor took from “${page}” stands on “${there}” now, and was left on “${page}” too, so some words stand twice, as “${line}” does.`

test.each([
  ['the editor has parted it', `4 changes rejected on 2 pages. ${twice('Flood', SOUP)}`],
  ['she has emptied the new one', '4 changes rejected on 2 pages.'],
])('with all changes rejected, the author is told if a part of her chapter stands twice (%s)', async (how, says) => {
  const part = `${SOUP}\n\n${MAN}`
  const app = await author({ files: { ...FILES, [FLOOD]: `# Flood\n\nHigh.\n\n${part}\n\nIt rained.\n` } })
  const pages = [{ name: 'Neap', after: 'Flood', text: `# Neap\n\n${part}\n\nIt rained.\n` }]
  await app.openReview([EDITS[0]!, edit('Flood', part, ''), edit('Flood', 'It rained.', '')], { pages })
  if (how.includes('emptied')) app.book.write({ 'Chapters/Neap.md': '# Neap\n' })
  await act(() => decideAllInBook(app.root(), 'rejected'))
  expect(app.root().notice ?? app.root().goodNews).toBe(says)
})

test('a short sentence goes to a new page, though the editor has cut another in its paragraph', async () => {
  const app = await author({ files: { ...FILES, [EBB]: '# Ebb\n\nNell slept well. The tide was low. Rain. Wind.\n' } })
  const pages = [{ name: 'Neap', after: 'Ebb', text: `# Neap\n\n${SOUP} Nell slept well. ${MAN}\n` }]
  const left = 'The tide was low. Wind.'
  await app.openReview([edit('Ebb', 'Nell slept well. The tide was low. Rain. Wind.', left)], { pages })
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await app.save()
  expect(app.book.read(EBB)).toBe(`# Ebb\n\n${left}\n`)
})

test('with all changes rejected, the author is told of each page of which a part stands on a new one, too', async () => {
  const files = { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${SOUP}\n`, [FLOOD]: `# Flood\n\nHigh.\n\n${MAN}\n` }
  const app = await author({ files })
  const pages = [{ name: 'Neap', after: 'Flood', text: `# Neap\n\n${SOUP}\n\n${MAN}\n` }]
  await app.openReview([edit('Ebb', SOUP, ''), edit('Flood', MAN, '')], { pages })
  await act(() => decideAllInBook(app.root(), 'rejected'))
  expect(app.root().notice).toBe(`2 changes rejected on 2 pages. ${twice('Ebb', SOUP)} So do some of “Flood”.`)
})

test('of a paragraph that a new page and another share, each sentence stands once, though she has rewritten its new place', async () => {
  const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${LOW} ${NETS}\n` } })
  app.book.write({ [SLACK]: '# Slack\n\nEvery boat lay still.\n' })
  const joined = edit('Slack', 'Nothing moved.', `${NETS}\n\nNothing moved.`)
  const pages = [{ name: 'Neap', after: 'Ebb', text: `# Neap\n\n${LOW}\n` }]
  await app.openReview([edit('Ebb', `${LOW} ${NETS}`, ''), joined], { pages })
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await app.save()
  const having = (words: string) =>
    [EBB, SLACK, 'Chapters/Neap.md'].filter((file) => app.book.read(file).includes(words))
  expect([LOW, NETS].map(having)).toEqual([['Chapters/Neap.md'], [SLACK]])
})

test.each([LOW, 'Tobias kept awake.'])(
  'a sentence on a new page is told of when the author refuses the rest of its paragraph on another: %s',
  async (line) => {
    const rest = `${NETS} Nobody had come down to the shore that night.`
    const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${line} ${rest}\n` } })
    const pages = [{ name: 'Neap', after: 'Ebb', text: `# Neap\n\n${line}\n` }]
    const joined = edit('Flood', 'She ran.', `${rest}\n\nShe ran.`)
    await app.openReview([edit('Ebb', `${line} ${rest}`, ''), joined], { pages })
    await app.open(FLOOD)
    await press('Reject All on Page')
    for (const [name, words] of [
      ['Ebb', 'Nobody'],
      ['Neap', line],
    ] as const) {
      await shows(twice('Ebb', line))
      await app.open(`Chapters/${name}.md`)
      const { editor } = app.root()
      act(() => void (editor.commands.setFindTerm(words) && editor.commands.replaceAll('')))
    }
    await app.open(EBB)
    await waitFor(() => expect(app.root().notice).toBeNull())
  },
)

test('a paragraph of the author’s own stays where it was when those around it have gone to a new page', async () => {
  const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\n${LOW}\n\n${NETS}\n` } })
  app.book.write({ [EBB]: `# Ebb\n\n${LOW}\n\n${MAN}\n\n${NETS}\n` })
  const pages = [{ name: 'Neap', after: 'Ebb', text: `# Neap\n\n${LOW}\n\n${NETS}\n` }]
  await app.openReview([edit('Ebb', LOW, ''), edit('Ebb', NETS, '')], { pages })
  await act(() => decideAllInBook(app.root(), 'rejected'))
  await shows(twice('Ebb', LOW))
  expect(app.book.read('Chapters/Neap.md')).not.toContain(MAN)
})

test.each([
  ['begun a new chapter with it', `${LOW} ${NETS}`, LOW, 'stand twice.'],
  ['left only it of its paragraph, on a new chapter', `${NETS} ${LOW} Nobody had come down to the shore.`, '', 'does.'],
  ['put it on a new chapter, and another in its place', NETS, LOW, twice('Ebb', NETS)],
])(
  'a sentence is told of that the author keeps where it was, though the editor has %s',
  async (_, line, left, said) => {
    const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\n${line}\n` } })
    const pages = [{ name: 'Neap', after: 'Ebb', text: `# Neap\n\n${NETS}\n` }]
    await app.openReview([edit('Ebb', line, left)], { pages })
    await act(() => decideAllInBook(app.root(), 'rejected'))
    await shows(said)
  },
)

test.each(['page by page', 'in the book', 'after a restart'])(
  'of three paragraphs that one edit brings, the one that the author has changed stays (%s)',
  async (how) => {
    const app = await author({ files: { ...FILES, [EBB]: `${FILES[EBB]}\nIt rained.\n` } })
    const cuts = [MOVE[0]!, edit('Ebb', 'It rained.', ''), edit('Slack', 'Nothing moved.', '')]
    const moved = 'She ran.\n\nNell waited.\n\nNothing moved.\n\nIt rained.'
    await app.openReview([...cuts, edit('Flood', 'She ran.', moved)])
    await waitFor(() => expect(suggestionItems(app.root().editor.state)).toHaveLength(1))
    await app.open(SLACK)
    const { editor } = app.root()
    act(() => void (editor.commands.setFindTerm('moved') && editor.commands.replaceAll('stirred')))
    if (how !== 'in the book') {
      await app.open(FLOOD)
      await shows('Some of what your editor moved to another page was left as you have it')
    }
    const { root } = how === 'after a restart' ? await windowOf(app) : app
    if (how !== 'in the book') await shows('3 still to decide · 1 no longer applies')
    await act(() => decideAllInBook(root(), 'accepted'))
    await shows('all decided · 1 no longer applies')
    await act(() => root().beforeLeave())
    expect([EBB, FLOOD, SLACK].map((file) => app.book.read(file))).toEqual([
      '# Ebb\n\nThe tide went out slowly.\n',
      '# Flood\n\nThe water came back.\n\nShe ran.\n\nNell waited.\n\nIt rained.\n',
      '# Slack\n\nNothing stirred.\n',
    ])
  },
)

test.each([
  ['pages', 'Flood', false],
  ['pages', 'Flood', true],
  ['places of its page', 'Ebb', false],
  ['places of its page', 'Ebb', true],
])('a paragraph that two editors moved to different %s goes to one (%s, restarted: %s)', async (_, page, again) => {
  const text = '# Ebb\n\nNell waited.\n\nIt rained.\n\nShe ran.\n'
  const app = await author({ files: { ...FILES, [EBB]: text } })
  const movedBelow = (page: string, line: string) => [MOVE[0]!, edit(page, line, `${line}\n\nNell waited.`)]
  await app.openReview(movedBelow(page, 'She ran.'))
  await app.openReview(page === 'Ebb' ? movedBelow(page, 'It rained.') : movedBelow('Slack', 'Nothing moved.'), {
    editor: 'Eve',
  })
  const { root } = again ? await windowOf(app) : app
  await shows('2 changes from earlier reviews still to decide.')
  await act(() => decideAllInBook(root(), 'accepted'))
  // Within a page, the second move is made of what the first has moved.
  if (page !== 'Ebb') expect(root().notice).toMatch(/accepted on . pages\. Two reviews move the same words/)
  await act(() => root().beforeLeave())
  const pages = [EBB, FLOOD, SLACK].map((file) => app.book.read(file))
  expect(pages.join().match(/Nell waited\./g)).toHaveLength(1)
})

test('the author is told where a paragraph stays that two editors moved to different pages', async () => {
  const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${LAST}\n` } })
  const movedTo = (page: string, line: string) => [edit('Ebb', LAST, ''), edit(page, line, `${line}\n\n${LAST}`)]
  await app.openReview(movedTo('Flood', 'She ran.'))
  await app.openReview(movedTo('Slack', 'Nothing moved.'), { editor: 'Vera' })
  await app.open(FLOOD)
  await press('Accept All on Page')
  await app.save()
  await app.open(SLACK)
  await shows('Two reviews move the same words to another page. They stay where they went first.')
  expect(app.root().notice).not.toContain('twice')
  await app.open(EBB)
  await press('Accept All on Page')
  await app.save()
  expect([EBB, FLOOD, SLACK].map((file) => app.book.read(file).includes(LAST))).toEqual([false, true, false])
})

test.each([
  ['Accept All in Book', 'Slack', 'Nothing moved.'],
  ['Accept All in Book', 'Flood', 'The water came back.'],
  ['Accept All on Page', 'Flood', 'The water came back.'],
])(
  'a sentence that one editor moves alone, and another with its paragraph, goes to one place (%s, %s)',
  async (how, page, line) => {
    const whole = `${LAST} ${BELOW} ${NETS}`
    const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${whole}\n` } })
    await app.openReview([edit('Ebb', whole, `${LAST} ${NETS}`), edit('Flood', 'She ran.', `She ran.\n\n${BELOW}`)])
    await app.openReview([edit('Ebb', whole, ''), edit(page, line, `${line}\n\n${whole}`)], { editor: 'Vera' })
    const isAll = how.endsWith('Book')
    if (isAll) await act(() => decideAllInBook(app.root(), 'accepted'))
    for (const file of isAll ? [] : [FLOOD, EBB]) {
      await app.open(file)
      await press(how)
      await app.save()
      if (file === FLOOD) await shows('was left as you have it')
    }
    await app.save()
    const pages = [EBB, FLOOD, SLACK].map((file) => app.book.read(file))
    expect([LAST, BELOW, NETS].map((one) => pages.join().split(one).length - 1)).toEqual([1, 1, 1])
    // What the first has left of it goes where the second wants it.
    expect(pages[['Ebb', 'Flood', 'Slack'].indexOf(isAll ? page : 'Ebb')]).toContain(`${LAST} ${NETS}`)
  },
)

test('a paragraph stays where its new place also has words from another page that the author has since cut', async () => {
  const [calm, lamp] = ['Calm water lay over every stone.', 'Nobody lit the harbour lamp tonight.']
  const files = { ...FILES, [EBB]: `# Ebb\n\n${lamp}\n\nLate.\n`, [FLOOD]: `# Flood\n\n${calm}\n\nSoon.\n` }
  const app = await author({ files })
  app.book.write({ [EBB]: '# Ebb\n\nLate.\n' })
  await app.openReview([
    edit('Ebb', lamp, ''),
    edit('Flood', calm, ''),
    edit('Flood', 'Soon.', `Soon.\n\n${calm.slice(0, -1)}, and ${lamp}`),
  ])
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await app.save()
  expect(app.book.read(FLOOD)).toContain(calm)
})

test('a paragraph that one editor moved to an earlier page and another corrected is there once', async () => {
  const app = await author()
  await app.openReview([EDITS[0]!, edit('Flood', 'She ran.', 'She ran home.')])
  await app.openReview([edit('Ebb', 'Nell waited.', 'Nell waited.\n\nShe ran.'), edit('Flood', 'She ran.', '')], {
    editor: 'Eve',
  })
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await app.save()
  expect([EBB, FLOOD].map((file) => app.book.read(file).match(/She ran.*/g))).toEqual([['She ran home.'], null])
})

test('a paragraph that stands on its new page is taken from the old one before another editor’s correction', async () => {
  const app = await author()
  await app.openReview([edit('Ebb', 'Nell waited.', 'Nell waited long.')])
  await app.openReview(MOVE, { editor: 'Eve' })
  await app.open(FLOOD)
  await press('Accept All on Page')
  await app.open(EBB)
  await press('Accept All on Page')
  await app.save()
  expect([EBB, FLOOD].map((file) => app.book.read(file).includes('Nell'))).toEqual([false, true])
})

test.each([`${LAST} ${BELOW}`, LAST.replace('last', 'first')])(
  'Accept All in Book makes another editor’s correction where the paragraph stands already, and takes that from its old page (%s)',
  async (corrected) => {
    const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${LAST}\n` } })
    await app.openReview([edit('Ebb', LAST, corrected)])
    await app.openReview([edit('Ebb', LAST, ''), edit('Flood', 'She ran.', `She ran.\n\n${LAST}`)], { editor: 'Eve' })
    await app.open(FLOOD)
    await press('Accept All on Page')
    await act(() => decideAllInBook(app.root(), 'accepted'))
    await app.save()
    expect([EBB, FLOOD].map((file) => app.book.read(file).trim().split('\n\n').slice(1))).toEqual([
      ['Low.'],
      ['The water came back.', 'She ran.', corrected],
    ])
    expect(app.root().notice).toBeNull()
  },
)

test('a paragraph that one editor cuts, and another then puts on a new page, is on no page', async () => {
  const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${LAST}\n\n${BELOW}\n` } })
  const pages = [{ name: 'New', after: 'Ebb', text: `${LAST}\n\n${BELOW}` }]
  await app.openReview([edit('Ebb', LAST, '')], { editor: 'Eve' })
  await app.openReview([edit('Ebb', LAST, ''), edit('Ebb', BELOW, '')], { pages })
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await app.save()
  expect([EBB, 'Chapters/New.md'].map((file) => app.book.read(file))).toEqual(['# Ebb\n\nLow.\n', `${BELOW}\n`])
  expect(app.root().goodNews).toContain('3 changes accepted on 2 pages.')
})

test('a paragraph that one editor puts on a new page with more behind it, and another on a page that is there, stands once', async () => {
  const whole = `${LAST} ${BELOW}`
  const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${whole}\n` } })
  const pages = [{ name: 'New', after: 'Ebb', text: `${whole} It was late.` }]
  await app.openReview([edit('Ebb', whole, '')], { pages })
  await app.openReview([edit('Ebb', whole, ''), edit('Flood', 'She ran.', `She ran.\n\n${whole}`)], { editor: 'Eve' })
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await app.save()
  const having = [EBB, FLOOD, 'Chapters/New.md'].filter((file) => app.book.read(file).includes(whole))
  expect(having).toEqual(['Chapters/New.md'])
})

test('a paragraph that the editor corrected as he moved it leaves its old page', async () => {
  const app = await author({ files: { ...FILES, [EBB]: '# Ebb\n\nLow.\n\nTobias slept below deck.\n' } })
  await app.openReview([
    edit('Ebb', 'Tobias slept below deck.', ''),
    edit('Flood', 'She ran.', 'She ran.\n\nTobias woke.'),
  ])
  await app.open(FLOOD)
  await press('Accept All on Page')
  await act(() => decideAllInBook(app.root(), 'accepted'))
  expect(app.book.read(EBB)).toBe('# Ebb\n\nLow.\n')
})

test('the few words that the author has left of a paragraph leave its old page, though he has corrected them on a new one', async () => {
  const [rang, dark] = ['Noah rang the heavy bell.', 'Every lantern went dark.']
  const app = await author({ files: { ...FILES, [FLOOD]: `# Flood\n\nLow.\n\n${rang} ${dark}\n` } })
  app.book.write({ [FLOOD]: `# Flood\n\nLow.\n\n${dark}\n` })
  const text = `# Neap\n\n${rang}\n\n${dark.replace('went', 'turned')}\n`
  await app.openReview([edit('Flood', `${rang} ${dark}`, '')], { pages: [{ name: 'Neap', after: 'Flood', text }] })
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await app.save()
  expect([FLOOD, 'Chapters/Neap.md'].map((file) => app.book.read(file))).toEqual([
    '# Flood\n\nLow.\n',
    '# Neap\n\nEvery lantern turned dark.\n',
  ])
})

test('short sentences that the editor has corrected on a new page are taken from their old one', async () => {
  const [was, now] = ['“Hush, now.” Tom sat down.', '“Well, now.” Tom sat slowly down.']
  const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nRain fell.\n\n${was}\n` } })
  await app.openReview([edit('Ebb', was, '')], { pages: [{ name: 'Neap', after: 'Ebb', text: `# Neap\n\n${now}` }] })
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await app.save()
  expect([app.book.read(EBB), app.book.read('Chapters/Neap.md')]).toEqual(['# Ebb\n\nRain fell.\n', `# Neap\n\n${now}`])
})

test('a paragraph that the editor put on a new page stays on the old one while the book has no such page', async () => {
  const app = await author()
  const pages = [{ name: 'Neap', after: 'Ebb', text: '# Neap\n\nNell waited.' }]
  await app.openReview([MOVE[0]!], { pages })
  await app.open(EBB)
  await waitFor(() => expect(suggestionItems(app.root().editor.state)[0]?.reason).toBe('It stands on “Neap” now.'))
  rmSync(join(app.book.root, 'Chapters/Neap.md'))
  await act(() => app.root().bookSession.refresh())
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await app.save()
  expect(app.book.read(EBB)).toBe(FILES[EBB])

  // Another page has its name.
  app.book.write({ 'Chapters/Neap.md': '# Neap\n\nIt rained.\n' })
  await app.openReview([MOVE[0]!], { pages, editor: 'Eve' })
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await app.save()
  expect([EBB, 'Chapters/Neap.md'].map((file) => app.book.read(file).includes('Nell waited.'))).toEqual([false, true])
})

test('a paragraph goes to the page of hers that has the name of the editor’s new one', async () => {
  const text = 'Out of the house, he said that she ran.'
  const files = { [EBB]: `# Ebb\n\nLow.\n\n${text}\n`, [FLOOD]: 'Out of the rain.\n', [SLACK]: 'He said that.\n' }
  const app = await author({ files })
  app.book.write({ 'Chapters/Neap.md': '# Neap\n\nIt rained.\n' })
  await app.openReview([edit('Ebb', text, '')], { pages: [{ name: 'Neap', after: 'Ebb', text: `# Neap\n\n${text}` }] })
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await app.save()
  expect([EBB, 'Chapters/Neap.md'].map((file) => app.book.read(file).includes(text))).toEqual([false, true])
})

test('a short line of a new page that is in the Trash stays on its old page, though another has its words', async () => {
  const [argued, went] = ['They argued about the boat all evening.', 'They went to bed without a word.']
  const moved = [argued, '“Never!”', went, '“Never!”']
  const files = { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${moved.join('\n\n')}\n`, [SLACK]: 'She had never moved.\n' }
  const app = await author({ files })
  const pages = [{ name: 'Neap', after: 'Ebb', text: `# Neap\n\n${moved.join('\n\n')}` }]
  // Words that stand there twice are told by those beside them.
  const cuts = [argued, went].flatMap((line) => [edit('Ebb', `${line}\n\n“Never!”`, line), edit('Ebb', line, '')])
  await app.openReview(cuts, { pages })
  await app.open(EBB)
  app.shell.boxAnswers.push('Move to Trash')
  await act(() => app.root().bookSession.deleteChapter('Chapters/Neap.md'))
  await shows('stays here, because it is not on that page now')
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await app.save()
  expect(app.book.read(EBB)).toBe(files[EBB])
  expect(app.root().notice ?? '').not.toContain('stand twice')
})

test('of two paragraphs that go to two pages, the second still does once the first has gone from beside it', async () => {
  const [first, second] = ['Nell waited on the quay.', 'Tobias slept below deck.']
  const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${first}\n\n${second}\n` } })
  await app.openReview([
    edit('Ebb', `${first}\n\n${second}`, first),
    edit('Ebb', first, ''),
    edit('Flood', 'She ran.', `She ran.\n\n${first}`),
    edit('Slack', 'Nothing moved.', `Nothing moved.\n\n${second}`),
  ])
  for (const file of [FLOOD, SLACK]) {
    await app.open(file)
    await press('Accept All on Page')
  }
  await app.save()
  expect(app.book.read(SLACK)).toContain(second)
})

test('a paragraph that the editor shared out between two pages goes to both though one has changed', async () => {
  const [first, second] = ['Nell waited on the quay.', 'Tobias slept below deck.']
  const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${first} ${second}\n` } })
  app.book.write({ [SLACK]: '# Slack\n\nIt rose.\n' })
  await app.openReview([
    edit('Ebb', `${first} ${second}`, ''),
    edit('Flood', 'She ran.', `She ran.\n\n${first}`),
    edit('Slack', 'Nothing moved.', `Nothing moved.\n\n${second}`),
  ])
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await app.save()
  const pages = [EBB, FLOOD, SLACK].map((file) => app.book.read(file))
  expect(pages.map((text) => [first, second].filter((line) => text.includes(line)))).toEqual([[], [first], [second]])
})

test.each(['It rained.\n\n', ''])(
  'a paragraph of which one part has come to another page is still cut as the rest comes elsewhere on its own: %j',
  async (before) => {
    const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\n${LAST} ${BELOW}\n\nLow.\n\nIt rained.\n` } })
    const own = `${before}${LAST}${before ? ' Rain fell.' : ' It rained.'}`
    await app.openReview([
      edit('Ebb', `${LAST} ${BELOW}`, ''),
      edit('Ebb', 'It rained.', own),
      edit('Flood', 'She ran.', `She ran.\n\n${BELOW}`),
    ])
    await app.open(FLOOD)
    await press('Accept All on Page')
    await app.save()
    await act(() => decideAllInBook(app.root(), 'accepted'))
    await app.save()
    expect(app.book.read(EBB)).toBe(`# Ebb\n\nLow.\n\n${own}\n`)
  },
)

test('a short sentence, of which a longer one has the words too, stays on its page when the author refuses it on the other', async () => {
  const page = (...lines: string[]) => `${lines.join('\n\n')}\n`
  const base = {
    [EBB]: page('# Ebb', 'Low. She closed the old wooden door. Nobody came.'),
    [FLOOD]: page('# Flood', 'High. She ran.'),
    [SLACK]: page('# Slack', 'She closed the old wooden door and wept.'),
  }
  const now = {
    ...base,
    [EBB]: page('# Ebb', 'Low. Nobody came.'),
    [FLOOD]: page('# Flood', 'She closed the old wooden door. She ran.'),
  }
  const app = await author({ files: base })
  const chapters = [EBB, FLOOD, SLACK].map((file) => ({ file, name: file.slice(9, -3), kind: 'chapter' as const }))
  await app.openReview(reviewFromEditedCopy({ format: 'markdown', chapters, notes: [], base, now }).edits)
  await app.open(EBB)
  act(() => acceptSuggestions(app.root().editor))
  await app.open(FLOOD)
  await press('Reject All on Page')
  await shows('all decided')
  await app.save()
  expect([EBB, FLOOD].map((file) => app.book.read(file))).toEqual([base[EBB], base[FLOOD]])
})

test('what one editor moves is not offered again once another’s move has taken it along', async () => {
  const whole = `${LAST} ${BELOW} ${NETS}`
  const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${whole}\n` } })
  await app.openReview([edit('Ebb', whole, `${BELOW} ${NETS}`), edit('Flood', 'She ran.', `She ran.\n\n${LAST}`)])
  const moved = edit('Slack', 'Nothing moved.', `Nothing moved.\n\n${whole}`)
  await app.openReview([edit('Ebb', whole, ''), moved], { editor: 'Vera' })
  await app.open(SLACK)
  await press('Accept All on Page')
  await app.save()
  await app.open(FLOOD)
  await shows('They stay where they went first.')
  await act(() => returnCuts(app.root()))
  const statuses = [...reviewsOf(app.root()).changes.values()].map(({ status }) => status)
  expect(statuses).toEqual(['gone', 'gone', 'waiting', 'accepted'])
})

test('the author is told when only one of two pages gets its part of a paragraph', async () => {
  const [first, second] = ['Nell waited on the quay.', 'Tobias slept below deck.']
  const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${first} ${second}\n` } })
  await app.openReview([
    edit('Ebb', `${first} ${second}`, ''),
    edit('Flood', 'She ran.', `She ran.\n\n${first}`),
    edit('Slack', 'Nothing moved.', `Nothing moved.\n\n${second}`),
  ])
  await app.open(FLOOD)
  await press('Accept All on Page')
  await app.open(SLACK)
  await press('Reject All on Page')
  await shows(twice('Ebb', first, 'Flood'))
  expect(app.book.read(EBB)).toContain(second)
})

test('of sentences that go round the pages, she is told which one stands twice, and where, if she rejects the next', async () => {
  const app = await author({
    files: { [EBB]: `# Ebb\n\nLow. ${LAST}\n`, [FLOOD]: `# Flood\n\n${BELOW}\n`, [SLACK]: `# Slack\n\n${NETS}\n` },
  })
  await app.openReview([
    edit('Ebb', `Low. ${LAST}`, `Low. ${NETS}`),
    edit('Flood', BELOW, LAST),
    edit('Slack', NETS, BELOW),
  ])
  await app.open(FLOOD)
  await press('Accept All on Page')
  await app.open(EBB)
  await press('Reject All on Page')
  await shows(twice('Ebb', LAST, 'Flood'))
})

/** Its changes are not parted, so that of pages that exchange words one must let go first. */
const FROM_AI = { handoffId: undefined, editor: 'Claude' }

test('the author is told when she rejects a sentence on its new page that she has let go from its old one', async () => {
  const app = await author({
    files: { ...FILES, [FLOOD]: `# Flood\n\nShe ran. ${BELOW}\n`, [SLACK]: `# Slack\n\nNothing moved. ${LAST}\n` },
  })
  await app.openReview(
    [
      edit('Flood', `She ran. ${BELOW}`, `She ran. ${LAST}`),
      edit('Slack', `Nothing moved. ${LAST}`, `Nothing moved. ${BELOW}`),
    ],
    FROM_AI,
  )
  await app.open(SLACK)
  await press('Accept All on Page')
  await app.open(FLOOD)
  await press('Reject All on Page')
  await shows(`any more: “${LAST}”. Without the change, they are on neither page.`)
  await app.menu('undo')
  await shows('Accept the change, or they are on neither page.')
  // As if she mended a word of the paragraph that is to give way.
  const { editor } = app.root()
  act(() => void (editor.commands.setFindTerm('below') && editor.commands.replaceAll('above')))
  await shows(`any more: “${LAST}”. Without the change, they are on neither page.`)
  await app.menu('undo')
  await press('Accept All on Page')
  await waitFor(() => expect(app.book.read(FLOOD)).toContain(LAST))
  await waitFor(() => expect(app.root().notice).toBeNull())
})

test.each([
  ['Reject All on Page', 'moved words to “Ebb” from a page that does not have them any more'],
  ['Reject All in Book', 'is left for you to decide on its own page'],
  ['other words in its new place', 'so it is on neither page'],
])(
  'of sentences that go round the pages, she loses none untold who accepts one, and then has “%s”',
  async (next, told) => {
    // The rest of each paragraph is most of it, so that its sentence is replaced.
    const lines = [
      ['The tide went out slowly over the long grey sand.', 'Tobias mended the torn nets of his father.'],
      ['She ran along the road until the lamps were lit.', BELOW],
      ['Nobody in the village had heard the water rise.', 'The harbour bell rang twice before the storm.'],
      ['Nothing moved but the gulls above the fish market.', LAST],
    ] as const
    const names = ['Ebb', 'Flood', 'Neap', 'Slack']
    const files = Object.fromEntries(
      names.map((name, k) => [`Chapters/${name}.md`, `# ${name}\n\n${lines[k]!.join(' ')}\n`]),
    )
    const app = await author({ files })
    await app.openReview(
      names.map((name, k) => edit(name, lines[k]!.join(' '), `${lines[k]![0]} ${lines.at(k - 1)![1]}`)),
      FROM_AI,
    )
    await app.open('Chapters/Slack.md')
    await press('Accept All on Page')
    await app.save()
    if (next.startsWith('Reject')) {
      await app.open('Chapters/Neap.md')
      await press(next)
    } else {
      app.book.write({ [EBB]: '# Ebb\n\nNobody came.\n' })
      await app.open(FLOOD)
    }
    await shows(told)
  },
)

test.each(['Accept', 'Reject'])(
  'where a sentence comes in the place of one that goes on to a third page, that is decided first: “%s”',
  async (decision) => {
    const app = await author({
      files: { ...FILES, [EBB]: `# Ebb\n\nLow. ${LAST}\n`, [FLOOD]: `# Flood\n\nShe ran. ${BELOW}\n` },
    })
    await app.openReview([
      edit('Flood', `She ran. ${BELOW}`, `She ran. ${LAST}`),
      edit('Slack', 'Nothing moved.', `Nothing moved. ${BELOW}`),
      edit('Ebb', `Low. ${LAST}`, 'Low.'),
    ])
    const marks = () => suggestionItems(app.root().editor.state)
    for (const file of [SLACK, FLOOD, EBB]) {
      await app.open(EBB)
      if (file !== EBB) expect(marks()).toEqual([])
      await app.open(file)
      if (decision === 'Accept' || file === SLACK) await press(`${decision} All on Page`)
      else expect(marks()).toEqual([])
      await app.save()
    }
    const texts = [EBB, FLOOD, SLACK].map((file) => app.book.read(file))
    const [ebb, flood, slack] = decision === 'Accept' ? ['', LAST, BELOW] : [LAST, BELOW, '']
    expect(texts).toEqual([
      expect.stringMatching(new RegExp(`Low. ?${ebb}\\n`)),
      expect.stringContaining(`She ran. ${flood}\n`),
      expect.stringMatching(new RegExp(`moved. ?${slack}\\n`)),
    ])
  },
)

test('a page whose changes have to wait says for which page', async () => {
  const app = await author()
  await app.openReview(MOVE)
  await app.open(EBB)
  const says = '1 change on this page can be decided after those on “Flood”'
  await shows(says)
  await app.open(FLOOD)
  await press('Accept All on Page')
  expect(document.body).not.toHaveTextContent(says)
  await app.open(EBB)
  await shows('1 change from Hugh to review on this page.')
})

test('a moved paragraph leaves its old page only while it stands on the new one', async () => {
  const app = await author()
  const marks = (count: number) => waitFor(() => expect(suggestionItems(app.root().editor.state)).toHaveLength(count))
  await app.openReview(MOVE)
  await app.open(FLOOD)
  await press('Accept All on Page')
  await app.open(EBB)
  await marks(1)
  expect(suggestionItems(app.root().editor.state)[0]?.reason).toBe('It stands on “Flood” now.')
  await press('Reject this change')
  await shows(twice('Ebb', 'Nell waited.', 'Flood'))
  await app.menu('undo')
  await marks(1)
  expect(app.root().notice).toBeNull()
  await app.open(FLOOD)
  await app.menu('undo')
  await app.open(EBB)
  await marks(0)
  await app.open(FLOOD)
  await press('Accept All on Page')
  await app.open(EBB)
  await press('Accept All on Page')
  await app.open(FLOOD)
  await app.menu('undo')
  await waitFor(() => expect(app.book.read(EBB)).toContain('Nell waited.'))
})

test('chapters that an undo takes out of the one to which they were joined are on their own pages again', async () => {
  const page = (...lines: string[]) => `${lines.join('\n\n')}\n`
  const [ebb, flood, slack] = [['# Ebb', 'Nell waited.'], ['She *ran* on.', '“Yes.”'], ['Nothing moved.']]
  const base = { [EBB]: page(...ebb), [FLOOD]: page('# Flood', ...flood), [SLACK]: page('# Slack', ...slack) }
  const now = { [EBB]: page(...ebb, ...flood, ...slack), [FLOOD]: page('# Flood'), [SLACK]: page('# Slack') }
  const app = await author({ files: base })
  const chapters = [EBB, FLOOD, SLACK].map((file) => ({ file, name: file.slice(9, -3), kind: 'chapter' as const }))
  await app.openReview(reviewFromEditedCopy({ format: 'markdown', chapters, notes: [], base, now }).edits)
  await app.open(EBB)
  const stands = async (pages: typeof base) => {
    await app.save()
    await expect.poll(() => [EBB, FLOOD, SLACK].map((file) => app.book.read(file))).toEqual(Object.values(pages))
  }
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await stands(now)
  await app.menu('undo')
  await stands(base)
  await app.menu('redo')
  await stands(now)

  // What the author has written there since stays, and an empty page may be in the Trash by now.
  await app.open(SLACK)
  act(() => void app.root().editor.commands.insertContentAt(7, '<p>Hers.</p>'))
  await app.open(EBB)
  rmSync(join(app.book.root, FLOOD))
  await act(() => app.root().bookSession.refresh())
  await app.menu('undo')
  await shows('or they are on neither page.')
  expect(app.book.read(SLACK)).toBe('# Slack\n\nHers.\n\nNothing moved.\n')
  await act(() => decideAllInBook(app.root(), 'rejected'))
  await shows('is left for you to decide on its own page.')
  expect(suggestionItems(app.root().editor.state)).toHaveLength(1)
})

test('a paragraph is on its old page again when an earlier text of its new one comes back', async () => {
  const app = await author()
  await app.openReview(MOVE)
  await app.open(FLOOD)
  act(() => void app.root().editor.commands.insertContentAt(7, '<p>Hers.</p>'))
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await app.save()
  expect([EBB, FLOOD].map((file) => app.book.read(file).includes('Nell waited.'))).toEqual([false, true])
  await app.menu('history')
  await press('Restore')
  await waitFor(() => expect(app.book.read(EBB)).toBe(FILES[EBB]))
  await shows('2 still to decide')
})

test.each(['page by page', 'in the book'])(
  'a moved paragraph that the author deletes on its new page stays on the old one (%s)',
  async (how) => {
    const app = await author()
    await app.openReview(MOVE)
    await app.open(FLOOD)
    await press('Accept All on Page')
    await app.save()
    act(() => void app.root().editor.commands.setContent('<p>She ran.</p>'))
    if (how === 'page by page') {
      await app.open(EBB)
      await shows('stays here, because it is not on that page now')
      expect(suggestionItems(app.root().editor.state)).toEqual([])
    } else await act(() => decideAllInBook(app.root(), 'accepted'))
    await app.save()
    expect([EBB, FLOOD].map((file) => app.book.read(file).includes('Nell waited.'))).toEqual([true, false])
    // As when an earlier text of the page comes back.
    await app.open(EBB)
    await act(() => placeAgain(app.root()))
    expect(suggestionItems(app.root().editor.state)).toEqual([])
  },
)

test.each([
  ['he takes it off there', 'Hugh', false, edit('Flood', 'Nell waited.', ''), [true, false]],
  ['he takes it off there', 'Hugh', true, edit('Flood', 'Nell waited.', ''), [true, false]],
  ['another editor takes it off there', 'Eve', false, edit('Flood', 'Nell waited.', ''), [true, false]],
  ['he leaves it on both', 'Hugh', false, edit('Slack', 'Nothing', 'Little'), [false, true]],
  ['he leaves it on both', 'Hugh', true, edit('Slack', 'Nothing', 'Little'), [false, true]],
])('a moved paragraph is neither lost nor doubled where in the next version %s (%s, restarted: %s)', async (...row) => {
  const [, editor, again, change, standing] = row
  const app = await author()
  await app.openReview(MOVE)
  await app.open(FLOOD)
  await press('Accept All on Page')
  await app.save()
  await app.openReview([change], { ...(await app.sendAgain()), editor })
  await app.save()
  const { root } = again ? await slowWindowOf(app) : app
  await shows('1 change from earlier reviews still to decide.')
  await act(() => decideAllInBook(root(), 'accepted'))
  await act(() => root().beforeLeave())
  expect([EBB, FLOOD].map((file) => app.book.read(file).includes('Nell waited.'))).toEqual(standing)
})

test('a moved paragraph is still to leave its old page if the author turns another while an earlier text of that comes back', async () => {
  const app = await author()
  await app.openReview(MOVE)
  await app.open(FLOOD)
  await press('Accept All on Page')
  await app.openReview([edit('Flood', 'Nell waited.', '')], { editor: 'Eve' })
  await act(() => app.root().pageSession.show(null))
  await act(() => placeAgain(app.root()))
  await shows('1 change from earlier reviews still to decide.')
})

test.each([
  ['corrected', 'Nell waited long.', ` ${twice('Ebb', 'Nell waited.', 'Flood')}`],
  ['replaced', 'It rained.', ''],
])(
  'where another app has %s a paragraph that stands on its new page, its old page tells if it is on both',
  async (...row) => {
    const [, line, twice] = row
    const app = await author()
    await app.openReview(MOVE)
    await app.open(FLOOD)
    await press('Accept All on Page')
    await app.save()
    app.book.write({ [EBB]: FILES[EBB]!.replace('Nell waited.', line) })
    await app.open(EBB)
    const says = `1 proposed change could not be placed on this page (the words have changed since, or stand there more than once).${twice}`
    await waitFor(() => expect(app.root().notice).toBe(says))
  },
)

test.each([
  ['new', FLOOD],
  ['old', EBB],
])(
  'a moved paragraph stays on its old page when the author puts the new one into the Trash from the %s one',
  async (_, from) => {
    const app = await author()
    await app.openReview(MOVE)
    await app.open(FLOOD)
    await press('Accept All on Page')
    await app.open(from)
    await waitFor(() => expect(suggestionItems(app.root().editor.state)).toHaveLength(from === EBB ? 1 : 0))
    app.shell.boxAnswers.push('Move to Trash')
    await act(() => app.root().bookSession.deleteChapter(FLOOD))
    await app.open(EBB)
    await shows('stays here, because it is not on that page now')
    expect(suggestionItems(app.root().editor.state)).toEqual([])
  },
)

test('Accept All in Book loses and doubles no line of a refrain that moves, though she has corrected one', async () => {
  const flood = (first: string) =>
    `# Flood\n\nIt was hot.\n\n${first}\n\nSomeone called.\n\nHe slept.\n\nHe slept.\n\nI did no work.\n`
  const app = await author({ files: { ...FILES, [FLOOD]: flood('He slept.') } })
  app.book.write({ [FLOOD]: flood('He slept on.') })
  await app.openReview([
    edit('Ebb', 'slowly', 'at once'),
    edit('Flood', 'It was hot.\n\nHe slept.', 'It was hot.'),
    edit('Flood', 'Someone called.\n\nHe slept.\n\nHe slept.', 'Someone called.\n\nHe slept.'),
    edit('Flood', 'I did no work.', 'I did no work.\n\nHe slept.\n\nHe slept.'),
  ])
  await act(() => decideAllInBook(app.root(), 'accepted'))
  const linesOf = (text: string) => text.trim().split('\n\n').sort()
  expect(linesOf(app.book.read(FLOOD))).toEqual(linesOf(flood('He slept on.')))
})

test('a later review and a restart do not make a plain cut of half a move', async () => {
  const app = await author()
  await app.openReview(MOVE)
  await app.open(FLOOD)
  await press('Accept All on Page')
  await app.openReview([edit('Slack', 'Nothing', 'Little')], { editor: 'Eve' })
  await app.save()
  const { root } = await windowOf(app)
  await shows('1 change from earlier reviews still to decide.')
  app.book.write({ [FLOOD]: FILES[FLOOD]! })
  await act(() => decideAllInBook(root(), 'accepted'))
  expect(app.book.read(EBB)).toContain('Nell waited.')
})

test('a later return opens the first page that has something left to decide', async () => {
  const app = await author()
  await app.openReview(EDITS, { returnedAt: 1 })
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await app.save()
  await app.openReview([...EDITS, edit('Slack', 'Nothing', 'Little')], { returnedAt: 2 })
  expect(app.root().current).toBe(SLACK)
})

test('what an editor has otherwise in his next return does not come back with an earlier text of its page', async () => {
  const app = await author()
  const added = (words: string) => [edit('Ebb', 'Nell waited.', `Nell waited.\n\n${words}`)]
  await app.openReview(added('It rained.'), { returnedAt: 1 })
  await app.openReview(added('It rained hard.'), { returnedAt: 2 })
  await act(() => placeAgain(app.root()))
  await press('Accept All on Page')
  await shows('all decided')
  await app.save()
  expect(app.book.read(EBB)).toMatch(/Nell waited\.\n\nIt rained hard\.\n$/)
  expect(suggestionItems(app.root().editor.state)).toEqual([])
})

test('Reject All in Book leaves a paragraph that has come to its new page to be taken from the old one', async () => {
  const app = await author()
  await app.openReview([...MOVE, edit('Slack', 'Nothing', 'Little')])
  await app.open(FLOOD)
  await press('Accept All on Page')
  await app.save()
  for (const rejected of ['1 change rejected on 1 page', '0 changes rejected on 0 pages']) {
    await act(() => decideAllInBook(app.root(), 'rejected'))
    await shows(`${rejected}. What stands on its new page already is left for you to take from “Ebb”.`)
  }
  await app.open(EBB)
  await press('Accept All on Page')
  await waitFor(() => expect(app.root().notice).toBeNull())
  await app.save()
  expect([EBB, FLOOD].map((file) => app.book.read(file).includes('Nell waited.'))).toEqual([false, true])
})

test('a moved paragraph still leaves its old page once the new one, which seemed to be gone, shows its new name', async () => {
  const app = await author()
  await app.open(SLACK)
  await app.openReview(MOVE)
  const { root } = app
  await app.api.renameChapter(FLOOD, 'Spring')
  await act(() => root().bookSession.refresh())
  act(() => reviewsOf(root()).followMoves([{ from: FLOOD, to: 'Chapters/Spring.md' }]))
  await act(() => decideAllInBook(root(), 'accepted'))
  await app.save()
  expect(app.book.read('Chapters/Spring.md')).toContain('Nell waited.')
  expect(app.book.read(EBB)).not.toContain('Nell waited.')
})

test.each(['page by page', 'in the book'])('sentences that two pages exchange keep their looks (%s)', async (how) => {
  const [ours, theirs] = [`${LOW} ${LAST}`, `${NETS} ${BELOW}`]
  const files = { [EBB]: ours.replace('last', '*last*'), [FLOOD]: theirs.replace('slept', '*slept*') }
  const app = await author({ files })
  await app.openReview([edit('Ebb', ours, `${LOW} ${BELOW}`), edit('Flood', theirs, `${NETS} ${LAST}`)])
  if (how === 'in the book') await act(() => decideAllInBook(app.root(), 'accepted'))
  else
    for (const _ of [EBB, FLOOD, FLOOD, EBB]) {
      await press('Next Change')
      await press('Accept All on Page')
      await app.save()
    }
  await shows('all decided')
  await app.save()
  expect([EBB, FLOOD].map((file) => app.book.read(file).trim())).toEqual([
    `${LOW} ${BELOW.replace('slept', '*slept*')}`,
    `${NETS} ${LAST.replace('last', '*last*')}`,
  ])
})

test.each([
  ['go round three pages', [EBB, FLOOD, SLACK]],
  ['two pages exchange', [EBB, FLOOD]],
])('sentences that %s come before they go, and one that she mends meanwhile stays', async (_, files) => {
  const [rest, moved] = [
    [LOW, 'She ran.', 'Nothing moved.'],
    [LAST, BELOW, 'The harbour bell rang twice.'],
  ]
  const text = (k: number, shift = 0) => `${rest[k]} ${moved[(k + shift) % files.length]}`
  const app = await author({ files: Object.fromEntries(files.map((file, k) => [file, text(k)])) })
  await app.openReview(files.map((file, k) => edit(file.slice(9, -3), text(k), text(k, 1))))
  const { editor } = app.root()
  const book = () => files.map((file) => app.book.read(file).trim())
  for (let isMended = false; (await app.outcomes())?.includes(undefined); )
    for (const file of files) {
      await app.open(file)
      await act(() => placeWaiting(app.root()))
      for (let [mark] = suggestionItems(editor.state); mark; [mark] = suggestionItems(editor.state)) {
        acceptSuggestions(editor, [mark.id])
        if (!isMended) void (editor.commands.setFindTerm('last') && editor.commands.replaceAll('late'))
        isMended = true
        await app.save()
        await act(() => placeWaiting(app.root()))
        const ends = moved.slice(0, files.length).map((line) => line.slice(-6))
        expect(ends.filter((end) => !book().join().includes(end))).toEqual([])
      }
    }
  const [ours, ...theirs] = files.map((_, k) => text(k, 1))
  expect(book()).toEqual([`${ours} ${LAST.replace('last', 'late')}`, ...theirs.slice(0, -1), rest[files.length - 1]])
})

test('a paragraph whose new neighbour the author has put on its old page stands once', async () => {
  const app = await author({ files: { [EBB]: `Low.\n\n${NETS}\n`, [FLOOD]: `High.\n\n${LAST}\n` } })
  await app.open(EBB)
  app.book.write({ [EBB]: 'Low.\n', [FLOOD]: `${NETS}\n\nHigh.\n\n${LAST}\n` })
  await app.openReview([edit('Ebb', NETS, `${NETS}\n\n${LAST}`), edit('Flood', 'High.', ''), edit('Flood', LAST, '')])
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await app.save()
  expect([EBB, FLOOD].flatMap((file) => app.book.read(file).match(RegExp(LAST, 'g')) ?? [])).toHaveLength(1)
})

test('of two pages that exchanged paragraphs each gets the other’s before it loses its own', async () => {
  const [ours, theirs] = ['Nell waited by the copper kettle.', 'She ran for the copper kettle.']
  const files = { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${ours}\n`, [FLOOD]: `# Flood\n\nHigh.\n\n${theirs}\n` }
  const app = await author({ files })
  await app.openReview([edit('Ebb', ours, theirs), edit('Flood', theirs, ours)])
  for (const file of [EBB, FLOOD, EBB]) {
    await app.open(file)
    await press('Accept All on Page')
    await app.save()
    const book = app.book.read(EBB) + app.book.read(FLOOD)
    expect([ours, theirs].filter((paragraph) => !book.includes(paragraph))).toEqual([])
  }
  await shows('all decided')
  expect([app.book.read(EBB), app.book.read(FLOOD)]).toEqual([
    `# Ebb\n\nLow.\n\n${theirs}\n`,
    `# Flood\n\nHigh.\n\n${ours}\n`,
  ])
})

test.each([
  [
    ['14 March 1921', '2 April 1921', '9 May 1921'],
    [FLOOD, EBB],
  ],
  [
    ['Nell waited by the kettle.', 'She ran down to the harbour.', 'Nobody came to see her.'],
    [FLOOD, EBB, FLOOD],
  ],
])(
  'where %j each give way to the next, one ✓ on each page is enough until a paragraph can go',
  async (lines, files) => {
    const [first = '', next = '', last = ''] = lines
    const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\n${first}\n`, [FLOOD]: `# Flood\n\n${next}\n` } })
    await app.openReview([edit('Ebb', first, next), edit('Flood', next, last)])
    const marks = () => suggestionItems(app.root().editor.state)
    for (const file of files) {
      // Pages that she has looked at before show their changes anew.
      for (const seen of [FLOOD, EBB, SLACK, file]) await app.open(seen)
      await expect.poll(marks).toHaveLength(1)
      act(() => void acceptSuggestions(app.root().editor, [marks()[0]!.id]))
      await app.save()
    }
    expect([app.book.read(EBB), app.book.read(FLOOD)]).toEqual([`# Ebb\n\n${next}\n`, `# Flood\n\n${last}\n`])
  },
)

test('a second review does not end the first at a restart, and what was rejected stays so', async () => {
  const app = await author()
  await app.openReview(EDITS)
  await app.openReview(EDITS)
  await press('Reject All on Page')
  await app.openReview([edit('Slack', 'Nothing', 'Little')])
  await act(() => app.root().pageSession.show(null))
  cleanup()

  const { root } = await renderWindow({ api: { ...app.api, managesHouses: false }, emit() {} })
  await shows('1 change from earlier reviews still to decide.')
  for (const file of [SLACK, FLOOD]) {
    await press('Next Change')
    await waitFor(() => expect(root().pageSession.openFile).toBe(file))
    await press('Accept All on Page')
  }
  await act(() => root().beforeLeave())
  expect([app.book.read(EBB), app.book.read(FLOOD)]).toEqual([FILES[EBB], expect.stringContaining('So did he.')])
  await expect.poll(() => root().project?.chapters.flatMap(({ status }) => status ?? [])).toEqual([])
})

test.each([
  ['while they were open', 'The tide went out at once. Somebody came.'],
  ['when she was back on their page', 'The tide went out at once. Somebody came.'],
  ['before they came', 'The tide went out slowly. Nobody came.'],
])('of corrections in a paragraph, the others stay if the author cut the sentence of one %s', async (when, result) => {
  const sentences = ['The tide went out slowly. ', 'Nell waited by the old harbour wall. ', 'Nobody came.']
  const [line, left] = [sentences.join(''), sentences.toSpliced(1, 1).join('')]
  const wasOpen = when !== 'before they came'
  const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\n${wasOpen ? line : left}\n` } })
  const corrected = line.replace('slowly', 'at once').replace('old', 'new').replace('Nobody', 'Somebody')
  await app.openReview([edit('Ebb', line, corrected)])
  if (when === 'when she was back on their page') for (const file of [FLOOD, EBB]) await app.open(file)
  if (wasOpen) {
    const { view } = app.root().editor
    const start = view.state.doc.content.size - 1 - line.length + sentences[0]!.length
    act(() => view.dispatch(view.state.tr.delete(start, start + sentences[1]!.length)))
  }
  await app.save()
  const { root } = await windowOf(app)
  if (wasOpen) await press('Accept All on Page')
  await act(() => root().beforeLeave())
  expect(app.book.read(EBB)).toBe(`# Ebb\n\n${result}\n`)
  // What came later is still to decide.
  expect(await app.outcomes()).toEqual([wasOpen ? 'accepted' : undefined])
})

test('a later version’s review ends what was left of its editor’s earlier one, and unmarks its pages', async () => {
  const app = await author()
  await app.openReview(EDITS)
  await expect.poll(app.statuses).toEqual(['review', 'review', undefined])
  const notPlaceable = ['On “Slack”, a heading became larger.']
  await app.openReview([EDITS[0]!], { ...(await app.sendAgain()), notPlaceable })
  expect(app.root().goodNews).toContain('It replaces what was left to decide of Hugh’s earlier review')
  await expect.poll(app.statuses).toEqual(['review', undefined, 'review'])
  expect(suggestionItems(app.root().editor.state)).toHaveLength(1)
  await act(() => app.root().pageSession.show(null))
  const { root } = await windowOf(app)
  await expect.poll(() => root().project?.chapters.map(({ status }) => status)).toEqual(['review', undefined, 'review'])
})

test('Accept All in Book makes each change once, however often the review is opened', async () => {
  const app = await author()
  await app.open(FLOOD)
  await app.openReview(EDITS)
  await app.openReview(EDITS)
  await press('Accept All in Book')
  await shows('2 changes accepted on 2 pages. On this page,')
  expect(await app.outcomes()).toEqual(['accepted', 'accepted'])
  expect(await historyOf(app.book.root, FLOOD)).toContain(FILES[FLOOD])

  await app.openReview([...EDITS, edit('Ebb', 'Nell', 'Ann'), edit('Slack', 'Everything', 'All')])
  await press('Accept All in Book')
  await shows('1 change accepted on 1 page. 1 could not be placed: the words have changed since.')
  expect(await app.outcomes()).toEqual(['accepted', 'gone'])
  await app.open(FLOOD)
  expect(app.root().editor.state.doc.lastChild?.textContent).toBe('She ran. So did he.')
  expect(app.book.read(EBB)).toBe('# Ebb\n\nThe tide went out at once.\n\nAnn waited.\n')
  expect(await app.changedSinceSent()).toEqual([])

  app.shell.openAnswers.push([(await tempBook({ [EBB]: 'Low.' })).root])
  await app.menu('open-folder')
  await shows('Low.')
  expect(app.root().notice).toBeNull()
})

test('changes of words that stand twice on a closed page are not lost: opened, it shows each in its place', async () => {
  const app = await author({ files: { ...FILES, [FLOOD]: 'No.\n\nWhy?\n\nNo.\n' } })
  await app.openReview([EDITS[0]!, edit('Flood', 'No.', 'Never.'), edit('Flood', 'No.', 'Not now.')])
  await press('Accept All in Book')
  await shows('1 change accepted on 1 page. 2 could not be placed: the words have changed since.')
  await app.open(FLOOD)
  await shows('2 changes from Hugh to review on this page.')
  await act(() => app.root().pageSession.show(null))
  const { root } = await windowOf(app)
  await act(() => root().selectPage(FLOOD))
  await press('Accept All on Page')
  await act(() => root().beforeLeave())
  expect(app.book.read(FLOOD)).toBe('Never.\n\nWhy?\n\nNot now.\n')
})

test('a page that was changed outside is not written, and its changes wait for it', async () => {
  const app = await author()
  await app.open(FLOOD)
  await app.openReview([...EDITS, edit('Slack', 'Nothing', 'Little')])
  const renamed = 'Chapters/High Water.md'
  await act(() => app.root().bookSession.renameChapter(FLOOD, 'High Water'))
  const outside = `${app.book.read(renamed)}\nFrom elsewhere.\n`
  app.book.write({ [renamed]: outside })
  await press('Accept All in Book')
  await shows('2 changes accepted on 2 pages. Not done: “High Water”: the page was changed outside the app since;')
  expect(app.book.read(renamed)).toBe(outside)
  await app.open(renamed)
  await shows('From elsewhere.')
  await shows('1 change from Hugh to review on this page.')
})

/** Presses Accept All in Book on a disk so slow that the author does `meanwhile` before Flood is written. */
async function acceptSlowly(app: Awaited<ReturnType<typeof author>>, meanwhile: () => Promise<unknown>) {
  await app.openReview(EDITS)
  const { bookSession } = app.root()
  const { api } = bookSession
  let done: Promise<unknown> | undefined
  bookSession.api = {
    ...api,
    async keepCopy(file, text) {
      await api.keepCopy(file, text)
      done ??= meanwhile()
      // It should have to wait for this write.
      await Promise.race([done, pause(300)])
    },
  }
  await press('Accept All in Book')
  await shows('2 changes accepted on 2 pages.')
  await act(async () => done)
}

test('a review that is writing a closed page does not replace what the author then types there', async () => {
  const app = await author()
  await acceptSlowly(app, async () => {
    await app.root().selectPage(FLOOD)
    await app.root().pageSession.shown
    app.root().editor.commands.insertContentAt(app.root().editor.state.doc.child(0).nodeSize + 1, 'At last. ')
    await app.root().beforeLeave()
  })
  expect(app.book.read(FLOOD)).toBe('# Flood\n\nAt last. The water came back.\n\nShe ran. So did he.\n')
})

test('a review that is writing a closed page does not replace the page that takes its name', async () => {
  const app = await author()
  await acceptSlowly(app, async () => {
    await app.root().bookSession.renameChapter(FLOOD, 'Spring')
    await app.root().bookSession.renameChapter(SLACK, 'Flood')
  })
  expect(app.book.read(FLOOD)).toContain('Nothing moved.')
  expect(app.book.read('Chapters/Spring.md')).toContain('So did he.')
})

test('a page gets its own mark back although the book’s folder was renamed during the review', async () => {
  const app = await author()
  await act(() => app.root().bookSession.setPageStatus(FLOOD, 'done'))
  await app.openReview(EDITS)
  await expect.poll(app.statuses).toEqual(['review', 'review', undefined])
  await act(() => app.root().bookSession.renameBookFolder('Tides'))
  await press('Accept All in Book')
  await expect.poll(app.statuses).toEqual([undefined, 'done', undefined])
})

test('over a spread, which hides the changes, the bar says where to see them', async () => {
  const app = await author({
    keys: { meta: { bookType: 'children' } },
    files: { [EBB]: '![](../a.png)\n\nOne fish\n' },
  })
  act(() => app.root().takeSettings({ edition: 'editor', layoutMode: true }))
  await app.openReview([edit('Ebb', 'One', 'A red')])
  await shows('switch to Writing to see them.')
  act(() => app.root().takeSettings({ layoutMode: false }))
  expect(screen.getByLabelText('Changes to review')).not.toHaveTextContent('switch to Writing')
})

test('Reject All in Book touches no file, and leaves no suggestion on a page that was open before', async () => {
  const app = await author()
  await app.openReview(EDITS)
  await app.open(FLOOD)
  await press('Reject All in Book')
  await shows('2 changes rejected on 2 pages.')
  await app.open(EBB)
  expect(suggestionItems(app.root().editor.state)).toEqual([])
  expect([app.book.read(EBB), app.book.read(FLOOD)]).toEqual([FILES[EBB], FILES[FLOOD]])
  expect(await app.outcomes()).toEqual(['rejected', 'rejected'])
})

test('accepting a change never hides the author’s own, saved or not', async () => {
  const app = await author()
  await app.open(FLOOD)
  app.type('Spring ')
  await app.save()
  await app.openReview([...EDITS, edit('Slack', 'Nothing', 'Little')])
  act(() => void app.root().editor.commands.insertContentAt(app.root().editor.state.doc.content.size - 1, ' Long.'))
  await press('Accept All in Book')
  await shows('3 changes accepted')
  await app.save()
  expect(await app.changedSinceSent()).toEqual(['Ebb', expect.stringContaining('Flood')])

  await userEvent.click(await screen.findByRole('button', { name: /^Status of Ebb: Changed since version 1/ }))
  await userEvent.click(await screen.findByText('Seen: takes the yellow off until the page changes again'))
  await shows('Since it went: 1 page changed, marked yellow.')
})

test('changes follow their page when the review, the author or an accepted heading renames it', async () => {
  const app = await author()
  await act(() => app.root().bookSession.renameChapter(FLOOD, 'High Water'))
  const edits = [edit('Neap', 'slowly', 'at once'), edit('Slack', 'Slack', 'Still'), edit('Slack', 'Nothing', 'Little')]
  // The window gets the focus, and so reads the book again, while the question about the chapters' order is up.
  app.shell.showBox = async () => {
    window.dispatchEvent(new Event('focus'))
    await app.api.refreshProject()
    await app.api.refreshProject()
    await app.api.refreshProject()
    return { button: 1, checked: false }
  }
  const structure = { order: ['Slack', 'Neap', 'Flood'], moved: ['“Slack” to the start'] }
  await app.openReview([...edits, EDITS[1]!], { renamed: [{ file: EBB, from: 'Ebb', to: 'Neap' }], structure })
  expect([app.root().current, app.root().notice]).toEqual(['Chapters/Neap.md', null])

  await app.open(SLACK)
  const { editor } = app.root()
  await waitFor(() => expect(suggestionItems(editor.state)).toHaveLength(2))
  act(() => void acceptSuggestions(editor, [suggestionItems(editor.state)[0]!.id]))
  await app.open('Chapters/Neap.md')
  expect(await app.changedSinceSent()).toEqual([expect.stringContaining('High Water')])
  await press('Accept All in Book')
  await shows('3 changes accepted on 3 pages.')
  expect(app.book.read('Chapters/Still.md')).toBe('# Still\n\nLittle moved.\n')
  expect(app.book.read('Chapters/High Water.md')).toContain('So did he.')
  await expect.poll(app.statuses).toEqual([undefined, undefined, undefined])
})

test('of an editor who returns a copy again, the latest words for a passage are offered', async () => {
  const app = await author()
  const [tide, nell] = ['The tide went out slowly.', 'Nell waited.']
  await app.openReview([edit('Ebb', tide, 'The tide went out fast.'), edit('Ebb', nell, 'Nell sat.')])
  await app.openReview([edit('Ebb', `${tide}\n\n${nell}`, 'The tide went out at once.\n\nNell sat.')])
  await press('Accept All on Page')
  await shows('all decided')
  await app.save()
  expect(app.book.read(EBB)).toBe('# Ebb\n\nThe tide went out at once.\n\nNell sat.\n')
})

test.each<[string, (root: Root) => unknown]>([
  ['Accept All', (root) => decideAllInBook(root, 'accepted')],
  ['one ✓', ({ editor }) => acceptSuggestions(editor, [suggestionItems(editor.state).at(-1)!.id])],
])('a move within a page that comes back with another change beside it is made whole with %s', async (_, accept) => {
  const { openReview, root, book } = await author({
    files: { [EBB]: '# Ebb\n\nThe tide went out slowly.\n\nNell waited on the quay.\n', [SLACK]: '# Slack\n' },
  })
  const waited = 'Nell waited on the quay.'
  const came = edit('Ebb', 'Ebb', `Ebb\n\n${waited}`)
  const returned = (minute: number) => ({ returnedAt: new Date(2026, 1, 1, 0, minute).getTime() })
  await openReview([came, edit('Ebb', waited, '')], returned(0))
  await openReview([came, edit('Ebb', waited, 'Rain fell.')], returned(1))
  await act(async () => void (await accept(root())))
  await act(() => root().beforeLeave())
  expect(book.read(EBB)).toBe(`# Ebb\n\n${waited}\n\nThe tide went out slowly.\n\nRain fell.\n`)
})

test.each(['at once', 'after a restart'])(
  'of two paragraphs that move on their page, the one that the author has not replaced goes once another change is decided %s',
  async (when) => {
    const lines = ['Low.', 'Bea sat by the stove.', 'Carl sang a song.', 'Dora left the house.']
    const [low, bea, carl, dora] = lines as [string, string, string, string]
    const pageOf = (...lines: string[]) => `# Ebb\n\n${lines.join('\n\n')}\n`
    const app = await author({ files: { ...FILES, [EBB]: pageOf(...lines) } })
    const { editor } = app.root()
    const from = editor.state.doc.textBetween(0, editor.state.doc.content.size, '\n\n').indexOf(carl) + 1
    act(() => editor.view.dispatch(editor.state.tr.insertText('It rained.', from, from + carl.length)))
    await app.save()
    await app.open(SLACK)
    const cuts = [edit('Ebb', bea, ''), edit('Ebb', `${carl}\n\n${dora}`, dora)]
    await app.openReview([edit('Ebb', low, 'High.'), ...cuts, edit('Ebb', dora, [dora, bea, carl].join('\n\n'))])
    await app.open(EBB)
    await shows('still to decide')
    const { root } = when === 'at once' ? app : await windowOf(app)
    const waiting = () => suggestionItems(root().editor.state).length
    await waitFor(() => expect(waiting()).toBe(3))
    for (const left of [2, 0]) {
      const { editor } = root()
      act(() => void acceptSuggestions(editor, [suggestionItems(editor.state)[0]!.id]))
      await waitFor(() => expect(waiting()).toBe(left))
    }
    await act(() => root().beforeLeave())
    expect(app.book.read(EBB)).toBe(pageOf('High.', dora, bea, 'It rained.'))
  },
)

test('a paragraph whose move was refused stays on its page when the copy comes again', async () => {
  const { openReview, open, outcomes, root, book } = await author()
  const [cut, came] = MOVE as [Edit, Edit]
  await openReview([cut, came], { returnedAt: new Date(2026, 1, 1).getTime() })
  await open(FLOOD)
  await press('Reject All on Page')
  await expect.poll(outcomes).toEqual(['rejected', 'rejected'])
  const more = edit('Flood', 'She ran.', 'She ran.\n\nNell waited.\n\nRain fell.')
  await openReview([cut, more], { returnedAt: new Date(2026, 1, 2).getTime() })
  await act(() => decideAllInBook(root(), 'accepted'))
  await act(() => root().beforeLeave())
  expect([book.read(EBB), book.read(FLOOD)]).toEqual([`${FILES[EBB]}\nRain fell.\n`, FILES[FLOOD]])
})

test('a warning about changes of one page does not stay over the next', async () => {
  const app = await author()
  await app.openReview([edit('Flood', 'The tide ran fast.', 'It ran.'), ...EDITS])
  await app.open(FLOOD)
  await shows('1 proposed change could not be placed on this page')
  await app.open(EBB)
  await waitFor(() => expect(app.root().notice).toBeNull())
  await shows('Review of version 1 from Hugh')
})

test('no warning covers the news of a review for what that says itself', async () => {
  const app = await author()
  const review = { format: 1, edits: [edit('Ebb', 'The tide ran fast.', 'It ran.'), ...EDITS] }
  app.shell.openAnswers.push([join(tempFolder({ review: JSON.stringify(review) }), 'review')])
  await act(() => openReviewFile(app.root()))
  expect(app.root().goodNews).toContain('1 of its changes could not be placed')
  expect(app.root().notice).toBeNull()
})

test('a change whose words stand twice on its page is over once the author is told, and not told of at each start', async () => {
  const app = await author({ files: { ...FILES, [FLOOD]: 'No.\n\nWhy?\n\nNo.\n' } })
  await app.openReview([EDITS[0]!, edit('Flood', 'No.', 'Never.')])
  await app.open(FLOOD)
  await shows('1 proposed change could not be placed on this page (the words have changed since, or stand there more')
  await expect.poll(app.outcomes).toEqual([undefined, 'gone'])
})

test('a change whose words the author has replaced is not counted once her page is saved, until they are back', async () => {
  const app = await author()
  await app.openReview([edit('Ebb', 'The tide went out slowly.', 'The sea went out at once.')])
  await shows('1 still to decide')
  const write = (was: string, now: string) =>
    act(() => {
      const { state, view } = app.root().editor
      // Behind the heading's end and the paragraph's start.
      const from = state.doc.textContent.indexOf(was) + 3
      view.dispatch(state.tr.insertText(now, from, from + was.length))
    })
  await write('tide', 'water')
  await app.save()
  await shows('all decided · 1 no longer applies')
  expect(screen.queryByText(/to review on this page/)).toBeNull()
  await expect.poll(() => app.statuses()?.[0]).toBeUndefined()
  await write('water', 'tide')
  await shows('1 change from Hugh to review on this page.')
  await shows('1 still to decide')
})

test('a change follows its words into the chapter that Prepare splits off', async () => {
  const app = await author({ files: { [EBB]: '# Chapter 1\n\nIt went slowly.\n\n# Chapter 2\n\nShe ran.\n' } })
  await app.openReview([EDITS[0]!, edit('Ebb', 'She ran.', 'She ran far.')])
  await act(() => cleanUpBook(app.root(), ['split']))
  expect((await app.api.reviewCurrent())?.edits.map(({ file }) => file)).toEqual([EBB, 'Chapters/Chapter 2.md'])
  await press('Accept All in Book')
  await shows('2 changes accepted on 2 pages.')
  expect(app.book.read('Chapters/Chapter 2.md')).toContain('She ran far.')
})

/** Cuts or copies the words on the open page. Returns what pastes them at the end of the one that is open then. */
async function take(app: Awaited<ReturnType<typeof author>>, key: 'cut' | 'copy', words: string) {
  const clipboardData = clipboard()
  const { view } = app.root().editor
  const from = view.state.doc.textBetween(0, view.state.doc.content.size, '\n\n').indexOf(words) + 1
  const taken = TextSelection.create(view.state.doc, from, from + words.length)
  act(() => view.dispatch(view.state.tr.setSelection(taken)))
  act(() => void fireEvent[key](view.dom, { clipboardData }))
  // What has no mark ends soon after.
  await waitFor(() => expect(undecidedWithoutMark(app.root())).toEqual([]))
  return () => {
    const end = Selection.atEnd(view.state.doc)
    view.dispatch(view.state.tr.setSelection(end).split(end.from))
    fireEvent.paste(view.dom, { clipboardData })
  }
}

async function takeTo(app: Awaited<ReturnType<typeof author>>, key: 'cut' | 'copy', words: string, file: string) {
  const paste = await take(app, key, words)
  await app.open(file)
  act(paste)
  return paste
}

test('changes still to decide go along with words that the author takes to another page, over a restart', async () => {
  const app = await author()
  await app.openReview([EDITS[0]!, edit('Ebb', 'Nell waited.', ''), EDITS[1]!, highlight('Ebb', 'tide', 'Which?')])
  await takeTo(app, 'cut', 'The tide went out slowly.\n\nNell waited.', FLOOD)
  await shows('3 changes from Hugh to review on this page.')
  await app.save()
  await expect.poll(app.outcomes).toEqual([undefined, undefined, undefined, undefined])
  const { root } = await windowOf(app)
  await act(() => root().selectPage(FLOOD))
  await waitFor(() => expect(document.querySelector('.ai-mark')).toHaveTextContent('tide'))
  await press('Accept All on Page')
  await act(() => root().beforeLeave())
  expect(app.book.read(FLOOD)).toBe(
    '# Flood\n\nThe water came back.\n\nShe ran. So did he.\n\nThe tide went out at once.\n',
  )
})

test('no change or highlight goes along with words that the author cuts and pastes in another book', async () => {
  const app = await author()
  await app.openReview([EDITS[0]!, highlight('Ebb', 'tide', 'Which?')])
  await waitFor(() => expect(document.querySelectorAll('.ai-mark, .sugg-del')).toHaveLength(2))
  const paste = await take(app, 'cut', 'The tide went out slowly.')
  app.shell.openAnswers.push([(await tempBook({ [SLACK]: 'Elsewhere.\n' })).root])
  await act(() => app.root().openFolder())
  await shows('Elsewhere.')
  act(paste)
  expect(app.root().editor.getText()).toContain('tide')
  expect(document.querySelectorAll('.ai-mark, .sugg-del')).toHaveLength(0)
})

test('a cut is still to decide on its own page once the author has undone that she took its words to another', async () => {
  const app = await author()
  await app.openReview([edit('Ebb', 'Nell waited.', '')])
  await takeTo(app, 'cut', 'Nell waited.', FLOOD)
  await shows('1 change from Hugh to review on this page.')
  const undo = () => act(() => void app.root().editor.commands.undo())
  undo()
  await shows('all decided')
  await app.open(EBB)
  undo()
  await press('Accept All on Page')
  await app.save()
  expect([app.book.read(EBB), app.book.read(FLOOD)]).toEqual([
    FILES[EBB]?.replace('\n\nNell waited.', ''),
    FILES[FLOOD],
  ])
  expect((await app.api.reviewCurrent())?.edits[0]).toMatchObject({ file: EBB, outcome: 'accepted' })
})

test('changes go along again to a page from which the author has taken them back', async () => {
  const app = await author()
  await app.openReview([EDITS[0]!, edit('Ebb', 'Nell waited.', 'Nell waited.\n\nTom slept.')])
  const words = 'The tide went out slowly.\n\nNell waited.'
  await takeTo(app, 'cut', words, FLOOD)
  await shows('2 changes from Hugh to review on this page.')
  await takeTo(app, 'cut', words, EBB)
  await shows('2 changes from Hugh to review on this page.')
  await takeTo(app, 'cut', words, FLOOD)
  await press('Accept All on Page')
  await app.save()
  expect(app.book.read(FLOOD)).toMatch(/The tide went out at once.\n\nNell waited.\n\nTom slept.\n$/)
})

test.each([
  ['from there first', 'Nell waited.', [FLOOD, EBB]],
  ['on their own page first', 'The tide went out slowly.\n\nNell waited.', [EBB, FLOOD]],
])(
  'changes are home with words that the author has taken to another page and back by undo, %s',
  async (_, words, files) => {
    const app = await author()
    await app.openReview([EDITS[0]!, edit('Ebb', 'Nell waited.', 'Nell waited.\n\nTom slept.')])
    await takeTo(app, 'cut', words, FLOOD)
    for (const file of files) {
      await app.open(file)
      const { editor } = app.root()
      act(() => void editor.commands.undo())
      // None is left where the words are gone.
      if (file === FLOOD) act(() => void acceptSuggestions(editor))
      await app.save()
    }
    const { root } = await windowOf(app)
    await act(() => root().selectPage(EBB))
    await press('Accept All on Page')
    await act(() => root().beforeLeave())
    expect([app.book.read(EBB), app.book.read(FLOOD)]).toEqual([
      '# Ebb\n\nThe tide went out at once.\n\nNell waited.\n\nTom slept.\n',
      FILES[FLOOD],
    ])
  },
)

test('changes that the author rejects where she has taken their words stay so when an undo brings these back', async () => {
  const app = await author()
  await app.openReview([EDITS[0]!, edit('Ebb', 'Nell waited.', 'Nell waited.\n\nTom slept.')])
  await takeTo(app, 'cut', 'The tide went out slowly.\n\nNell waited.', FLOOD)
  await press('Reject All on Page')
  await app.open(EBB)
  act(() => void app.root().editor.commands.undo())
  await waitFor(() => expect(suggestionItems(app.root().editor.state)).toEqual([]))
  await app.save()
  expect(await app.outcomes()).toEqual(['rejected', 'rejected'])
})

test('a review that is opened again has its move once, though the author has taken its new place to another page', async () => {
  const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${LAST}\n\n${BELOW}\n` } })
  const swap = [edit('Ebb', `Low.\n\n${LAST}`, 'Low.'), edit('Ebb', BELOW, `${BELOW}\n\n${LAST}`)]
  await app.openReview(swap, { returnedAt: 1 })
  await waitFor(() => expect(suggestionItems(app.root().editor.state)).toHaveLength(2))
  await takeTo(app, 'cut', BELOW, FLOOD)
  await app.save()
  await app.openReview(swap, { returnedAt: 1 })
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await app.save()
  expect(
    [EBB, FLOOD]
      .map((file) => app.book.read(file))
      .join()
      .split(LAST),
  ).toHaveLength(2)
})

test('a change goes to another page once more after the author has undone that', async () => {
  const app = await author()
  await app.openReview([EDITS[0]!])
  await takeTo(app, 'cut', 'The tide went out slowly.', FLOOD)
  for (const file of [EBB, FLOOD]) {
    await app.open(file)
    act(() => void app.root().editor.commands.undo())
  }
  await app.open(EBB)
  await takeTo(app, 'cut', 'The tide went out slowly.', FLOOD)
  await shows('1 change from Hugh to review on this page.')
})

test('a change stays with its words where the author only copies these to another page', async () => {
  const app = await author()
  await app.openReview([EDITS[0]!])
  await takeTo(app, 'copy', 'The tide went out slowly.', FLOOD)
  await app.open(EBB)
  await press('Accept All on Page')
  await app.save()
  expect(app.book.read(EBB)).toContain('The tide went out at once.')
  expect(app.book.read(FLOOD)).toContain('The tide went out slowly.')
})

test.each(['Accept All in Book', 'Accept All on Page'])(
  'the author is told with %s that a sentence stands twice which she took from a paragraph that was to go',
  async (button) => {
    const line = `${LAST} ${BELOW}`
    const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${line}\n` } })
    await app.openReview([...EDITS, edit('Ebb', line, '')], {
      pages: [{ name: 'New', after: 'Flood', text: `# New\n\n${line}\n` }],
    })
    await takeTo(app, 'cut', BELOW, SLACK)
    await app.open(EBB)
    await press(button)
    await shows(`stands on two other pages now, so some words stand twice, as “${BELOW}” does.`)
    expect(app.book.read(EBB)).toBe('# Ebb\n\nLow.\n')
  },
)

test('no sentence is told to stand twice because it stood in other chapters before', async () => {
  const files = {
    [EBB]: `# Ebb\n\nLow.\n\n${LAST} ${BELOW}\n`,
    [FLOOD]: `# Flood\n\n${BELOW}\n`,
    [SLACK]: `${BELOW}\n`,
  }
  const app = await author({ files })
  app.book.write({ [EBB]: `# Ebb\n\nLow.\n\n${LAST}\n` })
  await app.openReview([edit('Ebb', `${LAST} ${BELOW}`, '')], {
    pages: [{ name: 'New', after: 'Flood', text: `# New\n\n${LAST} ${BELOW}\n` }],
  })
  await act(() => decideAllInBook(app.root(), 'accepted'))
  expect(app.book.read('Chapters/New.md')).not.toContain(BELOW)
  expect(app.root().notice).toBeNull()
})

test('of two editors who change one word, the second’s change goes along to another page too', async () => {
  const app = await author()
  await app.openReview([EDITS[0]!])
  await app.openReview([edit('Ebb', 'slowly', 'fast')], { editor: 'Eve' })
  await takeTo(app, 'cut', 'The tide went out slowly.', FLOOD)
  await press('Reject All on Page')
  await press('Accept All on Page')
  await app.save()
  expect(app.book.read(FLOOD)).toContain('The tide went out fast.')
})

test.each(['before its review comes', 'while it is offered'])(
  'a paragraph of a page that goes to the Trash %s comes to no other page, and is there once that is back',
  async (when) => {
    const app = await author()
    const comes = edit('Flood', 'She ran.', 'She ran.\n\nNell waited.\n\nNothing moved.')
    const edits = [MOVE[0]!, edit('Slack', 'Nothing moved.', ''), comes]
    await app.open(FLOOD)
    if (when.startsWith('while')) await app.openReview(edits)
    rmSync(join(app.book.root, EBB))
    await act(() => app.root().bookSession.refresh())
    if (when.startsWith('before')) await app.openReview(edits)
    // Of a page that is gone when the review comes, the letter tells.
    await shows(when.startsWith('before') ? '2 still to decide' : '2 still to decide · 1 no longer applies')
    await act(() => decideAllInBook(app.root(), 'accepted'))
    app.book.write({ [EBB]: FILES[EBB]! })
    await act(() => app.root().bookSession.refresh())
    await act(() => decideAllInBook(app.root(), 'accepted'))
    await app.save()
    expect([EBB, FLOOD, SLACK].map((file) => app.book.read(file))).toEqual([
      FILES[EBB],
      '# Flood\n\nThe water came back.\n\nShe ran.\n\nNothing moved.\n',
      '# Slack\n',
    ])
  },
)

test('a move from a page in the Trash can be decided once that is back, also after a restart', async () => {
  const app = await author()
  await app.openReview(MOVE)
  await app.open(SLACK)
  rmSync(join(app.book.root, EBB))
  await act(() => app.root().bookSession.refresh())
  await shows('all decided · 2 no longer apply')
  app.book.write({ [EBB]: FILES[EBB]! })
  const { root } = await windowOf(app)
  await shows('2 still to decide')
  await act(() => decideAllInBook(root(), 'accepted'))
  expect([EBB, FLOOD].map((file) => app.book.read(file).includes('Nell waited.'))).toEqual([false, true])
})

test('the changes of a page in the Trash are nobody’s to decide until it is back', async () => {
  const app = await author()
  await app.openReview([edit('Ebb', 'out slowly', 'away'), edit('Ebb', 'slowly.', 'slowly!'), EDITS[1]!])
  app.shell.boxAnswers.push('Move to Trash')
  await act(() => app.root().bookSession.deleteChapter(FLOOD))
  await shows('2 still to decide · 1 no longer applies')
  screen.getByTitle(/or their page is no longer in the book/)
  await press('Accept All on Page')
  await shows(
    '1 proposed change could not be placed on this page (the words have changed since, or stand there more than once).',
  )
  await shows('all decided · 2 no longer apply')

  app.book.write({ [FLOOD]: '# Flood\n\nThe water came back.\n\nShe ran.\n' })
  await act(() => app.root().bookSession.refresh())
  await shows('1 still to decide')
  await press('Next Change')
  await expect.poll(() => app.root().current).toBe(FLOOD)
})

test('added words go in at once in bold when the author has chosen that, but not again once undone, and cuts wait', async () => {
  const app = await author()
  await act(() => app.root().storeLayout({ outsideBold: true }))
  await app.openReview([edit('Ebb', 'Nell waited.', 'Nell waited alone.'), EDITS[0]!])
  await app.save()
  expect(app.book.read(EBB)).toBe('# Ebb\n\nThe tide went out slowly.\n\nNell waited **alone**.\n')
  expect(await app.outcomes()).toEqual(['accepted', undefined])

  await app.menu('undo')
  await app.save()
  await expect.poll(app.outcomes).toEqual([undefined, undefined])
  cleanup()
  await renderWindow({ api: { ...app.api, managesHouses: false }, emit() {} })
  await shows('2 changes from Hugh to review on this page.')
  expect(app.book.read(EBB)).toBe(FILES[EBB])
})

test.each([
  [false, FILES[FLOOD], null],
  [true, '# Flood\n\nThe water came back.\n\nShe ran. So did he.\n', expect.stringMatching(/^Hugh changed 2 places/)],
])('a review that arrives by itself leaves the author where they are (direct: %s)', async (direct, text, news) => {
  const app = await author()
  await app.open(SLACK)
  act(() => app.root().showGoodNews(null))
  const review = { format: 1, editor: 'Hugh (an AI)', edits: EDITS }
  app.shell.openAnswers.push([join(tempFolder({ review: JSON.stringify(review) }), 'review')])
  const opened = await app.api.forBook(app.book.root).openReview()
  act(() => app.window.send('review-arrived', { ...opened, direct }))
  await shows(direct ? 'all decided' : '2 still to decide')
  await expect.poll(() => app.root().goodNews).toEqual(news)
  expect([app.root().current, app.book.read(FLOOD)]).toEqual([SLACK, text])
})

test('a review that arrives while the author retitles a page finds that page under its new name', async () => {
  const app = await author()
  const review = JSON.stringify({ format: 1, editor: 'Hugh (an AI)', edits: EDITS })
  app.shell.openAnswers.push([join(tempFolder({ review }), 'review')])
  const opened = await app.api.forBook(app.book.root).openReview()
  const { editor } = app.root()
  await act(async () => {
    editor.view.dispatch(editor.state.tr.insertText('Neap', 1, 4))
    const renamed = namesOf(app.root()).syncNameToHeading()
    app.window.send('review-arrived', opened)
    await renamed
  })
  await shows('1 change from Hugh (an AI) to review on this page.')
  expect([app.root().current, app.root().notice]).toEqual(['Chapters/Neap.md', null])
})

test('a change counts as accepted only once its page is saved, and comes back with the other version', async () => {
  const app = await author()
  await app.openReview(EDITS)
  await shows('1 change from Hugh to review on this page.')
  app.type('Low ')
  app.book.write({ [EBB]: `${FILES[EBB]}\nFrom elsewhere.\n` })
  await press('Accept All on Page')
  await shows('Which version do you want?')
  expect(await app.outcomes()).toEqual([undefined, undefined])

  await press('Use the Other Version')
  await shows('2 still to decide')
  await waitFor(() => expect(suggestionItems(app.root().editor.state)).toHaveLength(1))
  // Without words of her own the page would quietly take the other text, if that is seen before the change is accepted.
  const { editor } = app.root()
  act(() => void editor.commands.insertContentAt(editor.state.doc.content.size - 1, ' Mine.'))
  app.book.write({ [EBB]: `${FILES[EBB]}\nAgain.\n` })
  await press('Accept All on Page')
  await press('Keep Mine')
  await expect.poll(app.outcomes).toEqual(['accepted', undefined])
  expect(app.book.read(EBB)).toContain('went out at once.')
})

test.each([
  'at once',
  'after a restart',
  'when another answer shows the new name first',
  'as a new one',
  'as a new one that another answer shows first',
  'as a new one, after a restart',
])('the changes of a trashed page do not go into the page that gets its name, %s', async (when) => {
  const app = await author()
  await app.openReview([EDITS[0]!, edit('Flood', 'moved', 'stirred'), edit('Slack', 'Nothing', 'Little')])
  app.shell.boxAnswers.push('Move to Trash')
  await act(() => app.root().bookSession.deleteChapter(FLOOD))
  const { bookSession } = app.root()
  if (when.startsWith('when')) {
    const answer = await bookSession.api.renameChapter(SLACK, 'Flood')
    act(() => bookSession.adoptProject(answer.project))
    act(() => bookSession.moved(SLACK, answer))
  } else if (when.startsWith('as')) {
    const page = { section: 'book', kind: 'chapter', name: 'Flood', text: 'Little moved.\n' } as const
    if (when.endsWith('first')) {
      const { createPage } = bookSession.api
      bookSession.api.createPage = async (page) => {
        const answer = await createPage(page)
        await act(() => bookSession.refresh())
        return answer
      }
    }
    await act(() => bookSession.createPage(page))
  } else await act(() => bookSession.renameChapter(SLACK, 'Flood'))
  const isRestarted = when.endsWith('restart')
  if (isRestarted) await act(() => app.root().pageSession.show(null))
  const { root } = isRestarted ? await windowOf(app) : app
  // A new page comes to the front, and has no button for it.
  await act(() => root().selectPage(EBB))
  await press('Accept All in Book')
  await shows('changes accepted')
  expect(app.book.read(FLOOD)).toContain('Little moved.')
})

test.each([
  ['stays', false],
  ['is left for another', true],
])('a remark that arrives behind Open Book becomes a Note when the book %s', async (_, leaves) => {
  const app = await author()
  const other = await tempBook({ [SLACK]: 'Elsewhere.\n' })
  const remark = { ...edit('Ebb', 'Nell waited', ''), reason: 'For whom?', comment: true }
  const review = JSON.stringify({ format: 1, editor: 'Hugh (an AI)', edits: [remark] })
  app.shell.openAnswers.push([join(tempFolder({ review }), 'review')])
  const opened = await app.api.forBook(app.book.root).openReview()

  await act(() =>
    app.root().bookSession.open(async () => {
      app.window.send('review-arrived', opened)
      await expect.poll(() => app.root().project?.notes).toHaveLength(1)
      await changedSinceSentOf(app.root()).reload()
      app.shell.openAnswers.push(leaves ? [other.root] : [])
      return (await app.api.openFolder()) as ProjectRecord | null
    }),
  )
  if (leaves) {
    await shows('Elsewhere.')
    expect(await app.root().pageSession.flushForClose()).toEqual({ ok: true })
    app.shell.openAnswers.push([app.book.root])
    await act(() => app.root().openFolder())
  }
  await waitFor(() => expect(app.root().editor.getText()).toContain('For whom?'))
  await app.save()
  expect(app.book.read(EBB).match(/For whom\?/g)).toHaveLength(1)
})

test.each([
  ['before the window has them', false],
  ['before it is recorded that they are there', true],
])('remarks become Notes once, though the application was killed %s', async (_, arePlaced) => {
  const app = await author()
  const remarks = [edit('Ebb', 'Nell waited.', ''), edit('Flood', 'She ran.', '')]
  const edits = remarks.map((remark) => ({ ...remark, reason: 'Why?', comment: true }))
  const review = JSON.stringify({ format: 1, editor: 'Hugh (an AI)', edits })
  const notes = () => [EBB, FLOOD].map((file) => app.book.read(file).split('Why?').length - 1)
  app.shell.openAnswers.push([join(tempFolder({ review }), 'review')])
  const opened = await app.api.forBook(app.book.root).openReview()
  if (arePlaced) {
    const { api } = app.root()
    const { forBook } = api
    api.forBook = (folder) => ({ ...forBook(folder), reviewNotesMade: () => Promise.reject(new Error('killed')) })
    act(() => app.window.send('review-arrived', opened))
    await expect.poll(notes).toEqual([1, 1])
  }

  const { root } = await windowOf(app)
  await act(async () => reviewsOf(root()).loading)
  expect(notes()).toEqual([1, 1])
  app.book.write({ [FLOOD]: FILES[FLOOD]! })
  const again = await windowOf(app)
  await act(async () => reviewsOf(again.root()).loading)
  expect(notes()).toEqual([1, 0])
})

test('Accept All on Page makes what the page shows, and then shows what that had covered', async () => {
  const app = await author()
  await app.openReview([edit('Ebb', 'The tide went', 'The spring tide went')])
  await app.openReview([edit('Ebb', 'tide went', 'ebb tide went')])
  for (const made of ['The spring tide went out slowly.', 'The spring ebb tide went out slowly.']) {
    await waitFor(() => expect(suggestionItems(app.root().editor.state)).toHaveLength(1))
    await press('Accept All on Page')
    expect(app.root().editor.getText()).toContain(made)
  }
})

test('Accept All in Book leaves to decide what one editor has made of words under another’s mark', async () => {
  const app = await author()
  await app.openReview([edit('Ebb', 'The tide went', 'The spring tide went'), EDITS[1]!])
  await app.openReview([edit('Ebb', 'tide went', 'ebb tide went')], { editor: 'Vera' })
  await press('Accept All in Book')
  await shows('1 change from Vera to review on this page.')
  expect(app.root().editor.getText()).toContain('The spring tide went out slowly.')
})

test.each([
  [edit('Ebb', 'slowly', 'at once'), edit('Ebb', 'slowly', 'never')],
  [
    edit('Ebb', 'The tide went out slowly.', 'The tide went out at once.'),
    edit('Ebb', 'The tide went out slowly.', ''),
  ],
])(
  'Accept All in Book tells of what a second editor makes of words that the first has replaced, and an undo gives both back',
  async (first, second) => {
    const app = await author()
    await app.openReview([first])
    await app.openReview([second], { editor: 'Vera' })
    const statuses = () => [...reviewsOf(app.root()).changes.values()].map(({ status }) => status)
    await act(() => decideAllInBook(app.root(), 'accepted'))
    expect(app.root().notice).toContain('1 could not be placed: the words have changed since.')
    expect(statuses()).toEqual(['accepted', 'gone'])
    await app.menu('undo')
    expect(statuses()).toEqual(['placed', 'placed'])
  },
)

test.each([
  ['open', EBB],
  ['not open', SLACK],
])(
  'Accept All in Book tells what it leaves of a change that meets another editor’s on a page that is %s',
  async (_, file) => {
    const sent = 'The boats came in, heavy with herring. Nobody waved from the wall.'
    const app = await author({ files: { [EBB]: `${sent}\n`, [SLACK]: 'Nothing moved.\n' } })
    await app.openReview([edit('Ebb', sent, sent.replace('heavy', 'laden')), edit('Slack', 'moved', 'stirred')])
    const both = sent.replace('heavy', 'thick').replace('wall', 'quay')
    await app.openReview([edit('Ebb', sent, both)], { editor: 'Vera' })
    await app.open(file)
    if (file === EBB) {
      await act(() => decideAllInBook(app.root(), 'accepted'))
      expect(app.root().notice).toBe(
        '2 changes accepted on 2 pages. What two editors have changed in one place is left for you to decide on “Ebb”.',
      )
    }
    await act(() => decideAllInBook(app.root(), 'accepted'))
    expect(app.root().notice).toMatch(
      /accepted on . pages?\. 1 could be made only in part: the words have changed since\./,
    )
    await app.save()
    expect(app.book.read(EBB)).toBe('The boats came in, laden with herring. Nobody waved from the quay.\n')
  },
)

test('Accept All in Book is one Undo on the open page, also where two reviews overlap', async () => {
  const app = await author()
  await app.openReview([edit('Ebb', 'The tide went', 'The spring tide went'), EDITS[1]!])
  await app.openReview([edit('Ebb', 'tide went', 'ebb tide went')])
  const { editor } = app.root()
  const stands = () => [
    editor.state.doc.child(1).textContent,
    ...[...reviewsOf(app.root()).changes.values()].filter(({ file }) => file === EBB).map(({ status }) => status),
  ]
  const accepted = ['The spring ebb tide went out slowly.', 'accepted', 'accepted']
  expect(suggestionItems(editor.state)).toHaveLength(1)

  await press('Accept All in Book')
  await waitFor(() => expect(app.root().goodNews).toContain('3 changes accepted on 2 pages.'))
  expect(stands()).toEqual(accepted)
  await app.menu('undo')
  expect(stands()).toEqual(['The tide went out slowly.', 'placed', 'placed'])
  await expect.poll(app.outcomes).toEqual([undefined])
  await app.menu('redo')
  expect(stands()).toEqual(accepted)
})

test.each(['Accept', 'Reject this change'])(
  'an undo of “%s” gives back both of two reviews’ changes of the same words',
  async (button) => {
    const app = await author()
    await app.openReview([edit('Ebb', 'slowly', 'at once')])
    await app.openReview([edit('Ebb', 'slowly', 'never')], { editor: 'Vera' })
    const statuses = () => [...reviewsOf(app.root()).changes.values()].map(({ status }) => status)
    const shown = () => suggestionItems(app.root().editor.state).map(({ replace }) => replace)
    await shows('1 more has no mark, as another change of the same words comes first.')
    await press(button)
    const isAccepted = button === 'Accept'
    await waitFor(() => expect(statuses()).toEqual(isAccepted ? ['accepted', 'gone'] : ['rejected', 'placed']))
    await waitFor(() => expect(shown()).toEqual(isAccepted ? [] : ['never']))
    if (isAccepted) await shows('1 proposed change could not be placed on this page')
    await app.menu('undo')
    expect([statuses(), shown()]).toEqual([['placed', 'placed'], ['at once']])
    expect(app.root().notice).toBeNull()
    await press('Reject this change')
    await waitFor(() => expect([statuses(), shown()]).toEqual([['rejected', 'placed'], ['never']]))
  },
)

test('an undo gives back all that another editor changes, of which the accepted change had left only a part', async () => {
  const tide = 'The tide went out slowly. Nell waited.'
  const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\n${tide}\n` } })
  await app.openReview([edit('Ebb', 'slowly', 'at once')])
  const both = 'The tide never went out. Nell slept.'
  await app.openReview([edit('Ebb', tide, both)], { editor: 'Vera' })
  const shown = () => suggestionItems(app.root().editor.state).map(({ replace }) => replace)
  await press('Accept')
  await waitFor(() => expect(shown()).toEqual(['The tide went out at once. Nell slept.']))
  await app.save()
  const stored = () => [...reviewsOf(app.root()).changes.values()][1]?.edit.rebased
  await waitFor(() => expect(stored()).toBeDefined())
  await app.menu('undo')
  await waitFor(() => expect(shown()).toEqual(['at once']))
  await press('Reject this change')
  await waitFor(() => expect(shown()).toEqual([both]))
})

test('an undo gives back another editor’s move to the place that the accepted change had cut', async () => {
  const app = await author()
  await app.openReview([edit('Flood', 'She ran.', '')])
  await app.openReview([MOVE[0]!, edit('Flood', 'She ran.', 'She ran. Nell waited.')], { editor: 'Vera' })
  await app.open(FLOOD)
  const onPage = () => [...reviewsOf(app.root()).changes.values()].filter(({ file }) => file === FLOOD)
  const statuses = () => onPage().map(({ status }) => status)
  await waitFor(() => expect(statuses()).toEqual(['placed', 'placed']))
  act(() => void acceptSuggestions(app.root().editor, [onPage()[0]!.edit.id]))
  await waitFor(() => expect(statuses()).toEqual(['accepted', 'gone']))
  await app.menu('undo')
  await shows('2 still to decide')
})

test('a paragraph that one editor moves goes with the word that the author accepts from another', async () => {
  const line = 'A gull sat on the old weathercock.'
  const now = (word: string) => `Nell waited.\n\nA gull sat on the old ${word}.`
  const app = await author({
    files: Object.fromEntries([EBB, FLOOD].map((file) => [file, `${line}\n\nNell waited.\n`])),
  })
  await app.openReview([edit('Ebb', 'weathercock', 'vane'), edit('Flood', 'weathercock', 'vane')])
  const move = (page: string) => [edit(page, line, ''), edit(page, 'Nell waited.', now('weathercock'))]
  await app.openReview([...move('Ebb'), ...move('Flood')], { editor: 'Vera' })
  const shown = () => suggestionItems(app.root().editor.state).map(({ replace }) => replace)
  expect(shown()).toEqual(['vane'])
  await press('Accept')
  await waitFor(() => expect(shown()).toEqual(['', now('vane')]))
  await app.menu('undo')
  await waitFor(() => expect(shown()).toEqual(['vane']))

  await press('Accept All in Book')
  await shows('all decided')
  await app.save()
  for (const file of [EBB, FLOOD]) expect(app.book.read(file).trim()).toBe(now('vane'))
})

test.each([
  ['on Page', 'Hugh', 'Vera'],
  ['on Page', 'Vera', 'Hugh'],
  ['in Book', 'Hugh', 'Vera'],
  ['in Book', 'Vera', 'Hugh'],
])(
  'Accept All %s exchanges two paragraphs and corrects one, be %s’s review opened first or %s’s',
  async (where, ...order) => {
    const [lamps, boots] = ['No one had cared to light the lamps.', 'Her brother came down without his boots.']
    const candles = lamps.replace('lamps', 'candles')
    const pageWith = (...lines: string[]) => `# Ebb\n\n${lines.join('\n\n')}\n`
    const app = await author({ files: { ...FILES, [EBB]: pageWith(boots, 'It rained.', lamps) } })
    const exchange = [
      edit('Ebb', `Ebb\n\n${boots}`, `Ebb\n\n${lamps}`),
      edit('Ebb', `It rained.\n\n${lamps}`, `It rained.\n\n${boots}`),
    ]
    for (const editor of order)
      await app.openReview(editor === 'Hugh' ? exchange : [edit('Ebb', lamps, candles)], { editor })
    await press('Next Change')
    if (where === 'in Book') await act(() => decideAllInBook(app.root(), 'accepted'))
    else
      for (const editor of order) {
        await shows(` from ${editor} to review on this page.`)
        await press('Accept All on Page')
      }
    await shows('all decided')
    await app.save()
    expect(app.book.read(EBB)).toBe(pageWith(candles, 'It rained.', boots))
  },
)

test.each(['', ', also after a restart', ', and on the old one after an undo'])(
  'what one editor corrects in a paragraph that another has moved is decided on its new page%s',
  async (then) => {
    const moved = 'A gull sat on the old weathercock.'
    const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${moved}\n` } })
    await app.openReview([edit('Ebb', moved, moved.replace('old', 'new'))], { editor: 'Vera' })
    await app.openReview([edit('Ebb', moved, ''), edit('Flood', 'She ran.', `She ran.\n\n${moved}`)])
    for (const file of [FLOOD, EBB]) {
      await app.open(file)
      await shows('1 change from Hugh to review on this page.')
      await press('Accept All on Page')
      await app.save()
    }
    await app.open(FLOOD)
    await shows('1 change from Vera to review on this page.')
    expect(app.root().notice).toBeNull()
    const page = then.includes('undo') ? EBB : FLOOD
    if (page === EBB) {
      await app.menu('undo')
      await waitFor(() => expect(app.book.read(EBB)).toContain(moved))
      await app.open(EBB)
    }
    const { root } = then.includes('restart') ? await windowOf(app) : app
    await act(() => root().selectPage(page))
    await shows('1 change from Vera to review on this page.')
    await press('Accept All on Page')
    await act(() => root().beforeLeave())
    expect(app.book.read(page)).toContain('A gull sat on the new weathercock.')
  },
)

const highlight = (page: string, find: string, reason: string): Edit => ({ page, find, reason, mark: true })

test('a highlight waits for its page, is no change to decide, and stays off once it is taken off', async () => {
  // With a clipboard.
  userEvent.setup()
  const app = await author()
  await app.openReview([
    highlight('Ebb', 'Nell waited', 'For whom?'),
    highlight('Flood', 'The water', 'Which?'),
    highlight('Flood', 'She ran', 'Where to?'),
    edit('Flood', 'She ran.', 'She fled.'),
  ])
  const marked = () => [
    ...new Set([...document.querySelectorAll<HTMLElement>('.ai-mark')].map(({ dataset }) => dataset.tip)),
  ]
  await waitFor(() => expect(marked()).toEqual(['For whom?']))
  await waitFor(() => expect(app.statuses()).toEqual([undefined, 'review', undefined]))

  await press('✎ Suggest edit')
  await waitFor(() => expect(app.root().goodNews).toContain('paste it into Hugh'))
  expect(await navigator.clipboard.readText()).toMatch(/the page “Ebb”.*\n\nNell waited\n\n.*For whom\?/s)
  await press('Clear this highlight')
  await press('Next Highlight')
  await waitFor(() => expect(marked()).toEqual(['Which?', 'Where to?']))
  expect(await screen.findByRole('tooltip', { hidden: true })).toHaveTextContent('Which?')

  // Her decision on a change settles the passage, and the other highlight outlasts it.
  await press('Accept All on Page')
  expect(marked()).toEqual(['Which?'])
  await app.save()
  act(() => void app.root().editor.commands.undo())
  expect(marked()).toEqual(['Which?', 'Where to?'])
  await expect.poll(app.outcomes).toEqual([undefined, 'gone', undefined, undefined])
  await press('Accept All on Page')
  expect(marked()).toEqual(['Which?'])
  await app.open(EBB)
  await app.open(FLOOD)
  expect(marked()).toEqual(['Which?'])
  await app.save()
  await expect.poll(app.outcomes).toEqual(['accepted', 'gone', undefined, 'gone'])
  expect(app.book.read(FLOOD)).toContain('The water came back.\n\nShe fled.')
})

test('the request for a change of what a nameless AI app has highlighted is for no editor', async () => {
  userEvent.setup()
  const app = await author()
  const review = { format: 2, edits: [highlight('Ebb', 'tide', 'Which?')] }
  app.book.write({ [`${INBOX}/a.kvreview`]: JSON.stringify(review) })
  await press('✎ Suggest edit')
  await waitFor(() => expect(app.root().goodNews).toContain('paste it into your AI app.'))
})

test('highlights of the same words show the remark of each, also after a restart', async () => {
  const app = await author()
  const tip = () => document.querySelector<HTMLElement>('.ai-mark')?.dataset.tip
  const fromApp = (editor: string, reason: string) =>
    app.openReview([highlight('Ebb', 'Nell waited', reason)], { handoffId: '', editor })
  await fromApp('Claude', 'For whom?')
  await fromApp('Claude', 'How long?')
  await fromApp('Codex', 'Where?')
  // Opened once more, it is the same one.
  await fromApp('Claude', 'How long?')
  const remarks = ['For whom?', 'How long?', 'Where?']
  await waitFor(() => expect(tip()?.split('\n\n').sort()).toEqual(remarks))
  await windowOf(app)
  await waitFor(() => expect(tip()?.split('\n\n').sort()).toEqual(remarks))
})

test('the card tells of highlights whose words are not on their page, or stand there twice', async () => {
  const app = await author({ files: { ...FILES, [EBB]: 'No.\n\nWhy?\n\nNo.\n' } })
  await app.openReview(['Why?', 'No.', 'Yes.'].map((find) => highlight('Ebb', find, 'Hm.')))
  await shows('0 changes, 1 highlight · 2 highlights could not be placed')
})

test('the window closes only once it is stored where changes stand among the words that the author has just written', async () => {
  const app = await author()
  await app.openReview(EDITS)
  const { editor, bookSession } = app.root()
  const { api } = bookSession
  const { reviewRebased } = api
  const stored: boolean[] = []
  api.reviewRebased = async (...changes) => {
    await pause(300)
    await reviewRebased(...changes)
    stored.push(app.window.closed)
  }
  act(() => void (editor.commands.setFindTerm('tide') && editor.commands.replaceAll('sea')))
  act(() => app.window.close())
  await waitFor(() => expect(app.window.closed).toBe(true))
  expect(stored).toEqual([false])
})

test('a change stays among the author’s new words over a restart, though she has turned to another page at once', async () => {
  const app = await author()
  await app.openReview([edit('Ebb', 'Nell waited.', 'Nell waited.\n\nIt was late.'), EDITS[1]!])
  const { editor, bookSession } = app.root()
  const { api } = bookSession
  const { reviewRebased } = api
  api.reviewRebased = async (...changes) => {
    await pause(100)
    await reviewRebased(...changes)
  }
  for (const [was, now] of [
    ['Nell', 'Ann'],
    ['waited', 'left'],
  ] as const) {
    act(() => void (editor.commands.setFindTerm(was) && editor.commands.replaceAll(now)))
    await act(() => app.root().pageSession.flush())
  }
  await app.open(FLOOD)
  await act(() => app.root().unsavedWork.flushOthers(''))
  const { root } = await windowOf(app)
  await act(() => root().selectPage(EBB))
  await press('Accept All on Page')
  await act(() => root().beforeLeave())
  expect(app.book.read(EBB)).toContain('Ann left.\n\nIt was late.')
})

test('a change that is returned once more keeps its place among the author’s new words over a restart', async () => {
  const lines = ['“Why not?”', '“It is late.”', 'She nodded.', 'A coin rolled away.']
  const app = await author({ files: { ...FILES, [EBB]: `She nodded.\n\n${lines.join('\n\n')}\n` } })
  const cut = edit('Ebb', lines.slice(1, 3).join('\n\n'), lines[1]!)
  await app.openReview([cut])
  await shows('1 change from Hugh to review on this page.')
  const { editor } = app.root()
  act(() => void (editor.commands.setFindTerm('It is late') && editor.commands.replaceAll('The last boat has gone')))
  await app.save()
  await app.openReview([cut, EDITS[1]!], { returnedAt: Date.now() })
  const { root } = await windowOf(app)
  await shows('1 change from Hugh to review on this page.')
  await press('Accept All on Page')
  await act(() => root().beforeLeave())
  expect(app.book.read(EBB)).toBe('She nodded.\n\n“Why not?”\n\n“The last boat has gone.”\n\nA coin rolled away.\n')
})

test('of a copy that comes again, only the new remark becomes a Note', async () => {
  const app = await author()
  const remark = (page: string, find: string, reason: string): Edit => ({
    ...edit(page, find, ''),
    reason,
    comment: true,
  })
  const remarks = [remark('Flood', 'She ran.', 'Why?'), remark('Slack', 'Nothing moved.', 'Nothing?')]
  await app.openReview(remarks)
  await expect.poll(() => app.book.read(SLACK)).toContain('Nothing?')
  const answered = app.book.read(FLOOD).replace('Why?', 'Why? Ask her.')
  app.book.write({ [FLOOD]: answered, [SLACK]: FILES[SLACK]! })
  await app.open(SLACK)
  await app.openReview([...remarks, remark('Slack', 'Nothing moved.', 'Not even Nell?')])
  expect(app.root().goodNews).toContain('3 remarks on 2 pages. The remark is on the page as Notes.')
  expect(app.book.read(FLOOD)).toBe(answered)
  expect(app.book.read(SLACK).match(/\S+\?/g)).toEqual(['Nell?'])
})

test('a remark on a paragraph that the author has corrected becomes a Note after it', async () => {
  const app = await author()
  const corrected = FILES[FLOOD]!.replace('The water', 'The brown water')
  app.book.write({ [FLOOD]: corrected })
  const remark = { ...edit('Flood', 'The water came back.', ''), reason: 'Brown?', comment: true as const }
  await app.openReview([remark])
  expect(app.root().goodNews).toContain('The remark is on the page as Notes.')
  const note = /<!-- NOTE[^>]*Brown\? -->\n\n/g
  expect(app.book.read(FLOOD).match(note)).toHaveLength(1)
  expect(app.book.read(FLOOD).replace(note, '|')).toBe(corrected.replace('She ran', '|She ran'))
})

test('a version that has come back is not with the editor again once an AI app has sent changes', async () => {
  const app = await author()
  await app.openReview([EDITS[0]!])
  const change = JSON.stringify({ format: 2, editor: 'Claude', edits: [EDITS[1]] })
  app.book.write({ [`${INBOX}/a.kvreview`]: change })
  await shows('Review from Claude')
  await shows('Version 1 has come back from your editor.')
  await windowOf(app)
  await shows('Version 1 has come back from your editor.')
})

test('the card counts what a page cannot show as its letter does', async () => {
  const app = await author()
  const remark = (page: string, find: string) => ({ ...edit(page, find, ''), reason: 'Why?', comment: true })
  const edits = [...EDITS, edit('Flood', 'He ran', 'He fled'), remark('Ebb', 'Nell'), remark('Ebb', 'e')]
  app.book.write({ [`${INBOX}/a.kvreview`]: JSON.stringify({ format: 2, editor: 'Claude', edits }) })
  const counts = '2 changes, 1 remark, 2 to do by hand'
  await shows(`${counts} (in the letter) · 2 still to decide`)
  const letterFile = reviewsOf(app.root()).review?.letterFile ?? ''
  expect(app.book.read(letterFile)).toContain(counts)
  await app.open(FLOOD)
  await shows(`${counts} (in the letter) · 2 still to decide`)
})

test('an AI app’s changes of an editor’s copy are still there after a restart', async () => {
  const change = JSON.stringify({ format: 2, editor: 'Claude', edits: [EDITS[0]] })
  const app = await renderApp({ files: { ...FILES, ...editorsCopy(1).files, [`${INBOX}/a.kvreview`]: change } })
  await shows('1 change from Claude to review on this page.')
  await act(() => app.root().beforeLeave())
  await windowOf(app)
  await press('Accept All on Page')
  await shows('all decided')
})
