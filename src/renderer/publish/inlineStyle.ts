// Styles set by hand, as they go out. Lengths become relative, so that they follow the type size of the book, or of the
// e-book’s reader.

import { PROPERTY } from '../../shared/book/markup'
import { POINTS_PER_INCH } from '../../shared/book/paper/pageSizes'
import { completeFontList } from '../../shared/fonts/fontList'
import { decimal } from '../../shared/values'

interface Setting {
  tag: string
  print: boolean
  /** The element's em is not the text's. */
  resized: boolean
  /** In points. */
  textSize?: number
}

function valueIn(name: string, value: string, { print, resized, textSize = 12 }: Setting): string {
  if (name === 'font-family' && print) return completeFontList(value)
  const [, figure, unit] = /^(\d*\.?\d+)(pt|in)$/.exec(value) ?? []
  if (!figure) return value
  // Rounded more, a line that just holds its last word on screen would not hold it on paper.
  const ems = decimal((Number(figure) * (unit === 'in' ? POINTS_PER_INCH : 1)) / textSize, 5)
  const ofText = resized || (name === 'font-size' && unit === 'pt')
  return print && ofText ? `calc(var(${PROPERTY.bookText}, 1em) * ${ems})` : `${ems}em`
}

export function inlineStyleToEm(style: string, setting: Setting): string {
  const declarations: string[] = []
  let flush = false
  for (const declaration of style.split(';')) {
    const [written = '', ...rest] = declaration.split(':')
    const name = written.trim().toLowerCase()
    const value = rest.join(':').trim()
    // The stylesheets say which ink a highlight has.
    if (!name || !value || name === 'min-width' || (name === 'color' && value === 'inherit')) continue
    declarations.push(`${name}: ${valueIn(name, value, setting)}`)
    flush ||= name === 'text-align' && (value === 'center' || value === 'right')
  }
  if (flush && /^(p|h[1-6])$/.test(setting.tag)) declarations.push('text-indent: 0')
  return declarations.join('; ')
}
