// The browser's print dialog takes the orientation and the duplex mode from the PDF, but not the paper.

import type { PaperName } from '../port'
import { nextEvent, type Session } from './pipe'

export const PRINT_DIALOG = 'chrome://print/'

const MEDIA_NAMES: Record<PaperName, string> = { letter: 'NA_LETTER', a4: 'ISO_A4' }

/** Runs in the dialog. Chooses the paper once for each printer, so that the user can still choose another. */
const choosePaper = (name: string) => `{
  let done
  setInterval(() => {
    const app = document.querySelector('print-preview-app')
    const capabilities = app?.destination_?.capabilities
    const paper = capabilities?.printer.media_size?.option.find(({ name }) => name === '${name}')
    if (!paper || done === capabilities) return
    done = capabilities
    app.setSetting('mediaSize', paper)
  }, 200)
}`

/** For the next dialog that opens. It uses the dialog's private functions: where they change, nothing is preset. */
export async function presetPaper(browser: Session, paper: PaperName): Promise<void> {
  const { targetInfo } = await nextEvent(browser, 'Target.targetInfoChanged', ({ targetInfo }) =>
    targetInfo.url.startsWith(PRINT_DIALOG),
  )
  const { sessionId } = await browser.ask('Target.attachToTarget', { targetId: targetInfo.targetId, flatten: true })
  await browser.child(sessionId).ask('Runtime.evaluate', { expression: choosePaper(MEDIA_NAMES[paper]) })
  browser.tell('Target.detachFromTarget', { sessionId })
}
