// The author and her editor have both changed many pages of a book, in which every word can be told from every other. To
// hunt: PROPERTY_RUNS=100 PROPERTY_SEED=7, with REVIEW_RETURNS=2 for an editor who goes on in his copy and returns it again,
// and REVIEW_IN_WORD=1 for one who works in Word.

import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { type BookStory, bookStory, pagesOf, smallerStory } from '../../../test/support/bookStories'
import { wordsIn, wrongWords } from '../../../test/support/keyboardChanges'
import { PROPERTY_RUN, PROPERTY_TIMEOUT } from '../../../test/support/propertyRun'
import { startedRoot } from '../../../test/support/startedRoot'
import { tempBook } from '../../../test/support/tempBook'
import { tempFolder } from '../../../test/support/tempFolder'
import { testHost } from '../../../test/support/testHost'
import { writeWordCopy } from '../../../test/support/wordCopies'
import { updateBookJson } from '../../core/book/settings/bookJsonFile'
import { packBook } from '../../core/exchange/packBook'
import { recordSending } from '../../core/exchange/sendings'
import { cleanNumbering } from '../../shared/reviews/review'
import type { Change } from '../../shared/reviews/text/lines'
import { parsePageText } from '../editor/formats/pageText'
import { schemaFor } from '../editor/model/schema'
import { reviewFromEditedCopy } from '../editor/review/fromCopy/editedCopy'
import { suggestionItems } from '../editor/review/liveSuggestions'
import { acceptSuggestions, rejectSuggestions } from '../editor/review/suggestions'
import { exportAsWord } from '../word/wordFiles'
import { isUndecided, type ProposedChange } from './change'
import { decideAllInBook } from './decideAll'
import { openReviewFile, openWordReview } from './intake'
import { placeWaiting } from './openPage'
import { changesOfReview, reviewsOf } from './state'

const isHunting = process.env.PROPERTY_RUNS !== undefined
const { numRuns, seed } = isHunting ? PROPERTY_RUN : { numRuns: 10, seed: 1 }
const RETURNS = Number(process.env.REVIEW_RETURNS ?? 1)

/** On the real main process, without the screens. */
async function openWindow() {
  const main = await testHost({ settings: { plainFileWarningOff: true } })
  const { store, root } = startedRoot({ ...main.api, managesHouses: false })
  await root().bookSession.opening
  const notices: string[] = []
  store.subscribe(({ notice }, before) => {
    if (notice && notice !== before.notice) notices.push(notice)
  })
  const changes = () => [...reviewsOf(root()).changes.values()]

  /** From page to page, one after the other. */
  async function decideEach(isRefused: (change?: ProposedChange) => boolean): Promise<void> {
    const undecided = () => changes().filter(isUndecided)
    // What had to wait for another page may be awaited itself.
    for (let [last, left] = [Infinity, undecided().length]; left < last; [last, left] = [left, undecided().length])
      for (const file of new Set(undecided().flatMap(({ file }) => file || []))) {
        await root().selectPage(file)
        await root().pageSession.shown
        await placeWaiting(root())
        for (let [item] = suggestionItems(root().editor.state); item; [item] = suggestionItems(root().editor.state)) {
          const decide = isRefused(reviewsOf(root()).changes.get(item.id)) ? rejectSuggestions : acceptSuggestions
          decide(root().editor, [item.id])
          await root().beforeLeave()
          await placeWaiting(root())
        }
      }
  }
  return {
    notices,
    changes,
    /** Of the newest review. */
    accepted: () =>
      changesOfReview(reviewsOf(root())).flatMap(({ edit, status }) =>
        status === 'accepted' ? (edit.rebased ?? edit) : [],
      ),
    async openBook(folder: string) {
      main.shell.openAnswers.push([folder])
      await root().openFolder()
      await root().pageSession.shown
    },
    async openReview(review: object) {
      main.shell.openAnswers.push([join(tempFolder({ 'a.kvreview': JSON.stringify(review) }), 'a.kvreview')])
      await openReviewFile(root())
    },
    async exportAsWord(file: string) {
      main.shell.saveAnswers.push(file)
      const files = root().project?.chapters.map(({ file }) => file) ?? []
      await exportAsWord(root(), { files, wholeBook: true }, () => true)
    },
    async openWordFile(file: string) {
      main.shell.openAnswers.push([file])
      await openWordReview(root())
    },
    async decide(decision: BookStory['decision'], isRefused: (change?: ProposedChange) => boolean) {
      if (decision !== 'each') await decideAllInBook(root(), decision)
      // Words that stand several times on a closed page are left for her to decide there.
      if (decision !== 'rejected') await decideEach((change) => decision === 'each' && isRefused(change))
      await root().beforeLeave()
    },
  }
}
type Window = Awaited<ReturnType<typeof openWindow>>

