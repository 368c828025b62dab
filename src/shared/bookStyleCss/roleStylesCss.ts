import type { BookStyle } from '../bookStyle/bookStyle'
import { type RoleId, type RoleStyles, STYLES } from '../bookStyle/roles'
import { type Direction, endSide, fontFamily, lines, rule, SMALL_CAPS, startSide, UPPERCASE } from './rules'

type Alignment = BookStyle['headingAlign']

const CAPS = {
  uppercase: `${UPPERCASE}; font-variant: normal; letter-spacing: 0.06em`,
  smallcaps: `text-transform: none; ${SMALL_CAPS}`,
  normal: 'text-transform: none; font-variant: normal; letter-spacing: normal',
}

/**
 * How these lines are formatted by hand: those of the front pages by their templates, and a caption because that makes
 * it one. Formatting by hand wins over a stylesheet, so without rules against it the settings for these lines would do
 * nothing in a new book.
 */
const BY_HAND: Partial<Record<RoleId, { align: string; mark?: 'strong' | 'em' }>> = {
  caption: { align: 'center' },
  title: { align: 'center', mark: 'strong' },
  subtitle: { align: 'center', mark: 'em' },
  author: { align: 'center' },
  epigraph: { align: 'center', mark: 'em' },
  attribution: { align: 'right' },
  dedication: { align: 'center', mark: 'em' },
  contents_heading: { align: 'center', mark: 'strong' },
}

const each = (selectors: string, suffix: string) => selectors.replace(/(?=, )|$/g, suffix)

/** Moves the role's lines that still have their template's alignment. One that the author aligned otherwise stays. */
export function overTemplateAlign(id: RoleId, selectors: string, align: string): string {
  const typed = BY_HAND[id]?.align
  return typed ? rule(each(selectors, `[style*="text-align: ${typed}"]`), `text-align: ${align} !important`) : ''
}

export function roleStylesCss(
  styles: RoleStyles | undefined,
  headingFont: string,
  direction: Direction = 'ltr',
): string {
  const rules = STYLES.flatMap((role) => {
    const override = styles?.[role.id]
    if (!override) return []
    const { text, box } = role
    const { font, size, bold, italic, caps, align, before, after } = override
    const mark = BY_HAND[role.id]?.mark
    return [
      rule(
        text,
        font && fontFamily(fontOf(font, headingFont)),
        size !== undefined && `font-size: ${size}em`,
        bold !== undefined && `font-weight: ${bold ? 'bold' : 'normal'}`,
        italic !== undefined && `font-style: ${italic ? 'italic' : 'normal'}`,
        caps && CAPS[caps],
        align && `text-align: ${mirrored(align, direction)}`,
      ),
      align && overTemplateAlign(role.id, text, mirrored(align, direction)),
      mark === 'strong' && rule(each(text, ' strong'), bold === false && 'font-weight: inherit'),
      mark === 'em' && rule(each(text, ' em'), italic === false && 'font-style: inherit'),
      role.nested && rule(role.nested, size !== undefined && 'font-size: 1em'),
      role.smaller && rule(role.smaller, size !== undefined && 'font-size: 1em'),
      rule(box, before !== undefined && `margin-top: ${before}em`, after !== undefined && `margin-bottom: ${after}em`),
    ]
  })
  return lines(...rules)
}

function fontOf(font: string, headingFont: string): string {
  if (font === 'book') return 'inherit'
  return font === 'heading' ? headingFont || 'inherit' : font
}

function mirrored(align: Alignment, direction: Direction): Alignment {
  if (align === 'left') return startSide(direction)
  return align === 'right' ? endSide(direction) : align
}

/** Where a chapter's title stands, and with it its number, its subtitle and its ornament. */
export function titleAlign({ styles, headingAlign }: BookStyle, direction: Direction): Alignment {
  const own = styles?.chapterTitle?.align
  return own ? mirrored(own, direction) : headingAlign
}
