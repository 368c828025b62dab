// Sample pages in a book's look. Each has a shadow root, so its stylesheet reaches no other sample and not the open
// page, and changing it makes the browser restyle nothing else.
import { type CSSProperties, useLayoutEffect, useMemo, useRef } from 'react'
import { ATTRIBUTE, CLASS, dropCapLinesClass } from '../../shared/book/markup'
import { PAGE_SIZES, type PageSizeId } from '../../shared/book/paper/pageSizes'
import type { BookStyle } from '../../shared/bookStyle/bookStyle'
import { chapterHeadLabel } from '../../shared/bookStyle/chapterNumbers'
import { type RoleId, STYLES } from '../../shared/bookStyle/roles'
import type { BookLook } from '../../shared/bookStyle/savedLooks'
import { BASE_CSS } from '../../shared/bookStyleCss/baseCss'
import { bookStyleCss } from '../../shared/bookStyleCss/bookStyleCss'
import { completeFontList, FONT_STACKS } from '../../shared/fonts/fontList'

const PREVIEW_SHEET_WIDTH = 210
/** A sample shows 11 pt as 8.5 px. */
const PIXELS_PER_POINT = 8.5 / 11

const line = (role: RoleId, text: string) => `<p ${ATTRIBUTE.role}="${role}">${text}</p>`
const BLANK = '<p>&nbsp;</p>'

const SAMPLE_PAGES = {
  title: `<p class="sample-title">The Lighthouse</p>
${line('subtitle', 'A Novel of the Northern Shore')}
${line('author', 'Marian Thorne')}
${BLANK}
${line('epigraph', 'The sea does not keep what it is given.')}
${line('attribution', '— Old saying')}
${BLANK}
${line('dedication', 'For the keepers')}
${BLANK}
${line('copyright', 'Copyright © 2026 Marian Thorne. All rights reserved.')}
${line('copyright', 'ISBN 978-0-000000-00-0 (paperback)')}`,

  chapter: `<h1>The Lighthouse</h1>
<p>The tide came in before dawn, as it always had, and the keeper was already awake to watch it cover the rocks.</p>
<h2>The Lamp</h2>
<p>By the time the lamp was out, the harbour below had filled with small boats.</p>
<blockquote><p>The sea does not keep what it is given.</p></blockquote>
<h3>Oil and Wicks</h3>
<p>He went down slowly, counting the steps from habit.</p>
<h4>Stores</h4>
<p class="${CLASS.entry}">Wick: the woven cord that draws the oil up to the flame.</p>
<div class="${CLASS.illus}"><p class="${CLASS.caption}">The lamp room, 1898</p></div>`,

  plain: `<h1>The Lighthouse</h1>
<p>The tide came in before dawn, as it always had, and the keeper was already awake to watch it cover the rocks one by one.</p>
<p>By the time the lamp was out, the harbour below had filled with small boats, and someone was calling up the stairs with news from the mainland.</p>
<p>He went down slowly, counting the steps from habit.</p>`,
}

type SamplePage = keyof typeof SAMPLE_PAGES

/** What the editor's own stylesheets add on the open page. */
const SCREEN_BASE = `line-height: 1.35; text-align: justify;
.sample-title { margin: 18% 0 0.5em; font-size: 2em; font-weight: bold; line-height: 1.2; text-align: center; text-indent: 0; }`

/** The page on which a kind of paragraph can be seen. */
export function samplePageOf(role: RoleId): SamplePage {
  return STYLES.find(({ id }) => id === role)?.group === 'Front matter' ? 'title' : 'chapter'
}

function sampleCss(style: BookStyle): string {
  return `div {\n${SCREEN_BASE}\n${BASE_CSS}${bookStyleCss(style, 'screen')}}`
}

export const heightRatio = (size: PageSizeId) => PAGE_SIZES[size].height / PAGE_SIZES[size].width

interface Props {
  /** Without one, the sheet is blank. */
  look?: BookLook
  page: SamplePage
  size: PageSizeId
  /** In pixels. The sheet is scaled, so its lines break as they do at full width. */
  width?: number
}

export function SampleSheet({ look, page, size, width = PREVIEW_SHEET_WIDTH }: Props) {
  const host = useRef<HTMLSpanElement>(null)
  const style = look?.style
  const css = useMemo(() => style && sampleCss(style), [style])
  const number = style && chapterHeadLabel(1, style)
  const dropCap = style?.dropCap

  useLayoutEffect(() => {
    const shadow = host.current?.shadowRoot ?? host.current?.attachShadow({ mode: 'open' })
    if (!shadow) return
    shadow.innerHTML = css ? `<style></style><div lang="en">${SAMPLE_PAGES[page]}</div>` : ''
    if (css) shadow.querySelector('style')?.append(css)
    if (number) shadow.querySelector('h1')?.setAttribute(ATTRIBUTE.chapterNumber, number)
    if (dropCap) shadow.querySelector('h1 + p')?.classList.add(dropCapLinesClass(dropCap))
  }, [css, page, number, dropCap])

  const sheet: CSSProperties = {
    width: PREVIEW_SHEET_WIDTH,
    minHeight: PREVIEW_SHEET_WIDTH * heightRatio(size),
    scale: width / PREVIEW_SHEET_WIDTH,
    fontFamily: completeFontList(look?.fontFamily || FONT_STACKS.georgia),
    fontSize: (Number.parseFloat(look?.fontSize ?? '') || 11) * PIXELS_PER_POINT,
  }
  // The chapter page may run longer than the paper, or its entry and caption would be cut off.
  const paper = { width, [page === 'chapter' ? 'minHeight' : 'height']: width * heightRatio(size) }
  return (
    <span className="sample-sheet" style={paper} aria-hidden="true">
      <span ref={host} style={sheet} />
    </span>
  )
}
