// Three people work on one book at random, over a connection that breaks before or after a call takes effect.

import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { type Computer, computerOf, EDITOR, importedBook, PUBLISHER } from '../../../test/support/house'
import { UNREACHABLE } from '../../shared/account/accountError'
import { errorText } from '../../shared/errors'
import { notHeld } from '../../shared/house/refusals'

const PAGES = ['Chapters/One.md', 'Chapters/Two.md']
const SENTENCE = /\[\d+\]/g

/** What the state of the book may rightly say against a step. Anything else is a step that got stuck. */
const FAIR_REFUSAL =
  /^(Someone is editing that part now|Nobody is editing that part now|You are not editing (that|any) part|A project manager took the|Your earlier check-in of the)/

const STEPS = {
  checkOut: ({ api }: Computer, id: string) => api.houseCheckOut(id, 'text'),
  openAll: ({ api }: Computer, id: string) => api.houseOpenBook(id),
  refresh: ({ api }: Computer, id: string) => api.houseOpen(id),
  saveVersion: ({ api }: Computer, id: string) => api.houseSaveVersion(id, ''),
  checkIn: ({ open }: Computer) => open().houseCheckIn('text', ''),
  returnBook: ({ api }: Computer, id: string) => api.houseReturnBook(id, true, '', false),
  letGo: ({ open }: Computer) => open().houseLetGo('text'),
}
type Step = keyof typeof STEPS | 'takeBack'

const moves = fc.record({
  // Mostly whoever thinks that they hold the text, since the others can do so little.
  who: fc.constantFrom(0, 1, 2, 'holder', 'holder', 'holder', 'holder'),
  step: fc.constantFrom<Step>(...(Object.keys(STEPS) as Step[]), 'checkOut', 'checkIn', 'saveVersion', 'takeBack'),
  breaks: fc.option(fc.tuple(fc.constantFrom(1, 2, 2, 3, 3, 3, 4, 5, 6), fc.constantFrom('before', 'after')), {
    freq: 2,
  }),
  /** Else other things happen first. */
  repeats: fc.boolean(),
  typesMeanwhile: fc.boolean(),
  page: fc.constantFrom(...PAGES),
})

const checkoutOf = ({ host }: Computer) => host.book.current().house?.held.text ?? ''

/** The sentences in the pages below a folder: those of the books themselves, or of their History too. */
function sentencesBelow(folder: string, withHistory: boolean): string[] {
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter(
    (file) => file.endsWith('.md') && (!file.includes('.kvlettrow') || (withHistory && file.includes('snapshots'))),
  )
  return files.flatMap((file) => readFileSync(join(folder, file), 'utf8').match(SENTENCE) ?? [])
}

test.each([1, 2, 3])('no sentence is lost and no step gets stuck (seed %i)', { timeout: 120_000 }, async (seed) => {
  const { house, backend, maya, id, savedText } = await importedBook()
  const people = [maya, await computerOf(house, EDITOR), await computerOf(house, PUBLISHER)]
  for (const { api } of people) await api.houseOpen(id)
  const written: { sentence: string; by: Computer; checkout: string; mayBeThrownAway?: true }[] = []
  let typed = 0

  async function type(by: Computer, page: string): Promise<void> {
    const [book, checkout, sentence] = [by.open(), checkoutOf(by), `[${++typed}]`]
    const text = await by.api.readChapter(page)
    const result = await book.saveChapter(page, `${text} ${sentence}`).catch((failure) => {
      expect(errorText(failure)).toBe(notHeld('text'))
    })
    if (result?.ok) written.push({ sentence, by, checkout })
  }

  for (const { who, step, breaks, repeats, typesMeanwhile, page } of fc.sample(moves, { seed, numRuns: 90 })) {
    const holders = people.filter(checkoutOf)
    const person = people[Number(who)] ?? holders[typed % holders.length] ?? people[typed % 3]!
    const attempt = () =>
      (step === 'takeBack' ? maya.api.houseTakeBack(id, 'text') : STEPS[step](person, id)).then(() => '', errorText)

    await type(person, page)
    const givesUp = step === 'letGo' && checkoutOf(person)
    const inCopy = givesUp ? sentencesBelow(person.folder(), false) : []
    const broken = breaks && backend.failCall(...breaks)
    let [failure] = await Promise.all([attempt(), typesMeanwhile && type(person, page)])
    broken?.cancel()
    for (const one of written) if (one.checkout === givesUp || inCopy.includes(one.sentence)) one.mayBeThrownAway = true
    if (failure === UNREACHABLE && broken?.call) failure = repeats ? await attempt() : ''
    if (failure) expect(failure, step).toMatch(FAIR_REFUSAL)

    // A copy may not have heard yet that its checkout has ended, but only one holds the open one.
    const open = house.state.checkouts.filter(({ part, how }) => part === 'text' && !how).map(({ id }) => id)
    const held = people.map(checkoutOf)
    expect([open.length <= 1, held.filter((checkout) => open.includes(checkout)).length <= 1]).toEqual([true, true])
  }

  // Everyone comes back once more, which is when work that was taken away would be overwritten.
  for (const { api } of people) await api.houseOpen(id)
  let saved: string[] = []
  for (const { version } of house.state.versions.filter(({ part }) => part === 'text')) {
    const sentences = Object.values(await savedText(version)).flatMap((text) => text.match(SENTENCE) ?? [])
    expect(sentences, `version ${version} builds on the one before`).toEqual(expect.arrayContaining(saved))
    saved = sentences
  }
  const lost = written.filter(({ sentence, by, mayBeThrownAway = false }) => {
    return !saved.includes(sentence) && !sentencesBelow(dirname(by.folder()), mayBeThrownAway).includes(sentence)
  })
  expect(lost.map(({ sentence }) => sentence)).toEqual([])
  expect(saved.length).toBeGreaterThan(5)
})
