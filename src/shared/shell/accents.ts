/** Accents that do not say by which mark a letter gets them, and those that stand for another sign before a space. */
const MARKS: Record<string, string> = { '`': '\u0300', '^': '\u0302', '~': '\u0303' }
const ALONE: Record<string, string> = { '´': "'", '¨': '"' }

/** The browser parts an accent from its letter when the focus has moved between the two. */
export function withAccent(text: string): string {
  const [accent = '', letter, ...more] = text
  const mark = MARKS[accent] ?? accent.normalize('NFKD')[1]
  if (!mark || !letter || more.length > 0) return text
  if (letter === ' ') return ALONE[accent] ?? accent
  const whole = (letter + mark).normalize('NFC')
  return whole.length === 1 ? whole : text
}
