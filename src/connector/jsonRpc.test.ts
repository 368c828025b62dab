import { PassThrough, Readable } from 'node:stream'
import { text } from 'node:stream/consumers'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { tempFolder } from '../../test/support/tempFolder'
import { makeConnector } from './connector'
import { MAX_LINE, type Methods, serve } from './jsonRpc'

const METHODS: Methods = {
  echo: (params) => params,
  slow: () => nextTurn({ slow: true }),
  broken: () => Promise.reject(new Error('It broke.')),
}

async function replies(chunks: (string | Buffer)[], methods = METHODS): Promise<unknown[]> {
  const output = new PassThrough()
  // Starts reading before `serve` writes, so the output is drained all along. It resolves only
  // once `output.end()` has been called.
  const written = text(output)
  // Each chunk arrives on a later turn of the event loop, so that `serve` meets the input in
  // pieces.
  async function* arriving() {
    for (const chunk of chunks) yield await nextTurn(chunk)
  }
  await serve(Readable.from(arriving(), { objectMode: false }), output, methods)
  output.end()
  return (await written).split('\n').flatMap((line) => (line ? JSON.parse(line) : []))
}

const line = (message: unknown) => `${JSON.stringify(message)}\n`
const answer = (id: unknown, result: object) => ({ jsonrpc: '2.0', id, result })
const error = (id: unknown, code: number, message: string) => ({ jsonrpc: '2.0', id, error: { code, message } })
const NEXT = line({ id: 9, method: 'echo' })

// An id of 0 is falsy but still gets its reply, and '7' stays a string. An id of `true` is neither
// string nor number, so the reply carries null; its array of params reaches `echo` as an empty
// record. 'constructor' must not be found through the prototype of the methods object.
test.each([
  ['{"id": 1,\n', error(null, -32700, 'Parse error')],
  [line([{ id: 1, method: 'echo' }]), error(null, -32600, 'Invalid request')],
  [line(null), error(null, -32600, 'Invalid request')],
  [line({ id: '7', method: 'constructor' }), error('7', -32601, 'Method not found: constructor')],
  [line({ id: 0, method: 'broken' }), error(0, -32603, 'It broke.')],
  [line({ id: true, method: 'echo', params: [1] }), answer(null, {})],
  [line({ id: 1, method: 'slow' }), answer(1, { slow: true })],
])('%j is answered, and then the next line', async (first, reply) => {
  expect(await replies([first + NEXT])).toEqual([reply, answer(9, {})])
})

// In turn: a failing call without an id, a line of white space, a call whose id is null, and a
// valid request that lacks its line feed.
test('notifications, blank lines and an unfinished last line get no reply', async () => {
  const silent = [line({ method: 'broken' }), ' \r\n', line({ id: null, method: 'echo' }), NEXT.trim()]
  expect(await replies(silent)).toEqual([])
})

test('a message may be cut anywhere, also inside a character', async () => {
  const params = { word: 'שלום 🌊' }
  // One chunk per byte splits the Hebrew letters and the emoji, which take several bytes each in
  // UTF-8, and also parts the `\r` from the `\n`.
  const bytes = Buffer.from(line({ id: 1, method: 'echo', params }).replace('\n', '\r\n'))
  expect(await replies([...bytes].map((byte) => Buffer.of(byte)))).toEqual([answer(1, params)])
})

test('the longest line is served, and a longer one is dropped whether it has ended or not', async () => {
  // Pads with spaces before the closing brace, which JSON allows, so the message stays valid at
  // exactly `length` characters.
  const ofLength = (length: number) => '{"id":1,"method":"echo"'.padEnd(length - 1).concat('}')
  const tooLarge = error(null, -32600, 'Message too large')
  // The third chunk has no line feed and is dropped as soon as it is over the limit. The line feed
  // that opens the fourth then ends an empty line, so there is one error for it and not two, and
  // `NEXT` is served.
  const chunks = [`${ofLength(MAX_LINE)}\n`, `${ofLength(MAX_LINE + 1)}\n`, ofLength(MAX_LINE + 1), `\n${NEXT}`]
  expect(await replies(chunks)).toEqual([answer(1, {}), tooLarge, tooLarge, answer(9, {})])
})

test('the connector agrees on a version, and tells a bad request from a tool’s refusal', async () => {
  const requests = [
    { method: 'initialize', params: { protocolVersion: '2024-11-05' } },
    { method: 'initialize', params: { protocolVersion: '2031-01-01' } },
    { method: 'tools/call', params: { name: 'translation_status' } },
    { method: 'tools/call', params: { name: 'read_page', arguments: ['Tides'] } },
    { method: 'prompts/get', params: { name: 'sonnet' } },
    { method: 'prompts/get', params: { name: 'book_details', arguments: null } },
  ]
  // Expected twice: from the tool as a result with `isError`, from the prompt as error -32602.
  // Neither `['Tides']` nor null is a record, so both calls arrive with no book named.
  const which = 'Say which book: its title or folder, as list_books gives them.'
  const lines = requests.map((request, id) => line({ id, ...request }))
  expect(await replies(lines, makeConnector(tempFolder()))).toMatchObject([
    answer(0, { protocolVersion: '2024-11-05' }),
    answer(1, { protocolVersion: '2025-06-18' }),
    error(2, -32602, 'Unknown tool: translation_status'),
    answer(3, { content: [{ type: 'text', text: which }], isError: true }),
    error(4, -32602, 'Unknown prompt: sonnet'),
    error(5, -32602, which),
  ])
})
