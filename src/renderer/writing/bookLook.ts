// What the open book's style asks of the window besides a stylesheet.
import { textDirection } from '../../shared/book/languages'
import { chapterHead } from '../../shared/bookStyle/chapterNumbers'
import { fontFamily, lines, rule } from '../../shared/bookStyleCss/rules'
import { missingFonts, missingFontsNote } from '../../shared/fonts/missingFonts'
import { currentBookPage } from '../root/book'
import type { Root } from '../root/store'
import { paneDraftOf } from '../style/state'

/** What the open page takes from its book. Loading a page resets it, hence `loadedToken`. */
export function chapterHeadOf(root: Root) {
  const { project, current, editor, loadedToken } = root
  const direction = textDirection(project?.meta.language)
  const { kind, spaced } = currentBookPage(root) ?? {}
  const head = chapterHead(project?.chapters ?? [], current, paneDraftOf(root).style)
  return { editor, loadedToken, direction, kind, spaced, ...head }
}

export function showChapterHead(look: ReturnType<typeof chapterHeadOf>): void {
  const { editor, direction, kind, spaced, label, dropCap } = look
  const page = kind ? { kind, spaced } : null
  editor.chain().setBookDirection(direction).setBookPage(page).setChapterNumber(label).setDropCap(dropCap).run()
}

export function bookFontsOf({ project, userFonts }: Root) {
  return {
    userFonts,
    folder: project?.folder,
    text: project?.pageSetup.fontFamily,
    headings: project?.style.headingFont,
  }
}

/** Returns the effect that shows a notice about the book's missing fonts, and clears it when none is missing. */
export function tellMissingFonts(root: () => Root): (fonts: ReturnType<typeof bookFontsOf>) => void {
  let told: string | null = null
  return ({ userFonts, text = '', headings = '' }) => {
    if (!userFonts) return
    const missing = missingFonts(lines(rule('p', fontFamily(text)), rule('h1', fontFamily(headings))), userFonts)
    const stillShown = told !== null && root().notice === told
    told = missing.length > 0 ? missingFontsNote(missing) : null
    if (told || stillShown) root().showNotice(told)
  }
}
