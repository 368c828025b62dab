import { expect, test } from 'vitest'
import type { AccountStatus } from '../../shared/account/status'
import type { ProjectRecord } from '../../shared/book/project'
import { makeCurrentBook } from '../book/currentBook'
import { makeOutputRule } from './outputRule'

const copyFor = (email: string, folder: string) => ({ folder, handoff: { publishBy: [{ email }] } }) as ProjectRecord

test('a review copy is off until the current account is known to be allowed', async () => {
  const book = makeCurrentBook()
  const status: AccountStatus = { on: true, signedIn: true, email: 'ada@b.c', kind: 'editor' }
  let epoch = 0
  let announce: (status: AccountStatus) => Promise<void>
  const rule = makeOutputRule(book, {
    accountStatus: () => announce(status).then(() => status),
    accountEpoch: () => epoch,
    onStatus: (follower) => (announce = follower),
  })
  const answers = async () => [rule.outputOffNow(), await rule.outputOff(), rule.outputOffNow()]

  expect(await answers()).toEqual([false, false, false])
  book.set(copyFor('ada@b.c', '/one'))
  expect(await answers()).toEqual([true, false, false])
  epoch++
  expect(await answers()).toEqual([true, false, false])
  book.set(copyFor('bo@b.c', '/two'))
  expect(await answers()).toEqual([true, true, true])
  book.set({ folder: '/own' } as ProjectRecord)
  expect(await answers()).toEqual([false, false, false])
})
