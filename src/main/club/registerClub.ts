/*
 * Lists the club's monthly prompts and puts the author's answers in a journal for each year. A
 * list comes from the server and is cached on disk, and the cache answers when the server does
 * not. The last list also decides which links may open and which months can be answered. An answer
 * is found or made first, and only then is its journal shown in the window.
 */
import { join } from 'node:path'
import { loadProject } from '../../core/book/loadProject'
import { createPage } from '../../core/book/pages/pageOperations'
import { readCache, writeCache } from '../../core/files/cacheFile'
import { clubJournalFolder } from '../../core/shelf/journals'
import { BOOK_FORMATS, type BookFormat } from '../../shared/book/formats'
import type { PlacedPage } from '../../shared/channels/book'
import { type ClubPrompt, cleanPrompts, entryName, isEntryFor, MAX_PROMPTS } from '../../shared/club/prompts'
import { refuse } from '../../shared/errors'
import { makeQueue } from '../../shared/queue'
import { asRecord, isNumber } from '../../shared/values'
import { answerWithin } from '../answerWithin'
import { openProject } from '../book/openBook'
import type { Host } from '../host'
import { FEED_LIMIT_MS } from '../news/feed'
import { developmentPrompts } from './developmentClub'

const COLUMNS = 'id,month,woman,work,year_published,reading_url,prompt,about,meeting,meeting_url'
const MAX_PAGE_LENGTH = 20_000

/**
 * A failed query has null data, which the caller treats as being offline.
 */
async function readRows({ account }: Host): Promise<unknown> {
  const table = (await account.server()).from('club_prompts')
  return (await table.select(COLUMNS).order('month', { ascending: false }).limit(MAX_PROMPTS).retry(false)).data
}

async function clubPrompts(host: Host) {
  const { env } = host
  if (env.switches.MRVA_CLUB_FAKE === '1')
    return { prompts: cleanPrompts(developmentPrompts(env)), at: Date.now(), offline: false }
  if (!env.accountsOn) return { prompts: [], at: null, offline: false }

  const path = join(env.dataFolder, 'club.json')
  const rows = await answerWithin(FEED_LIMIT_MS, readRows(host))
  // An empty array still counts as an answer, so it replaces the cache.
  if (rows) {
    const list = { prompts: cleanPrompts(rows), at: Date.now() }
    await writeCache(path, JSON.stringify(list))
    return { ...list, offline: false }
  }
  const { prompts, at } = asRecord(await readCache(path))
  // Without a time there is no usable cache. The cached prompts are cleaned again, as the file may
  // have changed and months are judged by today's date.
  return isNumber(at) ? { prompts: cleanPrompts(prompts), at, offline: true } : { prompts: [], at: null, offline: true }
}

/** The entry that answers the prompt in its year's club journal. It is made when there is none. */
async function answerEntry(prompt: ClubPrompt, page: Record<BookFormat, string>): Promise<PlacedPage> {
  // The journal is loaded afresh each time, so an entry made by the request before is seen.
  const project = await loadProject(await clubJournalFolder(prompt.month))
  const entry = project.journal.find(({ name }) => isEntryFor(name, prompt))
  if (entry) return { project, file: entry.file }
  return createPage(project, {
    section: 'journal',
    kind: 'chapter',
    name: entryName(prompt),
    text: page[project.format],
  })
}

export function registerClub(host: Host): void {
  /** The window can answer and open only what it was shown. */
  let listed: ClubPrompt[] = []
  /** Or two requests at once would make two entries. */
  const oneAtATime = makeQueue()

  async function list() {
    const answer = await clubPrompts(host)
    listed = answer.prompts
    return answer
  }

  host.handle('clubPrompts', list)

  host.on('openClubLink', (link) => {
    // A prompt without a link holds an empty one, which an empty request would otherwise match.
    if (link && listed.some(({ readingUrl, meetingUrl }) => link === readingUrl || link === meetingUrl))
      void host.openInBrowser(link, host.window.get())
  })

  host.handle('clubAnswer', async (id, page) => {
    // The page may answer a month before it has asked for the list.
    if (listed.length === 0) await list()
    const prompt =
      listed.find((prompt) => prompt.id === id) ??
      refuse('That month’s prompt is not available. Check your internet connection and try again.')
    // The journal's format is not known until it is loaded, so the page sends a text for every
    // format, and all are checked before anything is written.
    const texts = BOOK_FORMATS.map((format) => asRecord(page)[format])
    if (!texts.every((text) => typeof text === 'string' && text.length <= MAX_PAGE_LENGTH)) refuse('Invalid page')
    // The journal opens last, so that a failure leaves the window and the main process on the same book.
    const { project, file } = await oneAtATime(() => answerEntry(prompt, page))
    // A journal that is already open takes in the new entry without being opened again.
    const isOpen = host.book.get()?.folder === project.folder
    return { project: isOpen ? host.book.adoptIfCurrent(project) : await openProject(host, project.folder), file }
  })
}
