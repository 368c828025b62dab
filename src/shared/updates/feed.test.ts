import { expect, test } from 'vitest'
import { FEED_HOST } from '../shell/site'
import { feedAllowed, readFeedFile, UPDATE_TEST_APP_ID, updatesOff } from './feed'

const PENMARK = 'app.folvane.penmark'
const STABLE = `https://${FEED_HOST}/penmark/stable`

test.each([
  [STABLE, PENMARK, true],
  [` ${STABLE}// `, PENMARK, true],
  [`https://${FEED_HOST}/typhane/beta`, 'app.folvane.typhane.beta', true],
  [STABLE, 'app.folvane.penmark.beta', false],
  [STABLE.replace('https', 'http'), PENMARK, false],
  [`${STABLE}/more`, PENMARK, false],
  [STABLE, '', false],
  ['http://127.0.0.1:8080', PENMARK, false],
  [`https://${FEED_HOST}/penmark/test/`, UPDATE_TEST_APP_ID, true],
  [' http://127.0.0.1:80/feeds/a_1.x-y/ ', UPDATE_TEST_APP_ID, true],
  ['http://127.0.0.1:8', UPDATE_TEST_APP_ID, false],
  ['http://localhost:8080', UPDATE_TEST_APP_ID, false],
  ['http://127.0.0.1:8080@elsewhere.example', UPDATE_TEST_APP_ID, false],
  ['http://127.0.0.1:8080/feed?x', UPDATE_TEST_APP_ID, false],
])('the feed "%s" is allowed to "%s": %s', (address, appId, allowed) => {
  expect(feedAllowed(address, appId)).toBe(allowed)
})

test.each([
  ['provider: generic\r\nurl:  "https://a/b" \r\nurl: second', { provider: 'generic', url: 'https://a/b' }],
  [`url:'a"\nprovider: 'generic'`, { provider: 'generic', url: `'a"` }],
  ['provider: generic\n  url: indented', undefined],
  ['provider:\nurl: a', undefined],
  ['provider: generic\nurl: ""', undefined],
])('reads the feed file %j', (text, feed) => {
  expect(readFeedFile(text)).toEqual(feed)
})

test.each([
  [{}, undefined],
  [{ packaged: false, mac: false }, 'development'],
  [{ mac: false, feed: undefined }, 'windows'],
  [{ feed: undefined, auto: false }, 'no-feed'],
  [{ feed: { provider: 'other', url: STABLE } }, 'no-feed'],
  [{ appId: 'app.folvane.typhane' }, 'no-feed'],
  [{ auto: false }, 'setting'],
])('a copy with %j does not update because of: %s', (differences, reason) => {
  const copy = { packaged: true, mac: true, auto: true, feed: { provider: 'generic', url: STABLE }, appId: PENMARK }
  expect(updatesOff({ ...copy, ...differences })).toBe(reason)
})
