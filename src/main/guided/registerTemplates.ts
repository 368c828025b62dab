/*
 * Answers the main window's requests to list templates, check a book name, start a book from a
 * template and publish one. Templates come from a backend when there is one, and what was fetched
 * goes into the cache, which stands in when the server cannot be asked. Starting a book runs in a
 * fixed order: template, name, pack, unpacking, then opening. Publishing goes through a queue, one
 * at a time.
 */
import { startedBooks, unpackTemplate } from '../../core/guided/templatePack'
import { takenNameProblem } from '../../core/shelf/bookPlace'
import { UNREACHABLE } from '../../shared/account/accountError'
import { refuse } from '../../shared/errors'
import { MAX_EXCHANGE_BYTES, safeFileName } from '../../shared/exchange/pack'
import {
  type BookTemplate,
  cleanTemplate,
  cleanTemplateDraft,
  cleanTemplates,
  NO_TEMPLATE_SERVER,
  NOT_THE_HOUSE,
  TEMPLATE_LIMITS,
  type TemplateList,
} from '../../shared/guided/templates'
import { isUuid } from '../../shared/ids'
import { makeQueue } from '../../shared/queue'
import { asText, paragraphsAsLine } from '../../shared/values'
import { answerWithin, withTime } from '../answerWithin'
import { newBooksFolder } from '../book/dialogs'
import { openProject } from '../book/openBook'
import type { Host } from '../host'
import { FEED_LIMIT_MS } from '../news/feed'
import { newBookPlace } from '../shelf/listing'
import { developmentTemplates } from './developmentTemplates'
import { makeTemplatePublisher } from './publishTemplate'
import { hostedTemplates } from './templateBackend'
import { templateCache } from './templateCache'

/**
 * In milliseconds, and applied separately to each cover and to the lookup of one template. The
 * download of a pack in `templateFile` is not held to it.
 */
const FETCH_LIMIT_MS = 8000

const asTitle = (name: unknown) => paragraphsAsLine(name, TEMPLATE_LIMITS.title)

