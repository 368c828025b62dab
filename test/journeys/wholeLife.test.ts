/*
 * Follows one novel through the whole app: draft, settings, editor's review, AI suggestion,
 * published files and a paid print order. The author and the editor run separate apps against one
 * stub backend, which carries the review between them. Every stage builds on the one before, so
 * the order of the steps matters. The edits made along the way are then looked for in the interior
 * PDF, the Kindle file and the file that the printer gets.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { PDFDict, PDFDocument, PDFName } from '@cantoo/pdf-lib'
import { expect, test } from 'vitest'
import type { AccountKind } from '../../src/shared/account/status'
import { addExchange } from '../support/backend/exchangeSchema'
import { onlineApp } from '../support/backend/onlineApp'
import { addPrintShop } from '../support/backend/printSchema'
import { StubBackend } from '../support/backend/stubBackend'
import { addConnector, editAndReturn, inviteAndSend, makeKindle, makePdf, onlyFile, person } from '../support/bookSteps'
import { connectClient } from '../support/connector'
import { docx, heading, paragraph } from '../support/docx'
import { fillOrderForm, press } from '../support/orderedBook'
import { prose } from '../support/printedBook'
import { epubFaults, readEpub } from '../support/readEpub'
import { readPdf } from '../support/readPdf'
import { tempFolder } from '../support/tempFolder'

/** Some twelve pages each: the printer takes no thinner book. */
function chapter(title: string, opening: string): string[] {
  // The filler comes as HTML, so the pattern takes out the text between each pair of paragraph
  // tags. The opening goes before it as a paragraph of its own, which gives later steps a sentence
  // to find.
  const rest = [...prose(40).matchAll(/<p>(.*?)<\/p>/g)].map(([, text]) => text!)
  return [heading(title), ...[opening, ...rest].map((text) => paragraph(text))]
}

const DRAFT = [
  ...chapter('Ebb', 'The water is low.'),
  ...chapter('Slack', 'Nothing moves.'),
  ...chapter('Flood', 'It comes back.'),
]

/**
 * Text read back from a PDF or an e-book may break lines elsewhere or set a title in capitals.
 * Without white space and case, "Small Tides" and "SMALL\nTIDES" both become "smalltides".
 */
const squeezed = (text: string) => text.replace(/\s/g, '').toLowerCase()

/**
 * Font names sit in the PDF's descriptor dictionaries, so this walks through every indirect
 * object. One that is no dictionary, or has no FontName, yields an empty list, which flatMap
 * drops. The names are joined because an embedded font's name may carry a subset prefix, so the
 * caller looks for a part of it.
 */
async function fontsOf(pdf: Uint8Array): Promise<string> {
  const objects = (await PDFDocument.load(pdf)).context.enumerateIndirectObjects()
  return objects.flatMap(([, object]) => (object instanceof PDFDict && object.get(PDFName.of('FontName'))) || []).join()
}

