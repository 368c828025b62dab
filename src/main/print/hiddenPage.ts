import type { HiddenPage, PageName, SchemeHandler, Shell } from '../../desktop/port'
import { ASSET_SCHEME } from '../../shared/book/pictures/assetUrl'
import { USER_FONT_SCHEME } from '../../shared/fonts/userFonts'
import type { Environment } from '../environment'
import { userFontHandler } from '../fonts/userFonts'

/** What laying out a book or drawing a cover needs of the host. */
export interface Renderer {
  shell: Pick<Shell, 'openHiddenPage' | 'pictures'>
  env: Pick<Environment, 'dataFolder' | 'outFolder'>
}

/** A hidden page that can load the book's pictures and the added fonts. */
export function openHiddenPage({ shell, env }: Renderer, page: PageName, assets: SchemeHandler): Promise<HiddenPage> {
  const schemes = { [ASSET_SCHEME]: assets, [USER_FONT_SCHEME]: userFontHandler(env.dataFolder) }
  return shell.openHiddenPage({ page, schemes })
}
