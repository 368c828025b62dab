/*
 * Registers the channels by which an author asks for editing of the open book, and follows,
 * accepts and pays for it. Each handler checks the account, cleans what came from the window or
 * the server, and passes the rest to one backend. `reviewBookState` tells in advance whether a
 * request is possible and why not, and `reviewRequestSend` repeats the local checks, since the
 * book or the account may have changed in between.
 */
import { bookWords } from '../../core/book/bookWords'
import { bookId } from '../../core/book/settings/bookSettings'
import { type ProjectRecord, titleOf } from '../../shared/book/project'
import { dayString } from '../../shared/days'
import { refuse } from '../../shared/errors'
import { cleanUuid } from '../../shared/ids'
import { cleanRequestAsk, cleanRequests, cleanServices, servicesForApp } from '../../shared/orders/editingRequests'
import { asRecord, isWhole, keyOf } from '../../shared/values'
import { answerWithin } from '../answerWithin'
import type { Host } from '../host'
import { developmentEditing } from './developmentEditing'
import { hostedEditing } from './editingBackend'

const STANDING_LIMIT_MS = 6000
const SIGN_IN_FIRST = 'Sign in first (Folvane > Account).'

/** The standings that rule a request out. */
const STANDING_SAYS = {
  house: 'is managed by a publishing house: ask the house about editing.',
  editor: 'belongs to another account, and you are its editor. Its owner can ask for editing from their copy.',
  other: 'belongs to another account. Request Editing is for a book of your own.',
}

/**
 * An empty string means that nothing known on this computer rules the book out. The server's view
 * of it is asked separately, in `standingSays`.
 */
function notForReview(book: ProjectRecord | undefined): string {
  if (!book) return 'Open the book first.'
  if (book.journalOnly) return 'A journal is yours alone: Request Editing is for a book.'
  if (book.handoff) return 'This is a copy sent to you to review. Request Editing is for a book of your own.'
  return book.house ? 'This book is managed by a publishing house: ask the house about editing.' : ''
}

/**
 * A book whose words cannot be counted gives 0, so a failed count never blocks a request.
 */
const wordsOf = (book: ProjectRecord) => bookWords(book).catch(() => 0)

export function registerEditingRequests(host: Host): void {
  const { env } = host
  // Chosen once, at registration: a later change of the account does not switch the backend.
  const backend = host.account.fakeAccount() ? developmentEditing(env) : hostedEditing(host)

  async function assertSignedIn(): Promise<void> {
    const { on, signedIn } = await host.accountStatus()
    if (!on) refuse('This copy of the app has no accounts server, so nothing can be submitted from it.')
    if (!signedIn) refuse(SIGN_IN_FIRST)
  }

  /** A server that is slow or does not know the book refuses nothing. */
  async function standingSays(book: ProjectRecord): Promise<string> {
    // Without a usable id the server is not asked at all, and the result is the empty string.
    const id = cleanUuid(book.bookId)
    const standing = id && keyOf(STANDING_SAYS, await answerWithin(STANDING_LIMIT_MS, backend.standing(id)))
    return standing ? `On Pellow Press’s server, “${titleOf(book) || 'This book'}” ${STANDING_SAYS[standing]}` : ''
  }

  host.handle('reviewServices', async () => {
    await assertSignedIn()
    return servicesForApp(cleanServices(await backend.services()), env.version)
  })

  // Signed out, the list is simply empty, whereas the services are refused with a sentence.
  host.handle('reviewRequests', async () =>
    (await host.accountStatus()).signedIn ? cleanRequests(await backend.requests()) : [],
  )

  host.handle('reviewBookState', async () => {
    const book = host.book.get()
    const account = await host.accountStatus()
    // The server is asked only if the local checks found nothing and someone is signed in. A
    // refusal of the book is told before one of the account, as signing in would not help against
    // it.
    const bookRefusal = notForReview(book) || (book && account.signedIn ? await standingSays(book) : '')
    const accountRefusal = account.on ? SIGN_IN_FIRST : 'This copy of the app has no accounts server.'
    const why = bookRefusal || (account.signedIn ? '' : accountRefusal)
    return {
      ok: !why,
      why,
      title: book ? titleOf(book) : '',
      words: book && !bookRefusal ? await wordsOf(book) : 0,
      email: account.signedIn ? account.email : '',
    }
  })

  host.handle('reviewRequestSend', async (form) => {
    const why = notForReview(host.book.get())
    if (why) refuse(why)
    const book = host.book.current()
    await assertSignedIn()
    // The form is spread first, so that the facts read from the open book replace fields of the
    // same names in it.
    const ask = {
      ...asRecord(form),
      bookId: await bookId(book.folder),
      title: titleOf(book),
      author: book.meta.author,
      words: await wordsOf(book),
    }
    return { requestId: await backend.send(cleanRequestAsk(ask, dayString())) }
  })

  host.handle('reviewRequestAccept', async (request, version) => {
    await assertSignedIn()
    const id = cleanUuid(request)
    if (!id || !isWhole(version, 1)) refuse('That quote could not be found. Look at your requests again.')
    await backend.accept(id, version)
  })

  host.handle('reviewRequestPay', async (request) => {
    await assertSignedIn()
    await backend.pay(cleanUuid(request) ?? refuse('That request could not be found. Look at your requests again.'))
    return { opened: true } as const
  })
}
