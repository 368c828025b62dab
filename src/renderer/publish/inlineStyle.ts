// Lengths set by hand become relative, so that they follow the type size of the book, or of the e-book's reader.

import { PROPERTY } from '../../shared/book/markup'
import { decimal } from '../../shared/print/figures'

const BASE_PT = 12
const POINTS_PER_INCH = 72

function relative(name: string, value: string, print: boolean): string {
  const [, figure, unit] = /^(\d*\.?\d+)(pt|in)$/.exec(value) ?? []
  if (!figure) return value
  const ems = decimal((Number(figure) * (unit === 'in' ? POINTS_PER_INCH : 1)) / BASE_PT, 3)
  return print && name === 'font-size' && unit === 'pt' ? `calc(var(${PROPERTY.bookText}, 1em) * ${ems})` : `${ems}em`
}

export function inlineStyleToEm(style: string, tag: string, print: boolean): string {
  const declarations: string[] = []
  let flush = false
  for (const declaration of style.split(';')) {
    const [written = '', ...rest] = declaration.split(':')
    const name = written.trim().toLowerCase()
    const value = rest.join(':').trim()
    if (!name || !value || name === 'min-width') continue
    declarations.push(`${name}: ${relative(name, value, print)}`)
    flush ||= name === 'text-align' && (value === 'center' || value === 'right')
  }
  if (flush && /^(p|h[1-6])$/.test(tag)) declarations.push('text-indent: 0')
  return declarations.join('; ')
}
