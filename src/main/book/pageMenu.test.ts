/*
 * Checks which items the context menu holds for different pages, and that the window gets back the
 * id behind the chosen label. The table calls `pageMenu` on a temporary book and compares the ids,
 * in order, as one line of text. The last test goes through the whole channel, with its choices
 * queued on the window beforehand.
 */
import { expect, test } from 'vitest'
import { openedBook } from '../../../test/support/openedBook'
import { chapterFiles, tempBook } from '../../../test/support/tempBook'
import { pageMenu } from './pageMenu'

const PAGE = 'Chapters/Page.md'
/**
 * A bar stands for a separator.
 */
const NEW = '| chapter-before chapter-after |'
const CHAPTER = `${NEW} make-part make-plain`
const FILES = {
  ...chapterFiles('Page', 'Other', '_ideas'),
  'Journal/Day.md': '',
  'Production Notes/Note.md': '',
  'Research/Map.md': '',
}

// A row gives a name, a file, the project keys that shape it and the ids expected between `rename`
// and `history`. In the third row the usual start is already `next`, so only right and left are
// offered, and spaced paragraphs leave nothing to space or indent.
test.each<[string, string, object, string]>([
  ['a chapter', PAGE, {}, `${CHAPTER} make-prologue leave-out side-left side-next spaced to-notes`],
  ['a chapter that is left out', PAGE, { leftOut: [PAGE] }, `${CHAPTER} make-prologue put-back to-notes`],
  [
    'a numbered chapter after a prologue, in a book of spaced paragraphs',
    PAGE,
    {
      frontMatter: { 'Other.md': 'prologue' },
      style: { chapterNumbers: 'roman', paragraphs: 'spaced', chapterStart: 'next' },
    },
    `${CHAPTER} leave-out side-right side-left no-number to-notes`,
  ],
  [
    'a chapter with marks of its own',
    PAGE,
    { sides: { [PAGE]: 'left' }, spaced: [PAGE], unnumbered: [PAGE], style: { chapterNumbers: 'number' } },
    `${CHAPTER} make-prologue leave-out side-book side-next indented number to-notes`,
  ],
  ['a section heading', PAGE, { parts: ['Page.md'] }, `${NEW} make-chapter leave-out to-notes`],
  ['a plain page', PAGE, { plain: ['Page.md'] }, `${NEW} make-chapter leave-out side-left side-next`],
  [
    'the prologue',
    PAGE,
    { frontMatter: { 'Page.md': 'prologue' } },
    'make-chapter leave-out side-left side-next spaced',
  ],
  ['the title page', PAGE, { frontMatter: { 'Page.md': 'title' } }, 'leave-out'],
  ['a journal page', 'Journal/Day.md', {}, 'to-notes'],
  ['a production note', 'Production Notes/Note.md', {}, 'to-journal'],
  ['a working page', 'Chapters/_ideas.md', {}, ''],
  ['a page of an extra section', 'Research/Map.md', {}, ''],
])('the menu of %s', async (_, file, keys, middle) => {
  const { project } = await tempBook(FILES, keys)
  const ids = pageMenu(project, file, true).map((item) => (item === 'separator' ? '|' : item.id))
  // An empty middle is filtered out, or the joined line would have two spaces there.
  expect(ids.join(' ')).toBe(['rename', middle, 'history | delete'].filter(Boolean).join(' '))
})

test('the menu answers the choice, and offers the left side only when asked to', async () => {
  const { api, window } = await openedBook(FILES, {
    frontMatter: { 'Page.md': 'copyright' },
    sides: { [PAGE]: 'right' },
  })
  // Choices are given by label and used one for each menu, so the third menu below finds none and
  // answers null.
  window.popUpChoices.push('Open on the Back of the Title Page, as Usual', 'Open on a Left-Hand Page')
  expect(await api.chapterContextMenu(PAGE)).toBe('side-book')
  expect(await api.chapterContextMenu('Chapters/Other.md')).toBe('side-left')
  expect(await api.chapterContextMenu('Chapters/Other.md', false)).toBeNull()
  expect(window.popUps.at(-1)).not.toContainEqual(expect.objectContaining({ id: 'side-left' }))
})
