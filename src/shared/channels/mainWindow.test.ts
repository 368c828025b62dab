/*
 * Checks the API that `makeApi` builds from the main window's channel table against a mocked
 * transport. Each case calls a method by name, then reads the channel or the settled arguments
 * from the mock's last call.
 */
import { expect, test, vi } from 'vitest'
import { makeApi } from './api'
import { MAIN_CHANNELS } from './mainWindow'

function looseApi() {
  // One mock stands in for all three ways of sending, so a test needn't know the channel's kind.
  const sent = vi.fn()
  const api = makeApi(MAIN_CHANNELS, { request: sent, send: sent, listen: sent })
  return { sent, api: api as unknown as Record<string, (...args: unknown[]) => unknown> }
}

test('the page gets a method of its own for every channel', () => {
  // A request and a message of one name would overwrite each other.
  expect(Object.keys(looseApi().api)).toHaveLength(Object.values(MAIN_CHANNELS).flatMap(Object.keys).length)
})

// The names go to kebab case and events lose their `on`, but `openSentCopy` shows a channel whose
// words stand in another order.
test.each([
  ['saveChapter', 'save-chapter'],
  ['openFolder', 'open-folder'],
  ['onBookChanged', 'book-changed'],
  ['onMenu', 'menu'],
  ['openSentCopy', 'sent-copy-open'],
])('%s goes as %s', (method, channel) => {
  const { api, sent } = looseApi()
  api[method]!()
  expect(sent.mock.lastCall![0]).toBe(channel)
})

const COERCED: [string, unknown[], unknown[]][] = [
  ['saveChapter', ['a.md', 'text', 'yes'], ['a.md', 'text', false]],
  ['saveChapter', ['a.md', 'text', true], ['a.md', 'text', true]],
  ['printSpecs', [], [false]],
  ['appSwitches', [1], [false]],
  ['chapterContextMenu', ['a.md', null], ['a.md', true]],
  ['chapterContextMenu', ['a.md', false], ['a.md', false]],
  ['createBookIn', [1, 2, 3, 4, 5, 6], [1, 2, 3, 4, 5, 6, null, null]],
  ['setUpBookInPlace', [1, 2, 3, 4], [1, 2, 3, 4, null, null, null]],
  ['houseTeam', [], ['']],
  ['houseShowCopies', [null], ['']],
  ['houseImport', ['a@b.c', 'new'], ['a@b.c', 'new', '', '']],
  ['coverMake', ['print'], ['print', null, false]],
  ['coverTemplate', [], [null, false]],
]

test.each(COERCED)('%s settles the arguments %j', (method, given, settled) => {
  const { api, sent } = looseApi()
  api[method]!(...given)
  // Strict, so a trailing undefined is not taken for a missing argument.
  expect(sent.mock.lastCall![1]).toStrictEqual(settled)
})

test('no other request touches its arguments', () => {
  // The table above covers 11 different methods. A new `coerce` changes this count and needs its
  // own row there.
  expect(Object.values(MAIN_CHANNELS.requests).filter((channel) => channel.coerce)).toHaveLength(11)
})
