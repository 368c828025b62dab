// A house copy may only be changed in the parts that it holds, and not at all while it is checked in or refreshed.

import { cleanMeta } from '../../shared/book/details/cleanMeta'
import { isWorkingName } from '../../shared/book/names'
import type { ProjectRecord } from '../../shared/book/project'
import { numbersOn } from '../../shared/bookStyle/chapterNumbers'
import type { BookChange } from '../../shared/channels/kinds'
import type { MainChannels } from '../../shared/channels/mainWindow'
import { isInJournal, isPrivateFile } from '../../shared/exchange/pack'
import { houseGuard } from '../../shared/house/houseCopy'
import { COVER_META, type HousePart } from '../../shared/house/vocabulary'
import { makeQueue, type Queue } from '../../shared/queue'
import { asRecord, asText } from '../../shared/values'
import type { CurrentBook } from '../book/currentBook'
import type { Guard } from '../channels'

type Requests = MainChannels['requests']
type BookChanges = { [Name in keyof Requests]: Requests[Name] extends BookChange ? Name : never }[keyof Requests]

/** The parts that a request changes. `locks` is for a handler that takes `lockCopies` itself. */
type Rule = HousePart | 'locks' | ((args: unknown[], project: ProjectRecord) => HousePart[])

const free: Rule = () => []
const textUnlessPrivate: Rule = ([file], { folders }) => (isPrivateFile(folders, asText(file)) ? [] : ['text'])
const byTarget: Rule = ([target]) => [target === 'cover' ? 'cover' : 'text']
const detailsOfFolder: Rule = ([folder], project) => (folder === project.folder ? ['details'] : [])

/** Compares what would be stored, so a field that is left out counts as cleared. */
function metaParts(before: unknown, after: unknown): HousePart[] {
  const was = asRecord(cleanMeta(before))
  const now = asRecord(cleanMeta(after))
  const changed = Object.keys(now).filter((key) => JSON.stringify(was[key]) !== JSON.stringify(now[key]))
  return [...new Set(changed.map((key) => (COVER_META.includes(key) ? 'cover' : 'details')))]
}

/** The compiler asks for a line for every `bookChange`. */
const PART_OF: Record<BookChanges, Rule> & Partial<Record<keyof Requests, Rule>> = {
  'save-chapter': textUnlessPrivate,
  'restore-snapshot': textUnlessPrivate,
  'delete-chapter': textUnlessPrivate,
  'set-page-status': textUnlessPrivate,
  'set-page-statuses': ([statuses], { folders }) =>
    Object.keys(asRecord(statuses)).every((file) => isPrivateFile(folders, file)) ? [] : ['text'],
  'create-page': ([page]) => (asRecord(page).section === 'journal' ? [] : ['text']),
  // Under a name without the underscore, a working page would become one of the book's.
  'rename-chapter': ([file, name], { folders }) =>
    isInJournal(folders, asText(file)) || (isPrivateFile(folders, asText(file)) && isWorkingName(asText(name)))
      ? []
      : ['text'],
  'reorder-chapters': 'text',
  'move-page': 'text',
  'set-page-kind': 'text',
  'set-page-start': 'text',
  'set-page-side': 'text',
  'set-page-spaced': 'text',
  'set-page-left-out': 'text',
  'set-page-numbered': 'text',
  'renumber-chapters': 'text',
  'title-untitled-chapters': 'text',
  // It switches the style's numbers on. Without that, the next version would have no chapter numbers at all.
  'auto-number-chapters': (_, { style }) => (numbersOn(style) ? ['text'] : ['text', 'look']),
  'set-format': 'text',
  'adopt-part-folders': 'text',
  'decline-part-folders': 'text',
  'prepare-apply': 'text',
  'review-add-page': 'text',
  'open-review': 'text',
  'open-word-review': 'text',
  'exchange-open-review': 'text',

  'import-image': byTarget,
  'import-mark-picture': byTarget,
  'save-page-picture': ([, , , where]) => [where === 'cover' ? 'cover' : 'text'],

  'set-page-setup': 'look',
  'set-book-settings': 'look',

  'set-book-meta': ([meta], project) => metaParts(project.meta, meta),
  'set-book-series': detailsOfFolder,
  'set-book-author-name': detailsOfFolder,

  'house-mark': 'cover',
  'import-cover-file': 'cover',
  'cover-save': 'cover',
  'cover-unlock': 'cover',
  'cover-restore': 'cover',
  'cover-template': 'cover',
  'cover-use-series-look': 'cover',
  'cover-image': 'cover',
  'cover-pdf-picture': 'cover',

  'house-check-in': 'locks',
  'house-let-go': 'locks',

  // These read the book, or change only what stays on this computer.
  'remember-page': free,
  'keep-copy': free,
  'set-challenge': free,
  'discard-cover-import': free,
  'cover-keep-copy': free,
  'cover-save-series-look': free,
  'cover-make': free,
  'details-suggested-dismiss': free,
  'translation-check': free,
  'review-outcomes': free,
  'changed-seen': free,
  'author-changes-seen': free,
  'save-review': free,
  'send-to-editor': free,
  'send-to-author-file': free,
  'exchange-invite': free,
  'exchange-send': free,
  'exchange-send-to-author': free,
  'exchange-return': free,
  'house-return': free,
  'templates-publish': free,
  'review-request-send': free,
  // These refuse by themselves.
  'set-book-named': free,
  'rename-book-folder': free,
  'house-open-suggestion': free,
  // A reload from the middle of a check-in could replace the record that says what is held.
  'refresh-project': free,
}

const RULES = new Map<string, Rule>(Object.entries(PART_OF))

/** `guard` is for the main window's channels. */
export function makeGuard(book: CurrentBook): { guard: Guard; lockCopies: Queue } {
  const queue = makeQueue()
  let queued = 0
  /** The requests on a house copy that have passed the guard and not ended yet. */
  const running = new Set<Promise<unknown>>()

  function inLine<T>(work: () => T | Promise<T>): Promise<T> {
    queued++
    return queue(work).finally(() => queued--)
  }

  // No await between the checks and the handler: another book could open in the gap.
  const admit: Guard = ({ channel, args, folder }, handler) => {
    if (folder !== undefined) book.assertOpen(folder)
    const project = book.get()
    const rule = RULES.get(channel)
    if (!project?.house || !rule || rule === 'locks') return handler()
    for (const part of typeof rule === 'string' ? [rule] : rule(args, project)) houseGuard(project, part)
    const answer = Promise.resolve(handler())
    running.add(answer)
    return answer.finally(() => running.delete(answer))
  }

  return {
    guard(request, handler) {
      const project = book.get()
      // No book is open for a moment while a copy is set aside.
      const waits = queued > 0 && RULES.has(request.channel) && (!project || project.house)
      if (!waits) return admit(request, handler)
      // In a box, so that the queue moves on as soon as the handler has started.
      return inLine(() => ({ answer: admit(request, handler) })).then(({ answer }) => answer)
    },
    lockCopies: (work) => inLine(() => Promise.allSettled(running).then(work)),
  }
}
