/*
 * Makes cover designs for tests, either from bare layers on a plain background or from a theme.
 * Both start at 200 pages, and `more` is spread last so that a test can replace any default.
 */
import { type BookMeta, EMPTY_META } from '../../src/shared/book/details/details'
import { type CoverDesign, type CoverLayer, SERIF } from '../../src/shared/cover/design'
import { type CoverTheme, type ThemeStart, themeDesign } from '../../src/shared/cover/themes'

export const COVER_META: BookMeta = {
  ...EMPTY_META,
  title: 'Low Tide',
  subtitle: 'A year on the salt marsh',
  author: 'Marta Ellison',
  publisher: 'Curlew Press',
  description: 'The keeper went down slowly, counting every stair.',
}

/** For a KDP paperback of 200 white pages. */
export function coverOf(layers: CoverLayer[] = [], more?: Partial<CoverDesign>): CoverDesign {
  return { version: 1, background: '#1f2a44', paper: 'white', pages: 200, layers, ...more }
}

/**
 * Fonts and size are fixed, so two themes compared with these defaults differ only by what the
 * theme itself brings.
 */
export function startingCover(theme: CoverTheme, more?: Partial<ThemeStart>): CoverDesign {
  return themeDesign({ theme, fonts: { display: SERIF, body: SERIF }, pages: 200, size: 'trade6x9', ...more })
}
