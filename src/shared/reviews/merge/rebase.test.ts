import { expect, test } from 'vitest'
import { blocksOf } from '../text/locate'
import { inOwnParagraphs, rebased } from './rebase'

const [SOUP, MAN, PRIEST] = [
  '“Is there any soup?” he asked.',
  'Nobody moved. Then the man laughed.',
  'The priest drank.',
]
const STRANGER = MAN.replace('the man', 'the stranger')

test('a paragraph is not taken for one that stood beside it, be it corrected since', () => {
  const [boy, wept] = [MAN.replace('man', 'boy'), MAN.replace('man laughed', 'boy wept')]
  const corrected = MAN.replace('Nobody', 'No one')
  const found = (...page: string[]) => inOwnParagraphs(blocksOf([SOUP, ...page, PRIEST]), MAN, [boy])
  expect([found(boy), found(wept), found(corrected)]).toEqual([undefined, undefined, corrected])
})

test.each([
  ['as it was', [SOUP, MAN, PRIEST], MAN],
  ['with another word', [SOUP, STRANGER, PRIEST], STRANGER],
  ['with a sentence more', [SOUP, `${MAN} He sat down.`, PRIEST], `${MAN} He sat down.`],
  ['not when it is parted', [SOUP, 'Nobody moved.', 'Then the stranger laughed.', PRIEST], undefined],
  ['not when more has joined it', [`${STRANGER} ${SOUP} ${PRIEST} Nobody saw him.`], undefined],
  ['not when it is rewritten', [SOUP, 'All of them sang.', PRIEST], undefined],
  ['not when another is like it', [SOUP, STRANGER, MAN.replace('the man', 'the boy')], undefined],
])('a paragraph is found %s', (_, page, own) => {
  expect(inOwnParagraphs(blocksOf(page), MAN)).toBe(own)
})

test('a paragraph is found where the author has parted it by a new one, whatever stays beside it', () => {
  const [first, second] = [
    'Tobias counted every sack of flour twice before supper.',
    'Nobody had swept the cellar since Martinmas, and it smelled of apples.',
  ]
  const own = [first, 'Her umbrella dripped quietly onto the floorboards.', second]
  const found = inOwnParagraphs(blocksOf([SOUP, ...own, PRIEST]), `${first} ${second}`, [SOUP, PRIEST])
  expect(found?.split('\n\n')).toEqual(own)
})

test('a paragraph is found without a sentence that she has cut, though others have said some of its words', () => {
  const [first, cut, last] = [
    'The lamp had burned low by then.',
    'She looked out of the window.',
    'Her umbrella dripped.',
  ]
  const page = blocksOf([SOUP, `${first} ${last}`, 'The cat ran out of the kitchen.'])
  expect(inOwnParagraphs(page, `${first} ${cut} ${last}`)).toBe(`${first} ${last}`)
})

test('a change reaches all paragraphs that she has made of one, in another order and each corrected', () => {
  const [lamp, soup, rain] = [
    'The lamp had burned low by then.',
    'Her soup was cold.',
    'All night the rain fell on the old roof.',
  ]
  const own = [`He slept. ${lamp}`, 'Her soup was hot.', rain.replace('fell', 'fell hard')]
  const replace = [lamp.replace('low', 'out'), rain, 'It was March.', soup].join(' ')
  const found = rebased(blocksOf([MAN, ...own, PRIEST]), { find: [lamp, rain, soup].join(' '), replace })
  expect(found).toMatchObject({
    replace: [own[0]?.replace('low', 'out'), own[1], `${own[2]} It was March.`].join('\n\n'),
  })
})
