/*
 * Tests the wire format by sending values there and back, and the peers by joining two of them
 * directly. The far peer serves the functions under test; the near one makes the requests and
 * serves none.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { makePeer, type Peer, serving } from './peer'
import { fromWire, toWire } from './wire'

function connected(calls: object) {
  const pieces: string[] = []
  // Only what near sends is recorded. The callback may name far before its declaration because it
  // first runs when a request is made.
  const near: Peer = makePeer((piece) => {
    pieces.push(piece)
    far.receive(piece)
  }, serving({}))
  const far = makePeer(near.receive, serving(calls))
  return { near, pieces }
}

test('plain data comes out as it went in', () => {
  const marked = fc.constantFrom('~', '~u', '~~b', '~nNaN')
  const leaves = [marked, fc.string({ unit: 'binary' }), fc.uint8Array(), fc.constantFrom(undefined, null, 1 / 0, 0.1)]
  fc.assert(
    fc.property(fc.anything({ values: leaves, withNullPrototype: false }), (value) => {
      expect(fromWire(toWire(value))).toEqual(value)
    }),
  )
})

test('a key named __proto__ stays a key', () => {
  const arrived = fromWire('{"__proto__":{"admin":true}}') as { admin?: boolean }
  // Had the key been assigned as a prototype, admin would be inherited as true and the list of
  // keys empty.
  expect([arrived.admin, Object.keys(arrived)]).toEqual([undefined, ['__proto__']])
})

test.each(['', '-'])('a long text travels in pieces that each hold whole characters (%j first)', async (first) => {
  const { near, pieces } = connected({ echo: (text: string) => text })
  // Each emoji takes two UTF-16 units, so the leading '-' shifts every pair by one: a cut at a
  // fixed even place would split a pair in that case only.
  const text = first + '😀'.repeat(130_000)
  expect((await near.request('echo', [text])) === text).toBe(true)
  expect(pieces.map((piece) => /\p{Cs}/u.test(piece))).toEqual([false, false])
})

test('only an object’s own functions are served, and the end fails who still waits', async () => {
  const { near } = connected({ never: () => new Promise(() => {}) })
  await expect(near.request('constructor', [])).rejects.toThrow('no function')
  const waiting = near.request('never', [])
  near.end('It is gone.')
  await expect(waiting).rejects.toThrow('It is gone.')
})
