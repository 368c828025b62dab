/*
 * Compares a page as it was sent with the copy that came back, and checks the edits drawn from the
 * two. A table states, for small pages written as strings, which edits and which sentences for the
 * author must come out. The tests below it work the other way round: `acceptAll` applies the edits
 * to the page that was sent, and the result has to be the returned copy. They do so for
 * hand-written pages, where edits are accepted in different orders, and for generated ones, where
 * accepting a second time must not repeat an edit.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { placeEdits } from '../placing/placeEdits'
import { blocksOf } from '../text/locate'
import { suggestionEdits } from '../text/suggestionEdits'
import { pageEditsFromCopy } from './pageEdits'

/** Paragraphs are parted by `|`. A Note starts with `@`, a paragraph below a picture with `^`, a heading with `#`. */
function paragraphs(page: string) {
  // Empty pieces are dropped, so an empty string is a page without paragraphs, as the remark on an
  // empty page needs. One marker at most is taken off, so a paragraph here has a single role.
  return page
    .split('|')
    .filter(Boolean)
    .map((text) => ({
      text: text.replace(/^[@^#]/, ''),
      note: text.startsWith('@'),
      apart: text.startsWith('^'),
      heading: text.startsWith('#'),
    }))
}

const review = (base: string, returned: string) => pageEditsFromCopy('P', paragraphs(base), paragraphs(returned))
/**
 * Where a short line and this one change places, the long one counts as having stayed. In
 * `A|LONG|No.|B` to `A|No.|LONG|B`, it is `No.` that is added above and cut below.
 */
const LONG = 'The lamp had gone out long ago, and nobody in the house knew who had last seen it burn.'
const BOAT = 'The boat had left an hour before, with all that they had in the world.'
/**
 * The sentence for a new paragraph that no find can hold in place. It is compared as a whole,
 * curly quotes included.
 */
const added = (where: string, text: string) => `On “P”, ${where}, your editor added a paragraph: “${text}”`

// Columns: what changed, the page sent, the page returned, the edits as `find>replace (reason)`,
// and the sentences for the author if there are any. A find grows only until it has one place. In
// `A|N|B|N`, a line added behind the first `N` cannot be tied to `N` alone, which stands twice,
// but `A|N` stands once. In `N|N|N|N` even three neighbours, the most that `MAX_CONTEXT` allows,
// fit in two places, so the author is told in a sentence instead.
test.each<[string, string, string, string[], unknown[]?]>([
  ['nothing', 'A|@n|B', 'A|@n|B', []],
  ['a word', 'A|The cat sat.|B', 'A|The dog sat.|B', ['The cat sat.>The dog sat.']],
  ['a cut', 'A|B|C', 'A|C', ['B> (Cut by your editor.)']],
  ['a split', 'One two. Three four.', 'One two.|Three four.', ['One two. Three four.>One two.|Three four.']],
  [
    'a line written into a paragraph',
    'A|He sat. Then she ran to the old pier.',
    'A|He sat.|No.|Then she ran to the old pier.',
    ['He sat. Then she ran to the old pier.>He sat.|No.|Then she ran to the old pier.'],
  ],
  [
    'a split below a paragraph in which clauses came and went',
    'gown; she ordinary dress. Mr. Blackthorn, who observant about such things, noticed it, served soup handed it boy waiting.|Edna? soup it',
    'gown; she ordinary quiet dress. It late by then. Mr. Blackthorn, noticed it, served soup handed it boy waiting.|Edna?|soup it',
    [
      'gown; she ordinary dress. Mr. Blackthorn, who observant about such things, noticed it, served soup handed it boy waiting.>gown; she ordinary quiet dress. It late by then. Mr. Blackthorn, noticed it, served soup handed it boy waiting.',
      'Edna? soup it>Edna?|soup it',
    ],
  ],
  [
    'a sentence that went to the paragraph before',
    `${LONG}|She ran. ${BOAT}`,
    `${LONG} She ran.|${BOAT}`,
    [`${LONG}|She ran. ${BOAT}>${LONG} She ran.|${BOAT}`],
  ],
  [
    'a cut sentence above a paragraph that begins with the same word',
    'The sea was calm. He slept.|He woke at elevn.',
    'The sea was calm.|He woke at eleven.',
    ['The sea was calm. He slept.>The sea was calm.', 'He woke at elevn.>He woke at eleven.'],
  ],
  ['a merge', 'One two.|Three four.', 'One two. Three four.', ['One two.|Three four.>One two. Three four.']],
  ['a repeated line that joined the title', '#One|No.|A|No.', '#One No.|A|No.', ['One|No.>One No.']],
  [
    'a short sentence that is corrected and stands by itself now',
    `A|She shivered. ${LONG}`,
    `A|Nell shivered.|${LONG}`,
    [`She shivered. ${LONG}>Nell shivered.|${LONG}`],
  ],
  [
    'a new title whose word ends the cut sentence below',
    '#Ledger|Marta kept the ledger in a tin. Nobody had asked.',
    '#The Tin|Nobody had asked.',
    ['Ledger>The Tin', 'Marta kept the ledger in a tin. Nobody had asked.>Nobody had asked.'],
  ],
  ['additions around a paragraph', 'A|B', 'X|A|Y|Z|B', ['A>X|A', 'B>Y|Z|B']],
  ['an addition below a correction', 'One two.|B', 'One six.|X|B', ['One two.>One six.', 'B>X|B']],
  ['an addition after a repeated line', 'A|N|B|N', 'A|N|X|B|N', ['A|N>A|N|X']],
  ['an addition below a picture', 'A|^B', 'A|^X|B', ['B>X|B']],
  ['an addition with no unique place', 'N|N|N|N', 'X|N|N|N|N', [], [added('at the start', 'X')]],
  ['an addition beside its twin', 'A|No. Never.', 'A|No.|No. Never.', ['No. Never.>No.|No. Never.']],
  ['a cut of a repeated line', 'A|N|B|N', 'A|N|B', ['B|N>B (Cut by your editor.)']],
  [
    'the same cut, whatever else has changed',
    'One two. Three four.|A|N|B|N|C',
    'One two.|Three four.|A|N|C',
    ['One two. Three four.>One two.|Three four.', 'B|N> (Cut by your editor.)'],
  ],
  [
    'a line behind a short one with whose words another begins',
    'A|He coughed.|B|He coughed again, and left.',
    'A|He coughed.|New|B|He coughed again, and left.',
    ['A|He coughed.>A|He coughed.|New'],
  ],
  [
    'a line behind a speech that somebody else makes, too',
    'A|“It is,” said Ann.|B|“It is,” said Bob.',
    'A|“It is,” said Ann.|New|B|“It is,” said Bob.',
    ['A|“It is,” said Ann.>A|“It is,” said Ann.|New'],
  ],
  [
    'a cut line whose word the next one has',
    'A|sea|The old sea|B',
    'A|The old sea|B',
    ['A|sea>A (Cut by your editor.)'],
  ],
  [
    'a line that joined the next',
    'A|Yes.|We sailed home.|B',
    'A|We sailed home. Yes.|B',
    ['A|Yes.>A (Cut by your editor.)', 'We sailed home.>We sailed home. Yes.'],
  ],
  [
    'a swap',
    'A|B|C|D|E|F',
    'A|E|C|D|B|F',
    ['A>A|E', 'B|C>C (Cut by your editor.)', 'D>D|B', 'E|F>F (Cut by your editor.)'],
  ],
  [
    'a new line where one stood that went up, corrected',
    'A|B|Rain fell all day long on teh roof.|C',
    'A|Rain fell all day long on the roof.|B|Nobody came.|C',
    [
      'A>A|Rain fell all day long on the roof.',
      'B>B|Nobody came.',
      'Rain fell all day long on teh roof.> (Cut by your editor.)',
    ],
  ],
  [
    'a short line that passed a long one',
    `A|${LONG}|No.|B`,
    `A|No.|${LONG}|B`,
    ['A>A|No.', `${LONG}|No.>${LONG} (Cut by your editor.)`],
  ],
  [
    'a cut above a line that moved',
    `${LONG}|He left.|It rained all night.`,
    `It rained all night.|${LONG}`,
    [
      `${LONG}>It rained all night.|${LONG}`,
      'He left.> (Cut by your editor.)',
      'It rained all night.> (Cut by your editor.)',
    ],
  ],
  [
    'a correction above a line that moved',
    `${LONG}|He left.|It rained all night.`,
    `It rained all night.|${LONG}|He ran.`,
    [
      `${LONG}>It rained all night.|${LONG}`,
      'He left.>He ran.',
      'He left.|It rained all night.>He left. (Cut by your editor.)',
    ],
  ],
  [
    'a new line in the place of paragraphs of which one has most of its words',
    `A|${BOAT}|${LONG}|B`,
    'A|The last lamp was out.|B',
    [`${BOAT}|${LONG}>The last lamp was out.`],
  ],
  [
    'a line rewritten below one that moved',
    `A|${LONG}|Rain fell.|${BOAT}|It grew dark.|B`,
    `A|It snowed.|${BOAT}|It grew dark.|${LONG}|B`,
    [`A|${LONG}>A (Cut by your editor.)`, 'Rain fell.>It snowed.', `It grew dark.>It grew dark.|${LONG}`],
  ],
  ['a line rewritten as two', 'A|The end.|B', 'A|It stops.|Rain fell.|B', ['The end.>It stops.|Rain fell.']],
  [
    'three lines rewritten as two',
    'A|Rain fell.|He slept.|Nobody came.|B',
    'A|The day was long.|Anna waited.|B',
    ['Rain fell.|He slept.|Nobody came.>The day was long.|Anna waited.'],
  ],
  [
    'a line for which the one above came again',
    `A|${LONG}|Yes.`,
    `A|${LONG}|${LONG}`,
    [`${LONG}|Yes.>${LONG}|${LONG}`],
  ],
  ['a word beside a field', 'a \ufffc cat', 'a \ufffc dog', ['a \ufffc cat>a \ufffc dog']],
  ['a new line break', 'a b', 'a b\ufffcc', ['a b>a b c']],
  ['a new field between two words', 'a b', 'a \ufffc b', []],
  [
    'a word that went where nothing can be put',
    'N|N|N|N|One two.',
    'Two|N|N|N|N|One.',
    ['One two.>One.'],
    [added('at the start', 'Two')],
  ],
  [
    'a reworded line that went where nothing can be put',
    'N|N|N|N|Marta woke.',
    'Marta rose.|N|N|N|N',
    ['Marta woke.> (Cut by your editor.)'],
    [added('at the start', 'Marta rose.')],
  ],
  ['a line that gave way to a field', 'A|B', 'A|\ufffc', ['B>']],
  ['remarks', 'A|a cat', '@x|A|a dog|@y', ['a cat>a dog', 'A>A (x)', 'a cat>a cat (y)']],
  ['a remark on an empty page', '', '@x', [], ['On “P”, a remark from your editor: “x”']],
])('tells of %s', (_, base, returned, expected, sentences = []) => {
  // An empty reason adds nothing, so a plain correction reads `find>replace`, and the brackets
  // appear only for a cut or a remark.
  const { edits, notPlaceable } = review(base, returned)
  const shown = edits.map(({ find, replace, reason }) => `${find}>${replace}${reason && ` (${reason})`}`)
  expect([shown.map((edit) => edit.replaceAll('\n\n', '|')), notPlaceable]).toEqual([expected, sentences])
})

/** Accepts what can be placed. `missed` counts the edits of which the author is told that they could not be. */
function acceptAll(page: string[], edits: { find: string; replace: string }[]) {
  // All edits are placed on the same untouched page, and only then is the text changed. So the
  // results are in the order of the edits, and a caller can match them by index.
  const results = placeEdits(blocksOf(page), edits)
  // Two may quote the same neighbour.
  const placed = results.flatMap((result) => {
    if (result.status !== 'placed') return []
    const { at, replace } = result
    const shifted = (offset: number) => at.from + offset
    // Only the differing parts of a quotation are replaced, not the whole of it. So `He left.>He
    // ran.` and a cut that quotes `He left.` as its neighbour do not touch the same characters.
    return suggestionEdits(at.original, replace).map((edit) => ({
      from: shifted(edit.from),
      to: shifted(edit.to),
      replace: edit.insert,
    }))
  })
  // Laid out so that the placed positions index it directly: the first paragraph begins at 1, and
  // a break takes two characters. For the paragraphs `A` and `B`, `A` is at 1 and `B` at 4.
  let text = ` ${page.join('\n\n')}`
  let limit = text.length
  // Working from the end keeps the earlier positions valid. Where two changes start together, the
  // longer goes first: after a replacement of 5 to 9 an insertion at 5 still fits below the limit,
  // but not the other way round. The sort is stable, so reversing first lets insertions at one
  // point end up in the order of their edits.
  for (const { from, to, replace } of placed.reverse().sort((a, b) => b.from - a.from || b.to - a.to)) {
    if (to > limit) throw new Error('Two edits overlap.')
    text = text.slice(0, from) + replace + text.slice(to)
    limit = from
  }
  const missed = results.filter(({ status }) => status === 'ambiguous' || status === 'not_found').length
  // Takes off the leading space, and drops the paragraphs that a cut has left empty.
  return { page: text.slice(1).split('\n\n').filter(Boolean), missed, results }
}

test('a paragraph counts as added where a field and a footnote have come along', () => {
  const page = blocksOf(['A', 'Of \ufffc she said nothing\ufffc.'])
  expect(placeEdits(page, [{ find: 'A', replace: 'A\n\nOf she said nothing.' }])).toMatchObject([
    { status: 'accepted' },
  ])
})

// The last column is the number of separate decisions. The scene break row has three: `dey`,
// `nite` and the cut of the second `* * *`.
test.each<[string, string, string, number]>([
  [
    'a refrain',
    'It sang. Before the night is gone.|She had never listend.|Before the night is gone. She ran.',
    'It sang. Before the night is gone.|She had never listened.|She ran.',
    2,
  ],
  ['a refrain on a line of its own', 'No.|She had never listend.|No.', 'No.|She had never listened.', 2],
  ['a new last line', 'A|She had never listend.', 'A|She had never listened.|No.', 2],
  [
    'a scene break',
    'A|* * *|It was a cold dey.|* * *|He came at nite.',
    'A|* * *|It was a cold day.|He came at night.',
    3,
  ],
])('a change of %s is decided apart from those beside it, in any order', (_, base, returned, count) => {
  const { edits } = review(base, returned)
  // One edit that made two of the changes would also lead to the returned page, so the number is
  // checked as well.
  expect(edits).toHaveLength(count)
  for (const edit of edits) {
    const { page } = acceptAll(base.split('|'), [edit])
    // The others are placed afresh on a page that this edit has already changed. A find that
    // quoted the words of a neighbouring change would no longer be found there. The last line of
    // the loop tries the opposite order.
    const others = edits.filter((other) => other !== edit)
    expect(acceptAll(page, others).page.join('|')).toBe(returned)
    expect(acceptAll(acceptAll(base.split('|'), others).page, [edit]).page.join('|')).toBe(returned)
  }
})

/**
 * So few words make the sentences share many of them, which makes it harder to tell a reworded
 * line from a moved or a new one. Neither these nor the short lines contain `|` or a marker, so a
 * page survives being joined and read again by `paragraphs`.
 */
const WORDS = 'the a she he sea boat rain door lamp ran saw took old cold slowly never it’s home night bread'.split(' ')
const word = fc.constantFrom(...WORDS)
const sentence = fc.array(word, { minLength: 4, maxLength: 14 }).map((words) => `${words.join(' ')}.`)
const shortLine = fc.constantFrom('No.', 'Yes.', '“Why?”', '* * *', 'No. Never.', 'She waited.')
/**
 * About one paragraph in four is one of six short lines, so lines that stand twice are common.
 */
const paragraph = fc.oneof({ arbitrary: sentence, weight: 3 }, { arbitrary: shortLine, weight: 1 })
/**
 * `reword` is listed twice to come up twice as often. `at` and `to` are plain numbers, cut down by
 * remainder when the step is applied, as the length of the page changes from step to step.
 */
const step = fc.record({
  kind: fc.constantFrom('reword', 'reword', 'extend', 'cut', 'add', 'move', 'split', 'merge'),
  at: fc.nat(999),
  to: fc.nat(999),
  word,
  paragraph,
})
const editedPage = fc
  .tuple(
    fc.array(paragraph, { minLength: 3, maxLength: 20, size: 'max' }),
    fc.array(step, { minLength: 1, maxLength: 5 }),
  )
  .map(([base, steps]) => {
    // Changed in place by the steps, while `base` has to stay as it was sent.
    const page = [...base]
    for (const { kind, at, to, word, paragraph } of steps) {
      // Cuts can empty a page of three paragraphs. The divisor is then 1, nothing is taken out,
      // and the generated paragraph serves as the text.
      const index = at % (page.length || 1)
      // The paragraph is taken out first and each kind puts back what it needs. A cut puts back
      // nothing, which is why it has no line below.
      const [text = paragraph] = page.splice(index, 1)
      const words = text.split(' ')
      const k = to % words.length
      // Empty texts are left out: a split at word 0 gives an empty first half, and the paragraph
      // simply stays whole.
      const put = (...texts: string[]) => page.splice(index, 0, ...texts.filter(Boolean))
      if (kind === 'reword') put(words.with(k, word).join(' '))
      if (kind === 'extend') put(`${text} ${paragraph}`)
      if (kind === 'add') put(...(to % 2 ? [text, paragraph] : [paragraph, text]))
      // The page is one shorter by now, and the added 1 makes its end a possible target, too.
      if (kind === 'move') page.splice(to % (page.length + 1), 0, text)
      if (kind === 'split') put(words.slice(0, k).join(' '), words.slice(k).join(' '))
      // With the text taken out, the next paragraph stands at `index`. The last paragraph has none
      // behind it and stays as it is.
      if (kind === 'merge') put([text, ...page.splice(index, 1)].join(' '))
    }
    return { base, returned: page }
  })

test('accepting all gives the editor’s words or tells the author, and no edit is made twice', () => {
  // The fixed seed gives the same pages in each run, so a failure can be repeated.
  const samples = fc.sample(editedPage, { numRuns: 1500, seed: 1, unbiased: true })
  // Pages that came out different although no edit was missed and no sentence tells the author of
  // it.
  const silent: object[] = []
  const changedAgain: object[] = []
  let exact = 0
  for (const { base, returned } of samples) {
    const { edits, notPlaceable } = review(base.join('|'), returned.join('|'))
    const { page, missed, results } = acceptAll(base, edits)
    const same = page.join('|') === returned.join('|')
    if (same) exact++
    else if (missed + notPlaceable.length === 0) silent.push({ base, returned, edits })
    // An edit that was missed may be placed now, if the others took its twin away.
    const again = placeEdits(blocksOf(page), edits)
    // Only edits that were placed the first time count. Placed once more on the finished page,
    // such an edit would make its change twice.
    if (again.some(({ status }, k) => status === 'placed' && results[k]?.status === 'placed'))
      changedAgain.push({ base, returned, edits })
  }
  expect(silent).toEqual([])
  expect(changedAgain).toEqual([])
  // Of 1500 pages, at least 1486 must come out word for word. The other 14 at most may differ, but
  // only where the author is told.
  expect(exact / samples.length).toBeGreaterThan(0.99)
})
