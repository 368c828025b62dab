import { type CSSProperties, type ReactNode, useId, useMemo } from 'react'
import { pageLanguage, textDirection } from '../../shared/book/languages'
import { CLASS, PROPERTY, sheetClass } from '../../shared/book/markup'
import { type PageKind, readsAsChapter } from '../../shared/book/pages/pages'
import type { PageSetup } from '../../shared/book/paper/pageSetup'
import { PAGE_SIZES } from '../../shared/book/paper/pageSizes'
import type { BookStyle } from '../../shared/bookStyle/bookStyle'
import { BASE_CSS } from '../../shared/bookStyleCss/baseCss'
import { bookStyleCss } from '../../shared/bookStyleCss/bookStyleCss'
import { pageCss } from '../../shared/bookStyleCss/pageCss'
import { completeFontList, FONT_STACKS } from '../../shared/fonts/fontList'
import { useKeptPlace } from './keepPlace'
import { usePageEstimate } from './pageEstimate'
import './pageSheet.css'
import './pageBlocks.css'

interface PageSheetProps {
  pageSetup: PageSetup
  bookStyle: BookStyle
  language?: string
  /** Only the pages of the book itself are set in its style. */
  look: 'book' | 'journal'
  pageKind?: PageKind
  /** Inches from the top edge, when the page has a start of its own. */
  pageStart?: number
  spaced?: boolean
  classic?: boolean
  /** Draws a line where each printed page is estimated to end. */
  layout?: boolean
  zoom?: number
  /** The text takes no focus then, so the desk does, to be scrolled by keyboard. */
  readOnly?: boolean
  onPageEstimate?(pages: number): void
  onPress?(event: MouseEvent): void
  /** The editor. */
  content: ReactNode
}

/** The open page as a sheet of the book's paper, on its desk. */
export function PageSheet(props: PageSheetProps) {
  const {
    pageSetup,
    bookStyle,
    language,
    look,
    pageKind = 'chapter',
    pageStart,
    classic,
    layout = false,
    zoom = 1,
  } = props
  const isBook = look === 'book'
  const isChapter = isBook && readsAsChapter(pageKind)
  const isSpaced = isChapter && props.spaced
  const direction = textDirection(language)
  const { width, height } = PAGE_SIZES[pageSetup.size]
  const { top, right, bottom, left } = pageSetup.margins
  const { ref: text, breaks } = usePageEstimate(height - top - bottom, layout, props.onPageEstimate)
  useKeptPlace(text, zoom)

  // Two sheets may be mounted at once, each with its own style. The editing area has the class of its page's section in
  // the book (`blockClasses`). pageSheet.css relies on this rule's specificity: one class.
  const ownClass = `sheet${useId()}`
  const css = useMemo(
    () => `.${ownClass} {\n${BASE_CSS}${pageCss(pageSetup, bookStyle)}${bookStyleCss(bookStyle, 'screen', direction)}}`,
    [ownClass, pageSetup, bookStyle, direction],
  )

  const classes = [
    CLASS.sheet,
    ownClass,
    `is-${look}`,
    classic && 'is-classic',
    layout && 'is-layout',
    isChapter && 'is-chapter',
    isSpaced && CLASS.spacedSheet,
    isBook && !isChapter && `is-front ${sheetClass(pageKind)}`,
  ]
  // Print takes the same for a book that names no font.
  const font = pageSetup.fontFamily || (isBook ? FONT_STACKS.georgia : undefined)
  const measures = {
    '--zoom': zoom,
    '--page-width': `${width}in`,
    [PROPERTY.pageHeight]: `${height}in`,
    [PROPERTY.marginTop]: `${top}in`,
    '--margin-right': `${right}in`,
    [PROPERTY.marginBottom]: `${bottom}in`,
    '--margin-left': `${left}in`,
    [PROPERTY.pageStart]: pageStart === undefined ? undefined : `${pageStart}in`,
    '--doc-line-height': isBook ? bookStyle.lineSpacing : undefined,
    '--doc-font-family': font && completeFontList(font),
    '--doc-font-size': pageSetup.fontSize || undefined,
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a press only leads to the text, which the keyboard reaches itself
    <div
      className="desk"
      tabIndex={props.readOnly ? 0 : undefined}
      onMouseDown={({ nativeEvent }) => props.onPress?.(nativeEvent)}
    >
      {isBook && <style>{css}</style>}
      <div
        className={classes.filter(Boolean).join(' ')}
        lang={pageLanguage(language)}
        dir={direction}
        style={measures as CSSProperties}
      >
        {/* The book's right-to-left rules look for the direction on an element around the section, within the sheet. */}
        <div ref={text} dir={direction}>
          {props.content}
        </div>
        {breaks.map((at, index) => (
          <div key={index} className="page-end" aria-hidden="true" style={{ translate: `0 ${at}px` }}>
            page {index + 2}
          </div>
        ))}
      </div>
    </div>
  )
}
