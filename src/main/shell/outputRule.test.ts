import { expect, test } from 'vitest'
import type { ProjectRecord } from '../../shared/book/project'
import { makeCurrentBook } from '../book/currentBook'
import { makeOutputRule } from './outputRule'

const copyFor = (email: string, folder: string) => ({ folder, handoff: { publishBy: [{ email }] } }) as ProjectRecord

test('a review copy is off until its own folder was found to be allowed for this account', async () => {
  const book = makeCurrentBook()
  let epoch = 0
  const rule = makeOutputRule(book, {
    accountStatus: async () => ({ on: true, signedIn: true, email: 'ada@b.c', kind: 'editor' }),
    accountEpoch: () => epoch,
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
