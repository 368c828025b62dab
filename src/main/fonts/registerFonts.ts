/*
 * Connects the host's font calls to the functions that list, remove and add fonts in its data
 * folder. Adding first asks for a zip, and gives null when none is picked.
 */
import type { OpenDialog } from '../../desktop/port'
import { Refusal } from '../../shared/errors'
import { type AddFontResult, userFontKind } from '../../shared/fonts/userFonts'
import type { Host } from '../host'
import { addFontZipFile, removeUserFont, userFonts } from './userFonts'

const ZIP_DIALOG: OpenDialog = {
  title: 'Choose a font’s zip from Google Fonts',
  pick: 'file',
  filters: [{ name: 'Font zip', extensions: ['zip'] }],
}

export function registerFonts({ handle, shell, window, env }: Host): void {
  handle('userFonts', () => userFonts(env.dataFolder))
  handle('removeUserFont', (family) => removeUserFont(env.dataFolder, family))
  handle('addFontZip', async (kind): Promise<AddFontResult | null> => {
    const [path] = await shell.showOpenDialog({ ...ZIP_DIALOG, startAt: env.paths.downloads }, window.get())
    if (!path) return null
    try {
      // An unknown kind becomes `serif` instead of failing the add.
      return { ok: true, font: await addFontZipFile(env.dataFolder, path, userFontKind(kind)?.id ?? 'serif') }
    } catch (failure) {
      // A refusal's sentence is a normal result; other failures, such as a full disk, still reject
      // the call.
      if (failure instanceof Refusal) return { ok: false, error: failure.message }
      throw failure
    }
  })
}