test('a Word draft becomes a book, is edited, published and ordered', { timeout: 600_000 }, async () => {
  const desk = tempFolder({ 'Tides.docx': Buffer.from(await docx(DRAFT, { title: 'Tides' })) })
  const config = join(desk, 'config.json')
  const backend = new StubBackend()
  addExchange(backend)
  const shop = addPrintShop(backend)
  // The kind of account is set before the sign-in, so that the app finds it on the profile from
  // its first look. Both people get the same config path, in the folder that also holds the draft.
  async function signedIn(email: string, kind: AccountKind) {
    backend.profileOf(email).kind = kind
    const app = await onlineApp(backend, { env: { MRVA_CLAUDE_CONFIG: config } })
    await app.signIn(email)
    return person(app, email)
  }
  const [ada, ed] = await Promise.all([signedIn('ada@books.example', 'author'), signedIn('ed@desk.example', 'editor')])
  const { app } = ada
  const { page } = app
  const book = join(app.home, 'Documents', 'Tides')

  // The draft comes in.
  await ada.press('New Book…')
  await page.getByRole('button', { name: /^Yes, I have a draft/ }).click()
  await ada.press('Choose Folder or Files…')
  await app.answerFileDialog(join(desk, 'Tides.docx'))
  await page.getByRole('radio', { name: 'Fiction (novel)' }).click()
  await ada.press('Next')
  await ada.press('Create Book')
  await page.locator('.paper').getByText('The water is low.').waitFor()

  // It gets its look, its details and its cover.
  await app.chooseMenu('File', 'Book Settings…')
  await page.getByRole('radio', { name: 'Fiction #2' }).click()
  await ada.goTo(/^Details/)
  await page.getByLabel('Book title').fill('Small Tides')
  await page.getByLabel('Author', { exact: true }).fill('Ada Marsh')
  await page.getByLabel('Back cover description').fill('A year on the salt marsh.')
  await ada.goTo(/^Cover/)
  await page.getByRole('button', { name: /^Theme 1/ }).click()
  await page.locator('[data-layer]', { hasText: 'Small Tides' }).first().waitFor()
  await ada.goTo(/^Chapters/)

  // It goes to an editor, and comes back.
  await ed.goTo(/^Editing/)
  await inviteAndSend(ada, ed)
  await editAndReturn(ed, 'The water is low.', ' Gulls wait.')
  await ed.sees('Your review of version 1 is with Ada Marsh')
  await ada.press('Check for updates')
  await ada.goTo(/^Editing/)
  await ada.press('Open Review')
  await ada.press('Accept All on Page')

  // The author's AI app suggests a word, on a page that is not open.
  await addConnector(app)
  await ada.press('Done')
  await ada.press('Cancel')
  // The connector's entry is read from the config file that the app was pointed to by its
  // environment, so the client connects with what the app really wrote there.
  const client = await connectClient(JSON.parse(readFileSync(config, 'utf8')).mcpServers['folvane-dev'])
  const edits = [{ page: 'Flood', find: 'It comes back.', replace: 'It surges back.', reason: 'Stronger' }]
  await client.callTool({ name: 'suggest_edits', arguments: { book: 'Small Tides', letter: 'One word.', edits } })
  await app.unfold('Chapters')
  await page.locator('.sidebar .is-review', { hasText: 'Flood' }).click()
  await ada.press('Accept All on Page')

  // It is published.
  expect(await makePdf(app)).toContain('Paperback interior created')
  await ada.goTo(/^Cover/)
  await ada.press('Export for KDP')
  await ada.sees('The paperback cover for')
  // The review's notice was never put away, and would lie over that note.
  await page.locator('.notices > *').waitFor({ state: 'detached' })
  await ada.press('Create Thumbnail')
  await ada.sees('The thumbnail is made')
  expect(await makeKindle(app)).toContain('Kindle file created')

  // Each sentence stands for a stage: the first two for the details that were filled in, "Gulls
  // wait." for the editor's insertion, "surges" for the accepted suggestion. "Nothing moves." must
  // come through untouched.
  const sentences = ['Small Tides', 'Ada Marsh', 'The water is low. Gulls wait.', 'Nothing moves.', 'It surges back.']
  // Gives back the sentences that are lacking, not a yes or no, so a failed comparison with the
  // empty list names them.
  const missingFrom = (text: string) => sentences.filter((sentence) => !squeezed(text).includes(squeezed(sentence)))
  const textOf = (pages: { body: string }[]) => pages.map(({ body }) => body).join('')

  const pdf = onlyFile(join(book, 'Publish'), '.pdf')
  const interior = await readPdf(pdf)
  expect(missingFrom(textOf(interior))).toEqual([])
  expect(await fontsOf(pdf)).toContain('CrimsonPro')

  const [cover] = await readPdf(onlyFile(join(book, 'Cover'), '.pdf'))
  // The description was only typed into the book's details, so finding it here shows that the
  // cover takes its text from them.
  expect(squeezed(cover!.body)).toContain(squeezed('A year on the salt marsh.'))
  // Two sides with their bleed, and a spine as thick as these pages.
  expect(cover!.size[0]! / 72).toBeCloseTo(12.25 + interior.length * 0.0025, 2)

  const epub = onlyFile(join(book, 'Publish'), '.epub')
  expect(await epubFaults(epub)).toEqual([])
  const entries = await readEpub(epub)
  const texts = Object.entries(entries).flatMap(([name, text]) => (name.startsWith('text/') ? text : []))
  // Tags are cut out first, since markup in the middle of a sentence would keep it from matching.
  expect(missingFrom(texts.join('').replace(/<[^>]*>/g, ''))).toEqual([])
  expect(entries['content.opf']).toContain('cover-image')

  // Copies are ordered, and the printer gets the same words.
  await fillOrderForm(app)
  await ada.press('Preview the Book')
  const preview = await app.window('orderPreview')
  await preview.page.getByText(/^Ready to print/).waitFor()
  // The press is handed to closing, so that the wait for the window's end is tied to the click
  // that causes it.
  await preview.closing(() => press(preview.page, 'Approve'))
  await page.getByLabel('I hold the rights').check()
  await page.getByRole('button', { name: /^Pay \$/ }).click()
  // Payment takes place at an address outside the app. The shop may settle only once that address
  // has been opened, or the order would be paid before the author was sent to pay.
  await expect.poll(app.openedAddresses).toHaveLength(1)
  shop.settle()
  await ada.sees('Paid — thank you.')
  // The file is taken from the backend's storage under the order's id, not from the book's folder,
  // so this checks what was uploaded.
  const ordered = backend.objects.get(`print/orders/${shop.orders[0]!.id}/interior.pdf`)!
  expect(missingFrom(textOf(await readPdf(ordered.bytes)))).toEqual([])
})
