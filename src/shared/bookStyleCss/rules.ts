import type { Direction } from '../book/languages'
import { CLASS } from '../book/markup'
import { completeFontList } from '../fonts/fontList'
import { decimal } from '../values'

export type { Direction }
export type Target = 'screen' | 'print' | 'ebook'

/** A declaration or a rule. Falsy pieces are skipped. */
export type Piece = string | false | undefined

/** One line of a stylesheet, or the empty text when no declaration applies. */
export function rule(selector: string, ...declarations: Piece[]): string {
  const body = declarations.filter(Boolean).join('; ')
  return body && `${selector} { ${body}; }`
}

export function lines(...rules: Piece[]): string {
  return rules.filter(Boolean).join('\n')
}

export function startSide(direction: Direction): 'left' | 'right' {
  return direction === 'rtl' ? 'right' : 'left'
}

export function endSide(direction: Direction): 'left' | 'right' {
  return direction === 'rtl' ? 'left' : 'right'
}

/** On screen, what is never printed may stand between two blocks that follow each other in the book. */
export const PRIVATE_BETWEEN = ` + :is(.${CLASS.bookNote}, .${CLASS.rawBlock})`

export const UPPERCASE = 'text-transform: uppercase'
export const SMALL_CAPS = 'font-variant: small-caps; letter-spacing: 0.04em'

export function inch(length: number, places?: number): string {
  return `${decimal(length, places)}in`
}

/** The declaration of a font list; none for the empty list. */
export function fontFamily(list: string): string {
  return list && `font-family: ${completeFontList(list)}`
}

/** Every character is escaped, so that none can end the string, whatever encoding a reader takes the sheet for. */
export function cssString(text: string): string {
  return `"${Array.from(text, (character) => `\\${character.codePointAt(0)?.toString(16)} `).join('')}"`
}
