/*
 * Drives the real client against a backend held in memory and checks both what the client is told
 * and what is then stored. Each test calls `library()` anew, so the rows it changes are its own.
 * `library()` signs a user in first, because the id it gets decides which rows that user owns,
 * then adds the schema and returns the client with the state behind it. That state is read
 * directly where row security would hide the result from the client.
 */
import { expect, test } from 'vitest'
import { onlineHost } from './onlineHost'
import { storedBucket, storedTable } from './schema'

// Sign-in and sessions are put to work by the tests of accounts.

async function library() {
  const { host, backend, signIn } = await onlineHost()
  const { id } = await signIn('ada@books.example')
  const books = storedTable({
    columns: ['id', 'owner', 'stage'],
    keys: [['id']],
    defaults: (user) => ({ owner: user?.id, stage: 'writing' }),
    allows: (row, user) => row.owner === user?.id,
  })
  // Set directly, these rows get no defaults, so both lack a `stage`, and only the first belongs
  // to the signed-in user.
  books.rows = [
    { id: 'mine', owner: id },
    { id: 'hidden', owner: 'another' },
  ]
  // As text, 10 would sort before 2, so these numbers show whether the order is numeric. Version 7
  // belongs to the book that the user may not see.
  const versions = [2, 10, 1].map((n) => ({ n, book_id: 'mine' })).concat({ n: 7, book_id: 'hidden' })
  // `versions` has only `read`, so it shows its rows to any caller and refuses an insert.
  backend.add({
    tables: { books, versions: { columns: ['n', 'book_id'], references: { book_id: 'books' }, read: () => versions } },
    procedures: {
      greet: { args: ['name', 'title?'], run: async ({ name }) => `Dear ${name}` },
      refuse: { run: () => Promise.reject(new Error('That is you.')) },
    },
    functions: { order: ({ copies }) => (copies ? { copies } : Promise.reject(new Error('No copies.'))) },
    buckets: { packs: storedBucket(backend.objects, 'packs', (_, path) => path.startsWith('mine/')) },
  })
  return { backend, books, client: await host.account.server() }
}

test('rows are added with their defaults, changed and removed under row security', async () => {
  const { client, books } = await library()
  expect((await client.from('books').insert({ id: 'new' }).select('stage').single()).data).toEqual({ stage: 'writing' })
  // `hidden` has no stage either, but the caller can't see it, and `new` got 'writing' by default.
  expect((await client.from('books').update({ stage: 'x' }).is('stage', null).select('id')).data).toEqual([
    { id: 'mine' },
  ])
  await client.from('books').delete().in('id', ['mine', 'hidden'])
  expect(books.rows.map(({ id }) => id)).toEqual(['hidden', 'new'])
})

test('selects nest in both directions, and hide what the caller may not see', async () => {
  const { client } = await library()
  const down = client.from('books').select('id, versions(n, book:books(id))')
  const book = { id: 'mine' }
  expect((await down.order('n', { referencedTable: 'versions' })).data).toEqual([
    { id: 'mine', versions: [1, 2, 10].map((n) => ({ n, book })) },
  ])
  // Without version 1 and in descending order there are 10, 7 and 2, of which the limit keeps two.
  // The hidden book becomes null, while its version stays in the list.
  const up = client.from('versions').select('n, books(id)').gt('n', 1).order('n', { ascending: false }).limit(2)
  expect((await up).data).toEqual([
    { n: 10, books: book },
    { n: 7, books: null },
  ])
})

test('a wrong name, a key twice and a refusal each have their status and code', async () => {
  const { client } = await library()
  const cases = [
    [client.from('book').select('id'), 404, 'PGRST205'],
    [client.from('books').select('id, versions(typo)').eq('id', 'none'), 400, '42703'],
    [client.from('books').select('id').eq('typo', 1), 400, '42703'],
    [client.from('books').select('id').order('typo'), 400, '42703'],
    [client.from('books').select('profiles(id)'), 400, 'PGRST200'],
    [client.from('books').insert({ id: 'new', typo: 1 }), 400, 'PGRST204'],
    [client.from('books').insert({ id: 'hidden' }), 409, '23505'],
    [client.from('books').insert({ id: 'new', owner: 'another' }), 403, '42501'],
    [client.from('versions').insert({ n: 3 }), 403, '42501'],
    [client.rpc('gret', { name: 'Bo' }), 404, 'PGRST202'],
    [client.rpc('greet', { title: 'Dr' }), 404, 'PGRST202'],
    [client.rpc('refuse'), 400, 'P0001'],
  ] as const
  // A request is sent only when it is awaited, so the cases run one after another on the same
  // rows.
  for (const [request, status, code] of cases) expect(await request).toMatchObject({ status, error: { code } })
  // `age` is not declared, which is enough for a 404. The message lists the given arguments in
  // sorted order.
  expect((await client.rpc('greet', { name: 'Bo', age: 3 })).error?.message).toBe(
    'Could not find the function public.greet(age, name) in the schema cache',
  )
  expect((await client.rpc('greet', { name: 'Bo' })).data).toBe('Dear Bo')
})

test('a server function answers with its result or its error', async () => {
  const { client } = await library()
  expect((await client.functions.invoke('order', { body: { copies: 2 } })).data).toEqual({ copies: 2 })
  // Without `copies` the function rejects, and its message comes back in the body of the 400
  // response.
  const { error } = await client.functions.invoke('order', { body: {} })
  expect(await error.context.json()).toEqual({ error: 'No copies.' })
})

test('files are stored byte for byte, once, and only where allowed', async () => {
  const { client, backend } = await library()
  const bucket = client.storage.from('packs')
  // The space in `{ }` would be lost if the upload were parsed as JSON and written out again.
  const upload = async (path: string, data = Buffer.from('{ }')) =>
    (await bucket.upload(path, data, { contentType: 'application/json' })).error?.message
  expect(await upload('mine/b c')).toBeUndefined()
  expect(await upload('mine/b c')).toBe('The resource already exists')
  expect(await upload('hidden/a')).toContain('row-level security')
  expect(await upload('mine/big', Buffer.alloc(50 * 1024 * 1024 + 1))).toContain('maximum allowed size')
  expect(await (await bucket.download('mine/b c')).data?.text()).toBe('{ }')
  await bucket.remove(['mine/b c'])
  // The map holds the files of every stored bucket, so zero also shows that the refused uploads
  // left nothing behind.
  expect(backend.objects.size).toBe(0)
})

test.each([
  ['before', ['a', 'c']],
  ['after', ['a', 'b', 'c']],
] as const)('the second call fails %s it takes effect', async (when, stored) => {
  const { client, backend, books } = await library()
  // Only requests to `books` count, so the second one is the insert of `b`.
  const failed = backend.failCall(2, when, ({ path }) => path.endsWith('/books'))
  const refused = []
  for (const id of ['a', 'b', 'c']) if ((await client.from('books').insert({ id })).error) refused.push(id)
  expect([refused, failed.call?.body]).toEqual([['b'], { id: 'b' }])
  // The first two rows are those that `library()` set. With 'after', `b` is stored although the
  // client was told of a failure.
  expect(books.rows.slice(2).map(({ id }) => id)).toEqual(stored)
})
