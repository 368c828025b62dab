import { PassThrough } from 'node:stream'
import { expect, test } from 'vitest'
import { openPipe, PAGE_GONE } from './pipe'

function pipe() {
  const [toBrowser, fromBrowser] = [new PassThrough(), new PassThrough()]
  return { browser: openPipe(toBrowser, fromBrowser), toBrowser, fromBrowser }
}

test('answers find their callers however the bytes are cut', async () => {
  const { browser, fromBrowser } = pipe()
  const answers = Promise.allSettled([browser.ask('Browser.getVersion'), browser.ask('Browser.close')])
  const bytes = Buffer.from('{"id":2,"error":{"message":"No."}}\0{"id":1,"result":{"product":"é😀"}}\0')
  for (const byte of bytes) fromBrowser.write(Buffer.of(byte))
  expect(await answers).toMatchObject([{ value: { product: 'é😀' } }, { reason: { message: 'No.' } }])
})

test.each([
  ['crashes', '{"sessionId":"page","method":"Inspector.targetCrashed"}\0'],
  ['is closed', '{"method":"Target.detachedFromTarget","params":{"sessionId":"page"}}\0'],
  ['loses its browser', undefined],
])('what was asked of a page, or of a frame in it, fails at once when it %s', async (_, news) => {
  const { browser, fromBrowser } = pipe()
  const page = browser.child('page')
  const asked = [page.ask('Page.printToPDF'), page.child('frame').ask('Page.enable')]
  if (news) fromBrowser.write(news)
  else fromBrowser.destroy()
  for (const { reason } of (await Promise.allSettled(asked)) as PromiseRejectedResult[])
    expect(reason.message).toBe(PAGE_GONE)
  await expect(page.ask('Page.enable')).rejects.toThrow(PAGE_GONE)
})

test('a message that would end the pipe is not sent', async () => {
  const { browser, toBrowser } = pipe()
  await expect(browser.ask('Runtime.evaluate', { expression: 'é'.repeat(51e6) })).rejects.toThrow('too large')
  expect(toBrowser.readableLength).toBe(0)
})
