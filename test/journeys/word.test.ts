/*
 * Sends a book out as a Word file, puts a tracked change into that same file and brings it back
 * in. The export supplies the document that is edited, so both directions are tested on one text.
 * Accepting the change must alter only the page it belongs to.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { readZip } from '../../src/core/archive/readZip'
import { axeFaults } from '../support/axe'
import { docx } from '../support/docx'
import { launchApp } from '../support/launchApp'
import { tempBook } from '../support/tempBook'
import { tempFolder } from '../support/tempFolder'
import { deleted, inserted } from '../support/trackedChanges'

test('a book goes out as a Word file, and a tracked change comes back onto its page', async () => {
  const { root } = await tempBook({ 'Chapters/One.md': 'The tide was out.', 'Chapters/Two.md': 'She walked *home*.' })
  const file = join(tempFolder(), 'Manuscript.docx')
  const app = await launchApp({ book: root })
  const { page } = app
  await page.getByText('The tide was out.').waitFor()

  await app.chooseMenu('File', 'Export as Word (.docx)…')
  await page.getByRole('radio', { name: 'The whole book' }).click()
  expect(await axeFaults(page)).toEqual([])
  await page.getByRole('button', { name: 'Export…' }).click()
  await app.answerBox('Save Anyway')
  await app.answerFileDialog(file)
  await page.getByText('is saved as a Word document').waitFor()

  const body = String((await readZip(readFileSync(file))).at(-1)?.data)
  // A tracked change stands beside runs, not inside one. So the open text and run are closed
  // before it, and a new run is opened for what follows: "She ", then "walked" deleted and "ran"
  // inserted, then the rest.
  const edited = body.replace('walked', `</w:t></w:r>${deleted('walked')}${inserted('ran')}<w:r><w:t>`)
  writeFileSync(file, await docx([], { more: { 'word/document.xml': edited } }))
  await app.chooseMenu('Editing', 'Open an Editor’s Word File…')
  await app.answerFileDialog(file)
  await page.getByRole('button', { name: 'Accept All on Page' }).click()
  // The asterisks must still be there: the change may not cost the next word its emphasis.
  await expect.poll(() => readFileSync(join(root, 'Chapters/Two.md'), 'utf8').trim()).toBe('She ran *home*.')
})
