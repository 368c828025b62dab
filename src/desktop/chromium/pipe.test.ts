/*
 * Runs the pipe's sessions against in-memory streams in place of a browser, and the binary message
 * form by itself. What a test writes to `fromBrowser` arrives as the browser's output, while
 * commands collect unread in `toBrowser`. Command ids count from 1 for each new pipe, so tests can
 * write answers with fixed ids.
 */
import { PassThrough } from 'node:stream'
import { expect, test } from 'vitest'
import { decode, encode } from './cbor'
import { openPipe, PAGE_GONE } from './pipe'

function pipe() {
  const [toBrowser, fromBrowser] = [new PassThrough(), new PassThrough()]
  return { browser: openPipe(toBrowser, fromBrowser), toBrowser, fromBrowser }
}

test('answers find their callers however the bytes are cut', async () => {
  const { browser, fromBrowser } = pipe()
  const answers = Promise.allSettled([browser.ask('Browser.getVersion'), browser.ask('Browser.close')])
  const messages = [
    { id: 2, error: { message: 'No.' } },
    { id: 1, result: { product: 'é😀' } },
  ]
  // Single bytes split the message heads and the letters too, so the reader must collect chunks
  // until a message is whole.
  for (const byte of Buffer.concat(messages.map(encode))) fromBrowser.write(Buffer.of(byte))
  expect(await answers).toMatchObject([{ value: { product: 'é😀' } }, { reason: { message: 'No.' } }])
})

test.each([
  ['crashes', { sessionId: 'page', method: 'Inspector.targetCrashed' }],
  ['is closed', { method: 'Target.detachedFromTarget', params: { sessionId: 'page' } }],
  ['loses its browser', undefined],
  ['has a browser that answers in another form', Buffer.from('{"id":1,"result":{}}\0')],
])('what was asked of a page, or of a frame in it, fails at once when it %s', async (_, news) => {
  const { browser, fromBrowser } = pipe()
  const page = browser.child('page')
  // The crash reaches the page's own session and the detachment its parent's; either way the end
  // passes down to the frame.
  const asked = [page.ask('Page.printToPDF'), page.child('frame').ask('Page.enable')]
  if (news) fromBrowser.write(news instanceof Buffer ? news : encode(news))
  else fromBrowser.destroy()
  for (const { reason } of (await Promise.allSettled(asked)) as PromiseRejectedResult[])
    expect(reason.message).toBe(PAGE_GONE)
  await expect(page.ask('Page.enable')).rejects.toThrow(PAGE_GONE)
})

test('a message that would end the pipe is not sent', async () => {
  const { browser, toBrowser } = pipe()
  // Each é takes two bytes, so 51 million of them make 102 million bytes, over the limit of 99
  // million.
  await expect(browser.ask('Runtime.evaluate', { expression: 'é'.repeat(51e6) })).rejects.toThrow('too large')
  expect(toBrowser.readableLength).toBe(0)
})

test('messages survive their binary form, and bytes come out as base64', () => {
  const message = {
    n: [0, -1, 2 ** 31 - 1, -(2 ** 31), 2 ** 31, -0, 0.5],
    text: 'é😀\0',
    none: [null, true, false],
    deep: [{}],
  }
  expect(decode(encode({ ...message, left: undefined, bytes: Buffer.from('é') }))).toEqual({
    ...message,
    bytes: 'w6k=',
  })
})

test('the browser writes short lengths, and wide letters as UTF-16', () => {
  const [short, wide] = [Buffer.from('id'), Buffer.from('é😀', 'utf16le')]
  // The number's bytes 1 and 2 give 1 × 256 + 2 = 258.
  const map = Buffer.of(0xbf, 0x62, ...short, 0x19, 1, 2, 0x78, 1, 0x61, 0x46, ...wide, 0xff)
  expect(decode(Buffer.of(0xd8, 0x18, 0x5a, 0, 0, 0, map.length, ...map))).toEqual({ id: 258, a: 'é😀' })
})