/** The chapter in which a word stands, the sentence before it, and its own. */
function placeOf(text: string, word: string): string[] {
  let [chapter, last] = ['', '']
  for (const line of text.split('\n')) {
    if (line.startsWith('# ')) [chapter, last] = [line, line]
    for (const sentence of line.split('.').map((part) => wordsIn(part).join(' '))) {
      if (wordsIn(sentence).includes(word)) return [chapter, last, sentence]
      last = sentence || last
    }
  }
  return []
}

/** Those of the words that stand so many in a row. */
function inPhrases(text: string, words: readonly string[], least = 4): string[] {
  const phrases = text.split('\n').flatMap((line) => {
    const all = wordsIn(line)
    return all.map((_, index) => all.slice(index, index + least)).filter(({ length }) => length === least)
  })
  return [...new Set(phrases.filter((phrase) => phrase.every((word) => words.includes(word))).flat())]
}

/** The words that a notice or the letter quotes, to the ends of the paragraphs of which it shows only the beginning. */
function wordsTold(said: string, texts: string[]): Set<string> {
  const clipped = [...said.toLowerCase().matchAll(/\b([a-z]\d+)\W+(?:[a-z]\d*)?…”/g)].flatMap(([, word]) => word ?? [])
  const lines = texts.flatMap((text) => text.split('\n').map(wordsIn))
  const rests = clipped.flatMap((word) =>
    lines.flatMap((line) => (line.includes(word) ? line.slice(line.indexOf(word)) : [])),
  )
  return new Set([...wordsIn(said), ...rests])
}

interface Compared {
  /** What both had, what the author has made of it, and the editor. */
  base: string
  hers: string
  copy: string
  result: string
  letter: string
  /** Whether she has refused nothing, now or of an earlier return. */
  isAllAccepted: boolean
  /** His changes of earlier returns that had no place. */
  gone: readonly Change[]
}

/** Returns what went wrong, and what would have, had the author not been told. */
function faultsIn({ notices, accepted }: Window, compared: Compared) {
  const { base, hers, copy, result, letter, isAllAccepted } = compared
  const made = accepted()
  const { lost, unread, doubled: all } = wrongWords({ ...compared, made })
  // One or two words that she has cut, and that he has put elsewhere, might as well be new ones of his.
  const timesIn = (text: string, word: string) => wordsIn(text).filter((one) => one === word).length
  const isBack = (word: string) => [base, hers, copy].some((text) => timesIn(text, word) >= timesIn(result, word))
  const known = inPhrases(copy, all, 3)
  const doubled = all.filter((word) => !isBack(word) || known.includes(word))
  const [toDo = ''] = /^## (Changes that could not|To do by hand|Pages not added)[\s\S]*/m.exec(letter) ?? []
  const said = [toDo, ...notices].join('\n')
  const told = wordsTold(said, [base, hers, copy])
  const before = new Set(wordsIn(base))
  const own = new Set(wordsIn(hers))

  // A few words that one sentence loses and another gets are a correction of each, and may be decided otherwise.
  const inSight = (words: string[]) => (isAllAccepted ? words : inPhrases(hers, words))
  const broughtTogether = (words: string[]) =>
    copy.split(/[.\n]/).flatMap((sentence) => {
      const brought = wordsIn(sentence).filter((word) => words.includes(word))
      return isAllAccepted || brought.length > 3 ? brought : []
    })
  /** She had refused to lose them, and then let go the whole passage. */
  const isLetGo = (word: string) => !before.has(word) && made.some(({ find }) => wordsIn(find).includes(word))
  const isRefused = (word: string) => word.startsWith('e') && before.has(word) && !own.has(word)
  /** On another page or in another sentence than before, it is a new suggestion, but not on a page that is new itself. */
  const isOfferedAnew = (word: string) => {
    const [chapter = '', ...place] = placeOf(copy, word)
    return base.includes(`${chapter}\n`) && `${[chapter, ...place]}` !== `${placeOf(base, word)}`
  }
  const found: [string, string[], (word: string) => boolean][] = [
    ['lost', inSight(lost.filter((word) => !isLetGo(word))), () => /on neither page/.test(said)],
    ['doubled', inSight(broughtTogether(doubled.filter((word) => !isRefused(word)))), () => /stand twice/.test(said)],
    ['refused, and back', doubled.filter(isRefused), isOfferedAnew],
    ['to be read nowhere', unread, () => false],
  ]
  const say = (isTold: boolean) =>
    found.flatMap(([what, words, isKnown]) => {
      const these = words.filter((word) => (told.has(word) || isKnown(word)) === isTold)
      return these.length > 0 ? `${what}: ${these.join(' ')}` : []
    })
  return { faults: say(false), told: say(true) }
}

