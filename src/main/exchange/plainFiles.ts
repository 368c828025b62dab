// Books and reviews that travel as files: choosing one, and the warning that a saved one is not protected.

import { join } from 'node:path'
import { MAX_NAME_BYTES } from '../../core/files/fitName'
import { cutToBytes } from '../../shared/values'
import { chooseOne } from '../book/dialogs'
import type { Host } from '../host'
import { logFailure } from '../logFailure'

/**
 * The keys are the values `plainFileOk` takes for `what`, so a new kind of file needs its warning
 * here before a caller can name it.
 */
const WARNINGS = {
  book: {
    message: 'This file is not protected',
    detail:
      'Anyone who gets this file can open and read the whole book: it is not locked or encrypted, and it can be passed on. Sending through Folvane (with an account) keeps the book to the people you invite.',
  },
  review: {
    message: 'This review file is not protected',
    detail:
      'Anyone who gets this file can read your changes and Notes, and the passages they are about. Returning through Folvane (with an account) keeps them between you and the author.',
  },
}

/**
 * True means that the file may be written. Once the warning has been switched off it answers
 * without a box, for books and reviews alike.
 */
export async function plainFileOk({ shell, window, settings }: Host, what: keyof typeof WARNINGS): Promise<boolean> {
  if ((await settings.get()).plainFileWarningOff) return true
  const { button, checked } = await shell.showBox(
    {
      kind: 'warning',
      ...WARNINGS[what],
      buttons: ['Save Anyway', 'Cancel'],
      defaultButton: 0,
      cancelButton: 1,
      checkbox: { label: 'Don’t warn me again on this computer' },
    },
    window.get(),
  )
  // A tick in the checkbox counts for nothing when the user cancels.
  if (button !== 0) return false
  // A setting that cannot be stored is logged and does not stop the saving; the warning then comes
  // again next time.
  if (checked) await settings.update({ plainFileWarningOff: true }).catch(logFailure)
  return true
}

interface FileKind {
  /** What the dialog calls this kind of file. */
  kind: string
  /** Without the dot. */
  extension: string
}

interface FileToSave extends FileKind {
  title: string
  /** Without the extension. */
  name: string
}

export function askForFile(host: Host, title: string, { kind, extension }: FileKind): Promise<string | undefined> {
  return chooseOne(host, { title, pick: 'file', filters: [{ name: kind, extensions: [extension] }] })
}

/** A save dialog that starts on the Desktop. */
export function askWhereToSave({ shell, window, env }: Host, file: FileToSave): Promise<string | undefined> {
  const { title, name, kind, extension } = file
  // The name is shortened by bytes, because accented letters take more than one. The extension and
  // its dot are left room first: `kvbook` takes 7 bytes off the limit, so a long title cannot push
  // it out.
  const path = join(env.paths.desktop, `${cutToBytes(name, MAX_NAME_BYTES - extension.length - 1)}.${extension}`)
  return shell.showSaveDialog({ title, path, filters: [{ name: kind, extensions: [extension] }] }, window.get())
}
