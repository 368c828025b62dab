import { FONT_STACKS } from '../fonts/fontList'
import type { BookStyle } from './bookStyle'
import { cleanStyle } from './cleanStyle'
import { withoutOutputSettings } from './outputSettings'
import type { OwnTheme } from './savedLooks'
import { fiction } from './themes/fiction'
import { memoir } from './themes/memoir'
import { romantasy } from './themes/romantasy'
import { selfHelp } from './themes/selfHelp'
import { technical } from './themes/technical'
import type { Look, Theme } from './themes/theme'
import { thriller } from './themes/thriller'
import { workbook } from './themes/workbook'

export const THEMES: readonly Theme[] = [fiction, selfHelp, thriller, memoir, romantasy, workbook]

/** Offered nowhere; kept so that the books set in them are still recognised. */
export const RETIRED_THEMES: readonly Theme[] = [technical]

const BOOK_TYPE_THEMES = new Map([
  ['romantasy', romantasy],
  ['memoir', memoir],
  ['self-help', selfHelp],
  ['nonfiction', selfHelp],
])

/** A new book starts in the first look of this theme. */
export function themeForBookType(bookType: string): Theme {
  return BOOK_TYPE_THEMES.get(bookType) ?? fiction
}

/** The themes that a screen offers. */
export function themeList(view: string, ownThemes: readonly OwnTheme[] = []): Theme[] {
  return [...THEMES.filter((theme) => view === 'editor' || theme !== workbook), ...ownThemes.map(ownThemeEntry)]
}

function ownThemeEntry({ id, label }: OwnTheme): Theme {
  return {
    id,
    label,
    tab: label,
    cover: {
      background: '#e4e4e7',
      ink: '#27272a',
      accent: '#71717a',
      font: FONT_STACKS.georgia,
      line: 'your own theme',
    },
    note: 'A theme of your own',
    looks: [],
  }
}

/** The ready-made look that a book is set in. A book with a slot mark has none: it is told by its numbered style. */
export function matchingLook(
  fontFamily: string | undefined,
  fontSize: string | undefined,
  style: BookStyle,
): { theme: Theme; look: Look } | undefined {
  const wanted = comparable(style)
  const matches = [...THEMES, ...RETIRED_THEMES]
    .flatMap((theme) => [...theme.looks, ...(theme.retired ?? [])].map((look) => ({ theme, look })))
    .filter(({ look }) => look.fontFamily === fontFamily && look.fontSize === fontSize)
    .filter(({ look }) => comparable(look.style) === wanted)
  return matches.find(({ theme }) => theme.id === style.theme) ?? matches[0]
}

function comparable(style: BookStyle): string {
  return JSON.stringify(cleanStyle({ ...withoutOutputSettings(style), theme: '' }))
}
