/*
 * Checks that the limit applies to silence and not to the total time. The first test echoes a file
 * through slow streams on fake timers; the second uses real local servers that stop responding,
 * once during the upload and once during the answer.
 */
import { once } from 'node:events'
import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { expect, onTestFinished, test, vi } from 'vitest'
import { fetchUnlessStalled } from './fetchUnlessStalled'

const LIMIT = 1000
const FILE = Buffer.alloc(1_000_000, 'word ')

async function serve(answer: RequestListener): Promise<string> {
  const server = createServer(answer)
  // Stalled connections stay open by design here, and `close` alone would wait for them.
  onTestFinished(() => server.close().closeAllConnections())
  await once(server.listen(0, '127.0.0.1'), 'listening')
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

test('a file may take as long as it needs, there and back, while it moves', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  let milliseconds = 0
  async function* slowly(parts: AsyncIterable<Uint8Array>) {
    for await (const part of parts) {
      await new Promise((resolve) => setTimeout(resolve, LIMIT * 0.9))
      milliseconds += LIMIT * 0.9
      yield part
    }
  }
  const echo: typeof fetch = async (_, request) => {
    const sent = await buffer(slowly(request?.body as ReadableStream<Uint8Array>))
    return new Response(slowly(new Response(sent).body!) as never)
  }
  const back = fetchUnlessStalled(echo, '', { method: 'POST', body: FILE }, LIMIT).then((answer) =>
    answer.arrayBuffer(),
  )
  // Reading was already chained above, since the streams and their timers only advance while
  // somebody reads.
  await vi.runAllTimersAsync()
  expect(FILE.equals(Buffer.from(await back))).toBe(true)
  // The upload goes in 16 parts of at most 64 KiB, so it alone takes 16 × 900 = 14,400 ms, though
  // no single wait reaches the limit of 1000.
  expect(milliseconds).toBeGreaterThan(10 * LIMIT)
})

test('its length is told, and one that moves no further is given up, there and back', async () => {
  const lengths: unknown[] = []
  // Notes the length but neither reads the body nor answers, so a large upload gets stuck once the
  // buffers are full.
  const deaf = await serve(({ headers }) => lengths.push(headers['content-length']))
  const large = Buffer.alloc(24_000_000)
  expect((await fetchUnlessStalled(fetch, deaf, { method: 'POST', body: large }, LIMIT)).status).toBe(504)
  expect(lengths).toEqual([String(large.length)])

  // Promises nine bytes and sends four. The headers do arrive, so `fetch` succeeds and the failure
  // shows only when the body is read.
  const silent = await serve((_, response) => response.writeHead(200, { 'content-length': 9 }).write('half'))
  const begun = await fetchUnlessStalled(fetch, silent, {}, LIMIT)
  await expect(begun.text()).rejects.toThrow()
})
