/*
 * Drives editing requests through the app's own API against a test server: sending, the book's
 * standing, accepting a quote and opening the payment page. `signedIn` sets up a signed-in host
 * with a three-word book open, and its switches choose what the server holds. The tests then judge
 * the answers, the backend's log and the addresses that were opened.
 */
import { expect, test } from 'vitest'
import { editingServer } from '../../../test/support/backend/editingSchema'
import { onlineHost } from '../../../test/support/backend/onlineHost'
import { tempBook } from '../../../test/support/tempBook'
import { knownBookId } from '../../core/book/settings/bookSettings'
import { openProject } from '../book/openBook'

async function signedIn(switches: Record<string, string> = {}) {
  const [app, book] = await Promise.all([onlineHost(), tempBook({ 'Chapters/One.md': 'Three secret words\n' })])
  const server = editingServer(switches)
  app.backend.add(server.schema)
  await app.signIn('ada@books.example')
  await openProject(app.host, book.root)
  // A function, so that each test picks the moment and may send twice. The spaces around `Commas.`
  // let the first test see them trimmed.
  const send = () => app.api.forBook(book.root).reviewRequestSend({ serviceId: 'proofread', wants: ' Commas. ' })
  return { ...app, ...server, book, send }
}

test('a request gives the book an id and carries none of its text; a second one gets the server’s sentence', async () => {
  const { send, backend, book, api } = await signedIn()
  const { requestId } = await send()
  const bookId = await knownBookId(book.root)
  expect(await api.reviewRequests()).toMatchObject([{ id: requestId, bookId, words: 3, wants: 'Commas.' }])
  // Searches the whole log for a word of the chapter; the word count may travel, the words may
  // not.
  expect(JSON.stringify(backend.log)).not.toContain('secret')
  await expect(send()).rejects.toThrow(
    /^You asked for Proofread on this book already \(\d\d \w{3} \d{4} \d\d:\d\d UTC\)/,
  )
})

test('a book that the server knows as another’s is refused, but not when the server cannot say', async () => {
  const { send, backend, book, api, host } = await signedIn({ MRVA_REVIEW_FAKE_STANDING: 'other' })
  await send()
  await openProject(host, book.root)
  expect(await api.reviewBookState()).toMatchObject({
    ok: false,
    words: 0,
    why: expect.stringMatching(/another account/),
  })
  // The same book passes once the server is out of reach: only a definite answer blocks a request.
  backend.offline = true
  expect(await api.reviewBookState()).toMatchObject({ ok: true, words: 3, email: 'ada@books.example' })
})

test('accepting names the version that was read, and a lost connection is said in plain words', async () => {
  const { api, backend, newest } = await signedIn({ MRVA_REVIEW_FAKE_QUOTED: '1' })
  const { id } = await newest()
  // The quote stands at version 1, so accepting version 2 is refused and changes nothing.
  await expect(api.reviewRequestAccept(id, 2)).rejects.toThrow('Pellow Press has changed this quote')
  backend.failCall(1, 'before')
  await expect(api.reviewRequestAccept(id, 1)).rejects.toThrow('The quote could not be accepted just now.')
  // Succeeds after the failed attempt, and with the id in capitals, so ids must be accepted in
  // either case.
  await api.reviewRequestAccept(id.toUpperCase(), 1)
  expect(await api.reviewRequests()).toMatchObject([{ status: 'accepted', due: { part: 'deposit', cents: 20_000 } }])
})

// In turn: no encryption, Stripe's name as the mere start of another host, and Stripe's name as
// the user part before the real host.
test.each(['http://checkout.stripe.com/pay', 'https://stripe.com.pay.example/', 'https://stripe.com@pay.example/'])(
  '%s is not opened as a payment page',
  async (url) => {
    const { api, backend, newest, shell } = await signedIn({ MRVA_REVIEW_FAKE_QUOTED: '1' })
    backend.add({ functions: { 'review-pay': async () => ({ url }) } })
    await expect(api.reviewRequestPay((await newest()).id)).rejects.toThrow('That is not a Stripe address.')
    expect(shell.openedAddresses).toEqual([])
  },
)