export function registerTemplates(host: Host): void {
  const { env, account, settings } = host
  const cache = templateCache(env.dataFolder)
  const hosted = env.accountsOn ? hostedTemplates(account) : undefined
  const backend = account.fakeAccount() ? developmentTemplates(host) : hosted
  // Refuses only when called, so registering works without a backend and `templateList` can still
  // answer from the cache.
  const server = () => backend ?? refuse(NO_TEMPLATE_SERVER)
  const started = async () => startedBooks((await settings.get()).shelf)
  /** Two publishings at once would take the same version. */
  const oneAtATime = makeQueue()
  const publish = makeTemplatePublisher()

  function withCovers(templates: BookTemplate[], mayFetch: boolean): Promise<BookTemplate[]> {
    const download = mayFetch ? (path: string) => answerWithin(FETCH_LIMIT_MS, server().download(path)) : undefined
    return Promise.all(templates.map(async (item) => ({ ...item, cover: await cache.cover(item.coverPath, download) })))
  }

  async function templateList(): Promise<Omit<TemplateList, 'started'>> {
    // False both when signed out and when there is no backend. `rows` then stays undefined and the
    // cache answers, with `offline` false because nobody tried the server.
    const asked = (await backend?.signedIn()) === true
    const [rows, house = false] = asked
      ? await Promise.all([
          answerWithin(FEED_LIMIT_MS, server().list()),
          answerWithin(FEED_LIMIT_MS, server().isHouse()),
        ])
      : []
    // Tests for missing rows, not for none: an empty array from the server is a real answer and
    // replaces the cached list.
    if (!rows) {
      const { items, at } = await cache.list()
      return { items: await withCovers(items, false), at, offline: asked, house }
    }
    const at = Date.now()
    // Kept as the server sent them. `cache.list` cleans them on each reading, just as the return
    // below does.
    await cache.keepList(rows, at)
    return { items: await withCovers(cleanTemplates(rows), true), at, offline: false, house }
  }

  async function nameProblem(name: string, templateTitle = ''): Promise<string> {
    if (!name) return 'Give your book a name.'
    // Ignores case, and passes the title through the same `asTitle` as the typed name, so “my
    // garden” is refused for a template called “My Garden”.
    if (name.toLowerCase() === asTitle(templateTitle).toLowerCase())
      return `Give it a name of your own, not the template’s (“${templateTitle}”).`
    return takenNameProblem(await newBookPlace(host), name, safeFileName(name))
  }

  const cachedTemplate = async (id: unknown) => (await cache.list()).items.find((item) => item.id === id)

  /** Offline, a template whose pack is cached will do. */
  async function offeredTemplate(id: string): Promise<BookTemplate | undefined> {
    try {
      // `server()` is inside the `try`, so having no backend also leads to the cached template.
      return cleanTemplate(await withTime(FETCH_LIMIT_MS, server().get(id), UNREACHABLE))
    } catch (failure) {
      const cached = await cachedTemplate(id)
      if (cached?.active && (await cache.pack(cached))) return cached
      // The server's own failure is passed on, since a cached row without its pack could not be
      // started.
      throw failure
    }
  }

  async function templateFile(template: BookTemplate): Promise<Buffer> {
    if (!template.filePath) refuse('This template’s file is not where the server says. Ask Pellow Press about it.')
    const cached = await cache.pack(template)
    const bytes = cached ?? (await server().download(template.filePath))
    // Checked before `keepPack`, so a pack that is too large is never written to the cache.
    if (bytes.length > MAX_EXCHANGE_BYTES) refuse('This template is larger than a book file may be.')
    if (!cached) await cache.keepPack(template, bytes)
    return bytes
  }

  host.handle('templatesList', async () => ({ ...(await templateList()), started: await started() }))

  // Looks up the title in the cached list alone, to answer without asking the server for the
  // template. An id that is not there leaves only the other name checks; `templatesStart` checks
  // again with the title it was given.
  host.handle('templatesNameCheck', async (name, id) => nameProblem(asTitle(name), (await cachedTemplate(id))?.title))

  host.handle('templatesStart', async (id, typed) => {
    if (!isUuid(id)) refuse('That is not a template the server knows.')
    const template = await offeredTemplate(id)
    if (!template?.active) refuse('This template is no longer offered. Refresh the Guided tab to see what is.')
    const name = asTitle(typed)
    // Before the pack is fetched, so that a bad name costs no download and leaves no folder
    // behind.
    const problem = await nameProblem(name, template.title)
    if (problem) refuse(problem)
    const bytes = await templateFile(template)
    const { name: author } = await account.currentProfile()
    const folder = await unpackTemplate(bytes, await newBooksFolder(host), template, author, name)
    // Counted first: once the book is open, the window must learn of it at once.
    const others = (await started()).filter((book) => book.templateId === id && book.folder !== folder)
    // With two earlier books from this template on the shelf, `copies` is 3. The new folder was
    // filtered out above, so it counts once whether or not the shelf lists it already.
    return { project: await openProject(host, folder), title: template.title, copies: others.length + 1 }
  })

  host.handle('templatesPublish', (request, retryKey) => {
    // Taken now: another book may be opened while the backend is asked.
    const project = host.book.get()
    return oneAtATime(async () => {
      // Asked inside the queue, so the answer is current when this publishing gets its turn, not
      // when it was requested.
      if ((await host.accountStatus()).kind !== 'publisher' || !(await server().isHouse())) refuse(NOT_THE_HOUSE)
      const draft = cleanTemplateDraft(request)
      if (!draft.title) refuse('Give the template a title.')
      const published = publish(server(), project ?? refuse('No book folder is open.'), draft, asText(retryKey))
      // Gets the promise while the work is still running, so that closing the window can wait for
      // it.
      const row = await host.onItsWay(`“${draft.title}”`, published)
      return { templateId: row.id, version: row.version, title: row.title }
    })
  })
}
