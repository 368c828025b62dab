// What the reader and the writer of classic pages have to agree on.

/** The letter of each alignment's prefix, as in ":c: ". Left has none. */
export const ALIGNMENT_LETTERS: Readonly<Record<string, string>> = { center: 'c', right: 'r', justify: 'j' }

export const LINE_HEIGHT = /\d(?:\.\d{1,2})?/
export const FONT_FAMILY = /[\p{L}\p{N}_ '.,-]+/u

const OTHER_MARKERS = /~~|<\/?(?:u|mark|span)(?: [^<>]*)?>/g

/** A row such as "* * *" is a scene break, in any font. Read as markers, it would come out as one asterisk. */
export function isAsteriskRow(text: string): boolean {
  return /^[ \t]*\*[ \t]*\*[ \t*]*$/.test(text.replace(OTHER_MARKERS, ''))
}
