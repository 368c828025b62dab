// The stages of a book's life in real windows, for the journeys that go through them.

import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import type { App } from './launchApp'
import { tempFolder } from './tempFolder'

export function person<Driven extends App>(app: Driven, email: string) {
  return {
    app,
    email,
    press: (name: string) => app.page.getByRole('button', { name, exact: true }).click(),
    goTo: (name: RegExp) => app.page.getByRole('tab', { name }).click(),
    sees: (text: string) => app.page.getByText(text).first().waitFor(),
  }
}

type Person = ReturnType<typeof person>

/** Sends the open book. The editor has Editing in front, where it is then listed. */
export async function inviteAndSend(author: Person, editor: Person): Promise<void> {
  await author.app.chooseMenu('Editing', 'Send to Editor…')
  await author.app.page.getByLabel('Editor’s email address').fill(editor.email)
  await author.press('Invite')
  await author.sees('Asked, not answered yet')

  await editor.press('Check for updates')
  await editor.press('Accept')
  await editor.sees('Opens when the author sends a version.')
  await author.press('Send Version 1')
  await author.sees('Version 1 is on its way')

  await editor.press('Check for updates')
  await editor.app.page.getByRole('tab', { name: 'Sent to Me 1' }).waitFor()
}

/** Opens the book that is listed in Editing, types after a short paragraph of its first chapter, and returns it. */
export async function editAndReturn({ app, press }: Person, paragraph: string, words: string): Promise<void> {
  await press('Open')
  await app.answerFileDialog(tempFolder())
  await app.page.locator('.ProseMirror[contenteditable="true"]').getByText(paragraph).click()
  await app.frame.keyboard.press('End')
  await app.frame.keyboard.type(words)
  await app.chooseMenu('Editing', 'Return to Author…')
  await app.page.getByLabel('Your name').fill('Ed Quill')
  await app.page.getByRole('dialog').getByRole('button', { name: 'Return to Author', exact: true }).click()
}

/** Writes the connector into the file that `MRVA_CLAUDE_CONFIG` names. Its two dialogs stay open. */
export async function addConnector({ page, answerBox }: App): Promise<void> {
  await page.locator('.sb-settings').click()
  await page.getByRole('tab', { name: 'AI', exact: true }).click()
  await page.getByText('Connect Your AI App…').click()
  await page.getByText('Add to Claude Desktop…').click()
  await answerBox('Add to Claude Desktop')
  await page.locator(':focus', { hasText: 'Take It Out…' }).and(page.locator('button')).waitFor()
}

/** Returns what the Publish dialog says at its end, and closes it. */
export async function publishOutcome({ page, frame }: App): Promise<string> {
  const dialog = page.getByRole('dialog').filter({ hasText: /(interior|file) created|Could not create/ })
  const text = await dialog.innerText()
  await frame.keyboard.press('Escape')
  await dialog.waitFor({ state: 'detached' })
  return text
}

async function publish(app: App, target: RegExp, button: string): Promise<string> {
  await app.chooseMenu('File', 'Publish…')
  await app.page.getByRole('radio', { name: target }).click()
  await app.page.getByRole('button', { name: button }).click()
  return publishOutcome(app)
}

export const makePdf = (app: App) => publish(app, /^Paperback/, 'Create Book PDF')
export const makeKindle = (app: App) => publish(app, /^Kindle/, 'Create Kindle File')

/** The one file of its kind in a folder. */
export function onlyFile(folder: string, extension: string): Buffer {
  const names = readdirSync(folder).filter((name) => name.endsWith(extension))
  expect(names).toHaveLength(1)
  return readFileSync(join(folder, names[0]!))
}
