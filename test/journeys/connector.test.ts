/*
 * Runs the connector as a process of its own and speaks to it as an AI app would, then follows a
 * suggestion into the open book. The first two tests need no window: they grant access to a book
 * and check the replies, by the client and over bare standard input. The last lets the application
 * write the connector's configuration, starts the client from that file, and expects suggestions
 * on the page while the saved text stays as it was until the author accepts.
 */
import { spawnSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { INBOX } from '../../src/shared/ai/inbox'
import { axeFaults } from '../support/axe'
import { addConnector } from '../support/bookSteps'
import { CONNECTOR_SCRIPT, connectClient, grant } from '../support/connector'
import { launchApp } from '../support/launchApp'
import { writeBooks } from '../support/shelvedBooks'
import { tempFolder, writeFiles } from '../support/tempFolder'

const textOf = (result: { content: unknown }) => (result.content as [{ text: string }])[0].text

test('the official client lists and calls the tools and prompts', async () => {
  const { Tides: book } = writeBooks({ Tides: {} })
  const env = { FOLVANE_DATA_DIR: await grant({ books: [book] }) }
  const client = await connectClient({ command: process.execPath, args: [CONNECTOR_SCRIPT], env })
  expect(client.getServerVersion()).toMatchObject({ name: 'folvane' })

  // Each entry holds the arguments and a part of the expected reply. The keys serve as well as the
  // expected list of tools, so their order must be the order in which the connector lists them.
  const calls = {
    list_books: [{}, '"title": "Tides"'],
    book_outline: [{ book }, '"words": 3'],
    read_page: [{ book, page: 'One' }, 'The tide came.'],
    search_book: [{ book, query: 'TIDE' }, '"page": "One"'],
    suggest_edits: [{ book, letter: '', edits: [{ page: 'One', find: 'came', reason: '' }] }, '1 change and'],
    suggest_book_details: [{ book, fields: { keywords: ['sea'] } }, 'Sent to Folvane: Keywords.'],
  } as const
  expect((await client.listTools()).tools.map(({ name }) => name)).toEqual(Object.keys(calls))
  for (const [name, [args, answer]] of Object.entries(calls))
    expect(textOf(await client.callTool({ name, arguments: args }))).toContain(answer)
  // A tool that fails still gives a result, marked as an error, whereas a prompt for an unknown
  // book rejects the request itself.
  expect(await client.callTool({ name: 'read_page', arguments: { book, page: 'Two' } })).toMatchObject({
    isError: true,
  })

  expect((await client.listPrompts()).prompts.map(({ name }) => name)).toEqual(['book_details'])
  const { messages } = await client.getPrompt({ name: 'book_details', arguments: { book: 'Tides' } })
  expect(messages).toMatchObject([{ content: { text: expect.stringContaining('my book “Tides”') } }])
  await expect(client.getPrompt({ name: 'book_details', arguments: { book: 'Ebb' } })).rejects.toThrow('No book called')
})

test('untold, it finds the application’s data folder, and it writes a long last reply whole before it ends', async () => {
  // 15 characters 100,000 times make 1,500,000, far more than a pipe usually holds at once, so a
  // process that ends before its output is drained would cut the reply.
  const page = 'The tide came. '.repeat(100_000)
  const { Tides: book } = writeBooks({ Tides: { files: { 'Chapters/One.md': page } } })
  const request = { id: 1, method: 'tools/call', params: { name: 'read_page', arguments: { book, page: 'One' } } }
  // A blank data folder must count as none given, which leaves the second variable to decide. The
  // input closes right after the one request, so the connector is told to end while its reply is
  // still going out. The raised buffer is needed since the default of 1 MiB is smaller than the
  // page.
  const { status, stdout } = spawnSync(process.execPath, [CONNECTOR_SCRIPT], {
    env: { FOLVANE_DATA_DIR: ' ', MRVA_USER_DATA: await grant({ books: [book] }) },
    input: `${JSON.stringify(request)}\n`,
    maxBuffer: 2 * page.length,
  })
  expect([status, textOf(JSON.parse(String(stdout)).result).length]).toEqual([0, page.length])
})

test('the author connects her AI app, and its suggestion stands on the open page within 3 s', async () => {
  const { Tides: book } = writeBooks({ Tides: {} })
  const config = join(tempFolder(), 'config.json')
  const app = await launchApp({ book, env: { MRVA_CLAUDE_CONFIG: config } })
  const { page } = app
  const saved = () => readFileSync(join(book, 'Chapters/One.md'), 'utf8').trim()
  await page.getByText('The tide came.').waitFor()

  await addConnector(app)
  expect(await axeFaults(page)).toEqual([])
  await page.getByRole('button', { name: 'Done' }).click()
  await page.getByRole('button', { name: 'Cancel' }).click()

  // The command comes from the file that the application wrote, so this also proves that the
  // written entry can be started.
  const client = await connectClient(JSON.parse(readFileSync(config, 'utf8')).mcpServers['folvane-dev'])
  const edits = [{ page: 'One', find: 'came', replace: 'rose', reason: 'Stronger' }]
  await client.callTool({ name: 'suggest_edits', arguments: { book: 'Tides', letter: 'One word.', edits } })
  await page.locator('.paper .sugg-ins', { hasText: 'rose' }).waitFor({ timeout: 3000 })
  // A suggestion may show on the page but must not reach the file; the text there changes only
  // after the accept button.
  expect(saved()).toBe('The tide came.')
  await page.locator('.paper .sugg-accept').click()
  await expect.poll(saved).toBe('The tide rose.')

  // An AI app that works in the book's folder leaves its review there itself.
  const highlights = [{ page: 'One', find: 'The tide', reason: 'Which?', mark: true }]
  // This edit has no replacement and is marked, so it shows as a highlight with its reason in a
  // tip. The editor's name in the file returns further down, in the hint on where to paste.
  writeFiles(book, { [`${INBOX}/own.kvreview`]: JSON.stringify({ format: 2, editor: 'Codex', edits: highlights }) })
  await page.locator('.paper .ai-mark', { hasText: 'The tide' }).hover()
  await page.locator('.tip', { hasText: 'Which?' }).waitFor()
  expect(await axeFaults(page)).toEqual([])
  // The smaller window shrinks the page, and the button in it has to keep a height that can be
  // clicked.
  await app.resize(900, 600)
  const clear = page.getByRole('button', { name: 'Clear this highlight' })
  expect((await clear.boundingBox())?.height, 'the page is small, its buttons are not').toBeGreaterThan(13)
  await page.getByRole('button', { name: '✎ Suggest edit' }).click()
  await page.getByText('paste it into Codex').waitFor()
  await clear.click()
  await page.locator('.paper .ai-mark').waitFor({ state: 'detached' })
})
