// A house copy may only be changed in the parts that it holds, and not at all while it is checked in or refreshed.

import { cleanMeta } from '../../shared/book/details/cleanMeta'
import { isWorkingName } from '../../shared/book/names'
import type { ProjectRecord } from '../../shared/book/project'
import { numbersOn } from '../../shared/bookStyle/chapterNumbers'
import { type BookChanges, channelOf } from '../../shared/channels/api'
import type { MainChannels } from '../../shared/channels/mainWindow'
import { isInJournal, isPrivateFile } from '../../shared/exchange/pack'
import { houseGuard } from '../../shared/house/houseCopy'
import { COVER_META, type HousePart } from '../../shared/house/vocabulary'
import { makeQueue, type Queue } from '../../shared/queue'
import { asRecord, asText } from '../../shared/values'
import type { CurrentBook } from '../book/currentBook'
import type { Guard } from '../channels'

type Requests = MainChannels['requests']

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
const PART_OF: Record<BookChanges<MainChannels>, Rule> & Partial<Record<keyof Requests, Rule>> = {
  saveChapter: textUnlessPrivate,
  restoreSnapshot: textUnlessPrivate,
  deleteChapter: textUnlessPrivate,
  setPageStatus: textUnlessPrivate,
  setPageStatuses: ([statuses], { folders }) =>
    Object.keys(asRecord(statuses)).every((file) => isPrivateFile(folders, file)) ? [] : ['text'],
  createPage: ([page]) => (asRecord(page).section === 'journal' ? [] : ['text']),
  // Under a name without the underscore, a working page would become one of the book's.
  renameChapter: ([file, name], { folders }) =>
    isInJournal(folders, asText(file)) || (isPrivateFile(folders, asText(file)) && isWorkingName(asText(name)))
      ? []
      : ['text'],
  reorderChapters: 'text',
  movePage: 'text',
  setPageKind: 'text',
  setPageStart: 'text',
  setPageSide: 'text',
  setPageSpaced: 'text',
  setPageLeftOut: 'text',
  setPageNumbered: 'text',
  renumberChapters: 'text',
  titleUntitledChapters: 'text',
  // It switches the style's numbers on. Without that, the next version would have no chapter numbers at all.
  autoNumberChapters: (_, { style }) => (numbersOn(style) ? ['text'] : ['text', 'look']),
  setFormat: 'text',
  adoptPartFolders: 'text',
  declinePartFolders: 'text',
  prepareApply: 'text',
  reviewAddPage: 'text',
  openReview: 'text',
  openWordReview: 'text',
  exchangeOpenReview: 'text',

  importImage: byTarget,
  importMarkPicture: byTarget,
  savePagePicture: ([, , , where]) => [where === 'cover' ? 'cover' : 'text'],

  setPageSetup: 'look',
  setBookSettings: 'look',

  setBookMeta: ([meta], project) => metaParts(project.meta, meta),
  setBookSeries: detailsOfFolder,
  setBookAuthorName: detailsOfFolder,

  houseMark: 'cover',
  importCoverFile: 'cover',
  coverSave: 'cover',
  coverUnlock: 'cover',
  coverRestore: 'cover',
  coverTemplate: 'cover',
  coverUseSeriesLook: 'cover',
  coverImage: 'cover',
  coverPdfPicture: 'cover',

  houseCheckIn: 'locks',
  houseLetGo: 'locks',

  // These read the book, or change only what stays on this computer.
  rememberPage: free,
  keepCopy: free,
  setChallenge: free,
  discardCoverImport: free,
  coverKeepCopy: free,
  coverSaveSeriesLook: free,
  coverMake: free,
  dismissDetailsSuggested: free,
  checkTranslationPage: free,
  reviewOutcomes: free,
  reviewRebased: free,
  reviewFollowed: free,
  reviewRemarksDue: free,
  reviewNotesMade: free,
  changedSeen: free,
  authorChangesSeen: free,
  saveReview: free,
  sendToEditor: free,
  sendToAuthorFile: free,
  exchangeInvite: free,
  exchangeSend: free,
  exchangeSendToAuthor: free,
  exchangeReturn: free,
  houseReturn: free,
  templatesPublish: free,
  reviewRequestSend: free,
  // These refuse by themselves.
  setBookNamed: free,
  renameBookFolder: free,
  houseOpenSuggestion: free,
  // A reload from the middle of a check-in could replace the record that says what is held.
  refreshProject: free,
}

const RULES = new Map(Object.entries(PART_OF).map(([method, rule]) => [channelOf(method), rule]))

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
