import { expect, test } from 'vitest'
import { onlineHost } from './onlineHost'

// The rest of the stub is put to work by the tests of accounts and news.

test('rows are added and removed under row security', async () => {
  const { host, backend, signIn } = await onlineHost()
  const { id } = await signIn('ada@books.example')
  backend.tables.notes = { rows: [{ owner: 'another', n: 1 }], allows: (row, user) => row.owner === user?.id }
  const client = await host.account.server()

  await client.from('notes').insert([1, 2, 3].map((n) => ({ owner: id, n })))
  expect((await client.from('notes').insert({ owner: 'another' })).error?.message).toContain('row-level security')
  await client.from('notes').delete().in('n', [1, 2])
  expect((await client.from('notes').select('n')).data).toEqual([{ n: 3 }])
  expect(backend.tables.notes.rows).toHaveLength(2)
})

test('objects are stored, read and removed', async () => {
  const { host, backend, signIn } = await onlineHost()
  const upload = async () => (await host.account.server()).storage.from('books').upload('a/b c.zip', Buffer.from('PK'))
  expect((await upload()).error?.message).toBe('Unauthorized')
  await signIn('ada@books.example')
  expect((await upload()).error).toBeNull()
  expect((await upload()).error?.message).toBe('The resource already exists')

  const bucket = (await host.account.server()).storage.from('books')
  expect(await (await bucket.download('a/b c.zip')).data?.text()).toBe('PK')
  await bucket.remove(['a/b c.zip'])
  expect(backend.objects.size).toBe(0)
})
