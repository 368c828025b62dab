import { CLASS } from '../../shared/book/markup'
import { isInContents } from '../../shared/book/pages/pages'
import { escapeHtml } from '../../shared/escapeHtml'
import { chapterSubtitleOf } from '../editor/model/pageTitle'
import { element } from './element'
import type { IncludedPage } from './includedPages'
import type { PackageContext, PackageOptions } from './packageOptions'

export interface ContentsEntry {
  title: string
  id: string
  part: boolean
  byline: string
}

export function contentsOf(pages: IncludedPage[], { style, values }: PackageContext): ContentsEntry[] {
  return pages
    .filter(({ kind }) => isInContents(kind))
    .map(({ title, id, kind, doc }) => {
      const part = kind === 'part'
      return { title, id, part, byline: style.contentsBylines && !part ? chapterSubtitleOf(doc, values) : '' }
    })
}

export function contentsXhtml(entries: ContentsEntry[], { target, pageHref }: PackageOptions): string {
  // The layout writes the page's number here.
  const folio = target === 'print' ? element('span', { class: CLASS.tocPage }, '000') : ''
  const titled = entries.filter(({ title }) => title)
  const items = titled.map(({ title, id, part, byline }) => {
    const words = escapeHtml(title) + (byline && element('span', { class: CLASS.tocByline }, escapeHtml(byline)))
    const line = pageHref ? element('a', { href: pageHref(id) }, words + folio) : words
    return element('li', { class: part && CLASS.tocPart }, line)
  })
  return element('ol', { class: CLASS.tocList }, items.join(''))
}
