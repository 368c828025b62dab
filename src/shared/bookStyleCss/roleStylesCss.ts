import { type RoleStyle, type RoleStyles, STYLES } from '../bookStyle/roles'
import {
  type Direction,
  endSide,
  fontFamily,
  lines,
  rule,
  SMALL_CAPS,
  startSide,
  type Target,
  UPPERCASE,
} from './rules'

const CAPS = {
  uppercase: `${UPPERCASE}; font-variant: normal; letter-spacing: 0.06em`,
  smallcaps: `text-transform: none; ${SMALL_CAPS}`,
  normal: 'text-transform: none; font-variant: normal; letter-spacing: normal',
}

export function roleStylesCss(
  styles: RoleStyles | undefined,
  target: Target,
  headingFont: string,
  direction: Direction = 'ltr',
): string {
  const rules = STYLES.flatMap((role) => {
    const override = styles?.[role.id]
    if (!override) return []
    const { text, box } = (target === 'screen' && role.screen) || role
    const { font, size, bold, italic, caps, align, before, after } = override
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
      role.nested && rule(role.nested, size !== undefined && 'font-size: 1em'),
      rule(box, before !== undefined && `margin-top: ${before}em`, after !== undefined && `margin-bottom: ${after}em`),
    ]
  })
  return lines(...rules)
}

function fontOf(font: string, headingFont: string): string {
  if (font === 'book') return 'inherit'
  return font === 'heading' ? headingFont || 'inherit' : font
}

function mirrored(align: RoleStyle['align'], direction: Direction): RoleStyle['align'] {
  if (align === 'left') return startSide(direction)
  return align === 'right' ? endSide(direction) : align
}
