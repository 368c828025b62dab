/**
 * Without the characters that XML forbids, one of which makes a reader refuse the whole document. A vertical tab or
 * a form feed stood between two words, so a space takes its place.
 */
export function xmlSafe(text: string): string {
  return text.replace(/[\v\f]/g, ' ').replace(/[\0-\x08\x0e-\x1f\ufffe\uffff\p{Cs}]/gu, '')
}
