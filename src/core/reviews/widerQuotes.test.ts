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
  [['salt on hand'], 'Salt on rope,\nsalt on bread.'],
  [['Salt on rope', 'salt on bread'], 'salt on hand,'],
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
  ['“No,” he said, [smiling,] “not yet.”', '“No,” he said, “not yet.”'],
  ['Did he leave at 5 p.m. [today]? She sat.', 'Did he leave at 5 p.m.? She sat.'],
  ['“Well... [maybe],” he said.', '“Well...,” he said.'],
  ['It was late. [Now,] [at last,] he sat down.', 'It was late. he sat down.'],
  ['He came, [tired], [cold], [hungry].', 'He came.'],
  ['He came. [Nobody spoke], [and it rained]. He sat.', 'He came. He sat.'],
  ['He came, [late as ever.] He sat.', 'He came. He sat.'],
  ['“Late?” [he asked]. “Why?”', '“Late?” “Why?”'],
  ['“But,” [he said], “why?”', '“But,” “why?”'],
  ['“It rained,” [he said]; and he slept.', '“It rained,” and he slept.'],
  ['“I see, [Tom,]” she said.', '“I see,” she said.'],
  ['“I see, [Tom],” [said Ann], and laughed.', '“I see,” and laughed.'],
  ['He left. [Well]—she stayed.', 'He left. she stayed.'],
  ['The lake--[what was left]--lay still.', 'The lake--lay still.'],
  ['a lantern, [if it rains]', 'a lantern'],
  ['He spoke [too |very ][loudly ]that night.', 'He spoke very that night.'],
  ['He spoke [too |very ][loudly] that night.', 'He spoke very that night.'],
])('where an AI app cuts or replaces what is in brackets, “%s” becomes “%s”', async (marked, left) => {
  const page = marked.replace(/\[(.*?)(?:\|.*?)?\]/g, '$1')
  const { root } = await tempBook({ 'Chapters/One.md': page })
  const edits = [...marked.matchAll(/\[(.*?)(?:\|(.*?))?\]/g)].map(([, find, replace = '']) => ({
    page: 'One',
    find,
    replace,
  }))
  const review = await withWiderQuotes(await loadProject(root), cleanReview({ format: 1, edits }))
  expect(review.edits.reduce((text, { find, replace }) => text.replace(find, replace), page)).toBe(left)
})
