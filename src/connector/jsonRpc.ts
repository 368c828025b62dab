// JSON-RPC 2.0 over a pair of streams: one message a line, answered strictly in order.

import type { Readable, Writable } from 'node:stream'
import { errorText } from '../shared/errors'
import { asRecord, isRecord, keyOf, parseJson, plainText } from '../shared/values'

/** In UTF-16 code units. */
export const MAX_LINE = 4 * 1024 * 1024

const PARSE_ERROR = -32700
const INVALID_REQUEST = -32600
const METHOD_NOT_FOUND = -32601
const INVALID_PARAMS = -32602
const INTERNAL_ERROR = -32603

export type Params = Record<string, unknown>
export type Methods = Record<string, (params: Params) => object | Promise<object>>
type Id = string | number | null

/** What a method throws when the request is at fault. */
export class InvalidParams extends Error {}

const failed = (id: Id, code: number, message: string) => ({ id, error: { code, message } })

/** Null stands for a line that is too long. Text after the last line feed is never a line. */
async function* linesOf(input: Readable): AsyncGenerator<string | null> {
  let open = ''
  for await (const chunk of input.setEncoding('utf8')) {
    const pieces = (chunk as string).split('\n')
    pieces[0] = open + pieces[0]
    open = pieces.pop() ?? ''
    for (const line of pieces.map((piece) => piece.trim())) if (line) yield line.length > MAX_LINE ? null : line
    if (open.length > MAX_LINE) {
      open = ''
      yield null
    }
  }
}

/** Undefined for a notification. */
async function replyTo(line: string, methods: Methods): Promise<object | undefined> {
  const message = parseJson(line)
  if (message === undefined) return failed(null, PARSE_ERROR, 'Parse error')
  if (!isRecord(message)) return failed(null, INVALID_REQUEST, 'Invalid request')
  if (message.id === undefined || message.id === null) return undefined

  const id = typeof message.id === 'string' || typeof message.id === 'number' ? message.id : null
  const method = methods[keyOf(methods, message.method) ?? '']
  if (!method) return failed(id, METHOD_NOT_FOUND, `Method not found: ${plainText(message.method).slice(0, 80)}`)
  try {
    return { id, result: await method(asRecord(message.params)) }
  } catch (failure) {
    // With the id, or the client would wait for its timeout.
    return failed(id, failure instanceof InvalidParams ? INVALID_PARAMS : INTERNAL_ERROR, errorText(failure))
  }
}

/** Resolves when the input has ended and every reply is written. */
export async function serve(input: Readable, output: Writable, methods: Methods): Promise<void> {
  let written: Promise<unknown> | undefined
  for await (const line of linesOf(input)) {
    const reply = line === null ? failed(null, INVALID_REQUEST, 'Message too large') : await replyTo(line, methods)
    // Not awaited here: a client may send all its requests before it reads a reply.
    if (reply) written = new Promise((done) => output.write(`${JSON.stringify({ jsonrpc: '2.0', ...reply })}\n`, done))
  }
  await written
}