/** Whatever the order of the pages, and without the empty lines and spaces that a change may leave. */
function wordsByPage(text: string): string {
  const wordsOf = (line: string) => (line.startsWith('#') ? line : wordsIn(line).join(' ')) || []
  const pages = text.split(/^(?=# )/m).map((page) => page.split('\n').flatMap(wordsOf).join('\n'))
  return pages.sort().join('\n')
}

/** With its line, but not with an empty one of the author's behind it. */
const NOTES = { markdown: /<!--[^>]*-->\n{0,2}/g, classic: /<!--[^>]*-->\n?/g }

interface Outcome {
  faults: string[]
  told: string[]
  /** For who reads of a failure. */
  about: Record<string, unknown>
}

async function played(window: Window, story: BookStory, inWord: boolean): Promise<Outcome> {
  const { format, copies, refused } = story
  const [sent, own] = [pagesOf(story.base, format), pagesOf(story.hers, format)]
  const orderOf = (pages: object) => Object.keys(pages).map((file) => file.replace('Chapters/', ''))
  const book = await tempBook(sent, { format, order: orderOf(sent) })
  const pack = await packBook(book.project)
  await recordSending(book.root, pack)
  const [exported, returned] = ['Out', 'Back'].map((name) => join(tempFolder(), `${name}.docx`)) as [string, string]
  if (inWord) {
    await window.openBook((await tempBook(sent, { format, order: orderOf(sent) })).root)
    await window.exportAsWord(exported)
  }
  book.write(own)
  await updateBookJson(book.root, (json) => ({ ...json, order: orderOf(own) }))
  await window.openBook(book.root)
  const readAll = (folder: string) => {
    const path = join(book.root, folder)
    return existsSync(path) ? readdirSync(path).map((name) => book.read(`${folder}/${name}`)) : []
  }
  const read = (folder: string) => readAll(folder).map((text) => text.replace(NOTES[format], '').trimEnd())

  function reviewOf(copy: string, index: number) {
    const now = pagesOf(copy, format)
    const numbering = cleanNumbering(book.project.style)
    const order = Object.keys(sent)
    const pages = Object.fromEntries(order.map((file) => [file, file]))
    const draft = reviewFromEditedCopy({
      format,
      chapters: Object.keys(now).map((file) => ({ file, name: file.slice(9, -3), kind: 'chapter' })),
      notes: [],
      base: sent,
      now,
      structure: { arrived: { order, unnumbered: [], numbering, pages }, numbering },
    })
    const returnedAt = new Date(2026, 2, 7, 9, index).getTime()
    return { format: 2, handoffId: pack.handoff.id, bookVersion: 1, editor: 'Hugh', returnedAt, ...draft }
  }

  const isRefused = (change?: ProposedChange) =>
    Number(/\d+/.exec(`${change?.edit.find} ${change?.edit.replace}`)?.[0] ?? 0) % 3 === refused
  const keyOf = ({ edit: { page, find, replace } }: ProposedChange) => JSON.stringify([page, find, replace])
  const outcome: Outcome = { faults: [], told: [], about: {} }
  let base = story.base
  for (const [index, copy] of copies.entries()) {
    const isLast = index === copies.length - 1
    const decision = copies.length === 1 ? story.decision : isLast ? 'accepted' : 'each'
    const name = `${decision}${copies.length > 1 ? ` (return ${index + 1})` : ''}`
    const fault = (...said: string[]) => outcome.faults.push(...said.map((what) => `${name}: ${what}`))
    const [before, letters] = [read('Chapters'), read('Production Notes')]
    const hers = before.join('\n')
    const docs = Object.values(pagesOf(copy, format)).map((text) => parsePageText(text, format, schemaFor(format)))
    const remarks = inWord ? await writeWordCopy(exported, returned, docs) : []
    const review = reviewOf(copy, index)
    const gone = window.changes().flatMap(({ edit, status }) => (status === 'gone' ? edit : []))
    const open = () => (inWord ? window.openWordFile(returned) : window.openReview(review))
    window.notices.length = 0
    await open()
    await window.decide(decision, isRefused)

    // What she is told of a paragraph that she has kept comes a little later.
    if (decision === 'each') await pause(200)
    const after = read('Chapters')
    const result = after.join('\n')
    const letter = read('Production Notes')
      .filter((text) => !letters.includes(text))
      .join('\n')
    const isAllAccepted = decision === 'accepted' && index === 0
    const { faults, told } = faultsIn(window, { base, hers, copy, result, letter, isAllAccepted, gone })
    fault(...faults)
    outcome.told.push(...told)
    if (decision === 'rejected' && before.some((text) => !after.includes(text))) fault('a page of hers is another')
    const isAlone = wordsByPage(hers) === wordsByPage(base)
    if (isAlone && decision === 'accepted' && wordsByPage(result) !== wordsByPage(copy) && !/^## To do/m.test(letter))
      fault('not as he has it, though she had changed nothing')
    const notices = [...window.notices]
    const decided = new Map(window.changes().map((change) => [keyOf(change), change.status]))
    const changes = window
      .changes()
      .map(({ edit, file, status }) => [status, file, edit.find, edit.replace, edit.rebased])
    outcome.about = {
      ...outcome.about,
      [`result ${index + 1}`]: result,
      [`more ${index + 1}`]: { notices, letter, changes },
    }

    await open()
    const notes =
      readAll('Chapters')
        .join()
        .match(/(?<=Why )c\d+/g) ?? []
    const [, ...toDo] = readAll('Production Notes').join().split('## To do')
    const timesNoted = (word: string) => notes.filter((one) => one === word).length
    const wrong = remarks.filter(
      (word) => timesNoted(word) !== 1 && (timesNoted(word) > 1 || !toDo.join().includes(word)),
    )
    if (wrong.length > 0) fault(`remarks: ${wrong.join(' ')}`)
    const isSettled = (status?: string) => status === 'accepted' || status === 'rejected'
    if (window.changes().some((change) => isUndecided(change) && isSettled(decided.get(keyOf(change)))))
      fault('what was decided is offered again')
    // What had no place in her words may have one once she has accepted the rest.
    if (isLast && [...decided.values()].every(isSettled) && !/could not find those words/.test(letter)) {
      await window.decide('accepted', isRefused)
      if (read('Chapters').join('\n') !== result) fault('opened again, it changes the book')
    }
    base = copy
  }
  return outcome
}

function storySaid({ base, hers, copies, ...how }: BookStory, { faults, told, about }: Outcome): string {
  const texts = {
    base,
    hers,
    ...Object.fromEntries(copies.map((copy, index) => [`copy ${index + 1}`, copy])),
    ...about,
  }
  const shown = Object.entries(texts).map(([name, text]) =>
    typeof text === 'string' ? `--- ${name}\n${text.replace(/\n+/g, '\n').trim()}` : JSON.stringify(text, null, 1),
  )
  return [
    JSON.stringify(how),
    ...faults.map((one) => `FAULT ${one}`),
    ...told.map((one) => `told ${one}`),
    ...shown,
  ].join('\n')
}

const PROGRAMS = ['his own copy', 'Word'].filter(
  (name) => !isHunting || (name === 'Word') === !!process.env.REVIEW_IN_WORD,
)

test.each(PROGRAMS)(
  'in a book that both have changed, the editor in %s, no word is lost or doubled untold, and what was decided stays so',
  async (program) => {
    const inWord = program === 'Word'
    const books = inWord && !isHunting ? 4 : numRuns
    const window = await openWindow()
    const failed: string[] = []
    let [pages, told] = [0, 0]
    for (let own = seed; own < seed + books; own++) {
      const story = bookStory(own, RETURNS)
      // A Word file without changes is refused.
      if (inWord && story.copies.includes(story.base)) continue
      const outcome = await played(window, story, inWord)
      pages += Object.keys(pagesOf(story.base, story.format)).length
      if (outcome.told.length > 0) told++
      const [fault] = outcome.faults
      if (fault) {
        const kind = fault.replace(/: [a-z]\d.*/, '')
        const isSame = async (story: BookStory) =>
          (await played(window, story, inWord)).faults.some((one) => one.startsWith(kind))
        const small = isHunting ? await smallerStory(story, isSame) : story
        failed.push(`seed ${own}, at first ${fault}\n${storySaid(small, await played(window, small, inWord))}`)
      }
      if (isHunting && fault) console.log(failed.at(-1))
      if (isHunting) console.log(`${own - seed + 1} books, ${pages} pages: ${failed.length} failed, ${told} told`)
    }
    expect(failed.join('\n\n')).toBe('')
  },
  PROPERTY_TIMEOUT + numRuns * 10_000,
)
