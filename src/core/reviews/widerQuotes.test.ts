import { expect, test } from 'vitest'
import { tempBook } from '../../../test/support/tempBook'
import { OBJECT } from '../../shared/reviews/locate'
import { cleanReview } from '../../shared/reviews/review'
import { loadProject } from '../book/loadProject'
import { withWiderQuotes } from './widerQuotes'

const VERSE = 'Salt on rope,\nsalt on hand,\nsalt on bread.'

test.each([
  [['salt on hand,'], 'Salt on rope,\nsalt on bread.'],
  [['Salt on rope,'], 'salt on hand,\nsalt on bread.'],
  [['salt on bread.'], 'Salt on rope,\nsalt on hand,'],
  [['salt on hand,', 'salt on bread.'], 'Salt on rope,'],
  [['Salt on rope,', 'salt on hand,'], 'salt on bread.'],
  [['on hand,'], 'Salt on rope,\nsalt \nsalt on bread.'],
])('where the lines %j of a verse are cut, no empty one is left', async (cuts, left) => {
  const { root } = await tempBook({ 'Chapters/One.md': VERSE.replaceAll('\n', '\\\n') })
  const edits = cuts.map((find) => ({ page: 'One', find, replace: '' }))
  const review = await withWiderQuotes(await loadProject(root), cleanReview({ format: 1, edits }))
  const page = VERSE.replaceAll('\n', OBJECT)
  const accepted = review.edits.reduce((text, { find, replace }) => text.replace(find, replace), page)
  expect(accepted.replaceAll(OBJECT, '\n')).toBe(left)
})

test.each([
  ['He came, [late as ever], and sat.', 'He came, and sat.'],
  ['He came, late [as ever], and sat.', 'He came, late, and sat.'],
  ['He sat, [because it rained].', 'He sat.'],
  ['He sat; [because it rained].', 'He sat.'],
  ['He came. [He was ill]. Nobody spoke.', 'He came. Nobody spoke.'],
  ['He came. [Was he ill]? Nobody spoke.', 'He came. Nobody spoke.'],
  ['He came. [He was ill.] …And then he went.', 'He came. …And then he went.'],
  ['He sat – [it was late].', 'He sat.'],
  ['It rained; [however], he went out.', 'It rained; he went out.'],
  ['It rained.[ However], he went out.', 'It rained. he went out.'],
  ['“[Well], I never,” she said.', '“I never,” she said.'],
  ['"[Go home.] I am tired."', '"I am tired."'],
  ['“No. [I can’t],” she said.', '“No,” she said.'],
  ['“No! [I can’t],” she said.', '“No!” she said.'],
  ['“No. [I can’t.]” She sat.', '“No.” She sat.'],
  ['(alone, [for a while])', '(alone)'],
  ['He waited[ quietly] … and went.', 'He waited … and went.'],
  ['He waited [quietly ]… and went.', 'He waited … and went.'],
  ['Il partit, [enfin] !', 'Il partit !'],
])('where an AI app cuts what is in brackets, “%s” becomes “%s”', async (marked, left) => {
  const [before = '', find = '', behind = ''] = marked.split(/[[\]]/)
  const page = before + find + behind
  const { root } = await tempBook({ 'Chapters/One.md': page })
  const review = cleanReview({ format: 1, edits: [{ page: 'One', find, replace: '' }] })
  const [edit] = (await withWiderQuotes(await loadProject(root), review)).edits
  expect(page.replace(edit?.find ?? '', edit?.replace ?? '')).toBe(left)
})
