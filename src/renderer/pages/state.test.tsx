import { act, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { renderApp } from '../../../test/support/renderApp'
import { pageNames, tempBook } from '../../../test/support/tempBook'
import { addChapter } from './actions'
import { showPageMenu } from './pageChoices'
import { namesOf } from './state'

const NUMBERED = { style: { chapterNumbers: 'number' } }

async function writing(name: string, text: string, keys = {}) {
  const app = await renderApp({ files: { [`Chapters/${name}.md`]: text, 'Chapters/Zed.md': 'Last\n' }, keys })
  const { root } = app
  return {
    ...app,
    names: () => pageNames(root().project!).toSorted(),
    sync: () => namesOf(root()).syncNameToHeading(),
    retype(heading: string) {
      const { state, view } = root().editor
      act(() => view.dispatch(state.tr.insertText(heading, 1, state.doc.child(0).nodeSize - 1)))
    },
    /** Holds back the main process's answer to a rename, after it has moved the file. */
    holdRename(change = {}) {
      const { transport } = app.window
      const { request } = transport
      let release = () => {}
      const released = new Promise<void>((resolve) => (release = resolve))
      const held = new Promise<() => void>((resolve) => {
        vi.spyOn(transport, 'request').mockImplementation(async (channel, args) => {
          const answer = await request(channel, args)
          if (args[1] !== 'rename-chapter') return answer
          resolve(release)
          return released.then(() => ({ ...(answer as object), ...change }))
        })
      })
      return held
    },
  }
}

test.each([
  ['02 The Storm', 'The Storm', 'The Gale', {}, '02 The Gale'],
  ['The Storm', 'The Storm', 'Chapter 4', {}, 'The Storm'],
  ['The Storm', 'The Storm', 'the storm!', {}, 'The Storm'],
  ['The Storm', 'Never Alike', 'The Gale', {}, 'The Storm'],
  ['Untitled', 'Untitled 3', 'The Gale', NUMBERED, 'The Gale'],
  ['Chapter 2 The Storm', 'The Storm', 'The Gale', NUMBERED, 'Chapter 2 The Gale'],
  ['EitherOr', 'Either/Or', 'The Gale', {}, 'The Gale'],
  ['02 The 315 to Cork', 'The 3:15 to Cork', 'The Gale', {}, '02 The Gale'],
  ['Ebb '.repeat(30).trimEnd(), 'Ebb '.repeat(40).trimEnd(), 'The Gale', {}, 'The Gale'],
])('“%s” with its heading “%s” changed to “%s”', async (name, heading, typed, keys, after) => {
  const { root, retype, names } = await writing(name, `# ${heading}\n\nRain\n`, keys)
  retype(typed)
  await act(() => root().selectPage('Chapters/Zed.md'))
  expect(names()).toEqual([after, 'Zed'])
  expect(root().current).toBe('Chapters/Zed.md')
})

test.each(['Gale', 'Wind/Rain'])('a page that was renamed “%s” gets its old name back with Undo', async (name) => {
  const { root, names } = await writing('Storm', '# Storm\n')
  await act(() => namesOf(root()).renameWithHeading('Chapters/Storm.md', name))
  expect(names()).toEqual([name.replace('/', ''), 'Zed'])
  act(() => void root().editor.commands.undo())
  await act(() => root().selectPage('Chapters/Zed.md'))
  expect(names()).toEqual(['Storm', 'Zed'])
})

test.each([
  [{}, 'Nell’s'],
  [{ curlyQuotes: false } as const, "Nell's"],
])('an apostrophe in a page’s new name is curled as one typed on the page: %j', async (settings, name) => {
  const { root, book } = await writing('Storm', '# Storm\n')
  act(() => root().takeSettings(settings))
  for (const file of ['Storm', 'Zed'])
    await act(() => namesOf(root()).renameWithHeading(`Chapters/${file}.md`, `${file} of Nell's`))
  await act(() => root().selectPage(`Chapters/Zed of ${name}.md`))
  expect(book.read(`Chapters/Storm of ${name}.md`)).toBe(`# Storm of ${name}\n`)
})

test('a section that is called what its chapter was keeps its heading', async () => {
  const { root, book } = await writing('Anna', '# Anna\n\n## Anna\n')
  await act(() => namesOf(root()).renameWithHeading('Chapters/Anna.md', 'Tom'))
  expect(book.read('Chapters/Tom.md')).toBe('# Tom\n\n## Anna\n')
})

test('a chapter that was called by its number gets a title, and a heading within its text stays', async () => {
  const { root, book } = await writing('1', 'Rain\n\n# A Letter\n', NUMBERED)
  await act(() => namesOf(root()).renameWithHeading('Chapters/1.md', 'Gale'))
  expect(book.read('Chapters/Gale.md')).toBe('# Gale\n\nRain\n\n# A Letter\n')
})

test('a title added to a chapter’s number has no number of its own on the page', async () => {
  const { root, book } = await writing('Untitled', 'Rain\n', NUMBERED)
  await act(() => namesOf(root()).renameWithHeading('Chapters/Untitled.md', 'Chapter 1: The Gale'))
  expect(book.read('Chapters/Chapter 1 The Gale.md')).toBe('# The Gale\n\nRain\n')
})

test('a chapter whose name says only its number any more loses its title, and gets it back with Undo', async () => {
  const { root, book, names } = await writing('Chapter 1 Gale', '# Gale\n\nRain\n\n## Gale\n', NUMBERED)
  await act(() => namesOf(root()).renameWithHeading('Chapters/Chapter 1 Gale.md', 'Chapter 1'))
  expect(book.read('Chapters/Chapter 1.md')).toBe('Rain\n\n## Gale\n')
  act(() => void root().editor.commands.undo())
  await act(() => root().selectPage('Chapters/Zed.md'))
  expect(names()).toEqual(['Gale', 'Zed'])
})

test.each([
  ['# Storm [^1]', '# Gale [^1]'],
  ['# ![](a.png) Storm <!-- why? -->', '# ![](a.png) Gale <!-- why? -->'],
  ['# ![Storm](a.png)', '# ![Storm](a.png)'],
])('the title “%s” keeps what is none of its words when its page gets a name, open or not', async (before, after) => {
  const { root, book, names } = await writing('Storm', `${before}\n\n[^1]: Of 1902.\n`)
  for (const [name, title] of [
    ['Gale', after],
    ['Storm', before],
  ] as const) {
    await act(() => namesOf(root()).renameWithHeading(`Chapters/${names()[0]}.md`, name))
    expect(book.read(`Chapters/${name}.md`)).toBe(`${title}\n\n[^1]: Of 1902.\n`)
    await act(() => root().selectPage('Chapters/Zed.md'))
  }
})

test('a name that is refused leaves the heading alone too', async () => {
  const { root } = await writing('Storm', '# Storm\n')
  await act(() => expect(namesOf(root()).renameWithHeading('Chapters/Storm.md', '???')).rejects.toThrow('enter a name'))
  expect(root().editor.state.doc.textContent).toBe('Storm')
})

test('a heading that is put above the title, or moves up into its place, does not name the page', async () => {
  const { root, sync, names } = await writing('Storm', '# Storm\n\n## Dawn\n')
  act(() => void root().editor.commands.insertContentAt(0, '<h1>Book Two</h1>'))
  await act(sync)
  act(() => void root().editor.commands.deleteRange({ from: 0, to: 17 }))
  expect(root().editor.state.doc.textContent).toBe('Dawn')
  await act(sync)
  expect(names()).toEqual(['Storm', 'Zed'])
})

test('the author types on while the name follows, and the words go to the new file only', async () => {
  const { root, book, retype, type, holdRename, names } = await writing('Storm', '# Storm\n\nRain\n')
  const held = holdRename({ retitled: true })
  retype('Gale')
  act(() => void root().editor.commands.setTextSelection(7))
  const release = await held
  expect(root().editor.isEditable).toBe(true)
  type('Cold ')
  const saved = root().beforeLeave()
  release()
  await act(() => saved)
  expect(book.read('Chapters/Gale.md')).toBe('# Gale\n\nCold Rain\n')
  await act(() => root().bookSession.refresh())
  expect(names()).toEqual(['Gale', 'Zed'])
})

test('a heading that changes again while the name still follows names the page, also when that is left at once', async () => {
  const { root, retype, sync, holdRename, names } = await writing('Storm', '# Storm\n')
  const held = holdRename()
  retype('Gale')
  const synced = sync()
  const release = await held
  retype('Gale Force')
  const left = root().selectPage('Chapters/Zed.md')
  release()
  await act(() => Promise.all([synced, left]))
  expect(names()).toEqual(['Gale Force', 'Zed'])
})

test('a rename that answers late does not bring its book back', async () => {
  const [{ root, shell, retype, sync, holdRename }, other] = await Promise.all([
    writing('Storm', '# Storm\n'),
    tempBook({ 'Chapters/Storm.md': 'Another book\n' }),
  ])
  const held = holdRename()
  retype('Gale')
  const synced = sync()
  const release = await held
  shell.openAnswers.push([other.root])
  const opened = root().openFolder()
  release()
  await act(() => Promise.all([synced, opened]).then(() => root().pageSession.shown))
  expect([root().project?.folder, root().editor.getText()]).toEqual([other.root, 'Another book'])
})

test('a page’s menu acts on that page: under its new name, and not on the one that had its name before', async () => {
  const { root, window, retype, sync } = await writing('Untitled', '# Untitled\n', NUMBERED)
  const leftOut = () => root().project!.chapters.flatMap((page) => (page.leftOut ? page.name : []))
  retype('Gale')
  window.popUpChoices.push('Leave Out of the Book', 'Make This a Plain Page')
  await act(() => Promise.all([showPageMenu(root(), 'Chapters/Untitled.md'), sync()]))
  expect(leftOut()).toEqual(['Gale'])

  await act(() => addChapter(root()))
  await act(() => showPageMenu(root(), 'Chapters/Untitled.md'))
  expect(root().project!.chapters.find(({ kind }) => kind === 'plain')?.name).toBe('Untitled')
})

test.each([
  ['Storm', '# Storm\n\nRain\n', {}],
  ['Untitled', 'Rain\n', NUMBERED],
])(
  'a new name for the open page “%s” goes into its heading, and one Undo takes that back',
  async (name, text, keys) => {
    const { root, book } = await writing(name, text, keys)
    await act(() => namesOf(root()).renameWithHeading(`Chapters/${name}.md`, 'Gale'))
    expect(book.read('Chapters/Gale.md')).toBe('# Gale\n\nRain\n')
    act(() => void root().editor.commands.undo())
    await waitFor(root().beforeLeave)
    expect(book.read('Chapters/Gale.md')).toBe(text)
  },
)
