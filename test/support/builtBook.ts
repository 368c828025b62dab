/*
 * Runs the publisher's XHTML builder on a few pages made up by a test. Defaults for page, style
 * and metadata lie under what the test gives, so it states only what matters to it. One merged set
 * of metadata serves both the builder and the default spreads.
 */
import { schemaFor } from '../../src/renderer/editor/model/schema'
import { spreadBookInfo } from '../../src/renderer/editor/pageSpread'
import { buildBookXhtml } from '../../src/renderer/publish/buildBookXhtml'
import type { InputPage } from '../../src/renderer/publish/includedPages'
import { FOR_KINDLE, FOR_PRINT } from '../../src/renderer/publish/jobs'
import { type BookMeta, EMPTY_META } from '../../src/shared/book/details/details'
import { NEW_BOOK_FOLDERS } from '../../src/shared/book/folders'
import type { BookFormat } from '../../src/shared/book/formats'
import { DEFAULT_PAGE_SETUP } from '../../src/shared/book/paper/pageSetup'
import { type BookStyle, DEFAULT_BOOK_STYLE } from '../../src/shared/bookStyle/bookStyle'

export interface BookOptions {
  format?: BookFormat
  /**
   * Switches the whole set of job settings, from FOR_KINDLE to FOR_PRINT.
   */
  print?: boolean
  style?: Partial<BookStyle>
  meta?: Partial<BookMeta>
}

/** The package of these pages. Unless they say otherwise they are chapters named "Page", in Markdown, for the e-book. */
export function builtBook(pages: Partial<InputPage>[], { format = 'markdown', print, style, meta }: BookOptions = {}) {
  const book = { meta: { ...EMPTY_META, ...meta }, folders: NEW_BOOK_FOLDERS, pageSetup: DEFAULT_PAGE_SETUP }
  return buildBookXhtml(
    schemaFor(format),
    book.meta,
    pages.map(({ name = 'Page', ...page }) => {
      // The given page is spread last and wins over the defaults. `name` was taken out before, so
      // `shownName` follows it: a page with only the name "Tide" is shown as "Tide" too.
      return { file: 'Chapters/Page.md', name, shownName: name, kind: 'chapter', text: '', ...page }
    }),
    {
      format,
      folders: NEW_BOOK_FOLDERS,
      style: { ...DEFAULT_BOOK_STYLE, ...style },
      defaultSpreads: spreadBookInfo(book),
      ...(print ? FOR_PRINT : FOR_KINDLE),
    },
  )
}
