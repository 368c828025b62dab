// Straight quotes made typographic.

/** A hyphen is not among these: a quote after one closes speech that broke off. */
const OPENS_AFTER = /^[\s([{\u2013-\u2018“]?$/
const BROKEN_OFF = /^[\u2013-\u2015]$/
const LETTER_OR_DIGIT = /^[\p{L}\p{N}]/u
const HEBREW = /^\p{Script=Hebrew}/u
const CLOSING_SINGLE = /(?<=[\p{L}\p{N}.,!?…”"])'(?![\p{L}\p{N}])/gu

/** The quote for a key press, when only the text before it is known. */
export function typedQuote(before: string, quote: string): string {
  const opens = OPENS_AFTER.test(before.slice(-1))
  if (quote === "'") return opens ? '‘' : '’'
  return opens || before.lastIndexOf('„') > before.lastIndexOf('“') ? '“' : '”'
}

/** Whether a straight double quote with these letters beside it is part of a Hebrew word, such as צה"ל. */
export function isWithinHebrew(before: string, after: string): boolean {
  return HEBREW.test(before) && HEBREW.test(after)
}

/** Curls the quotes of a whole paragraph. The result has the same length, so offsets into the text stay valid. */
export function curlQuotes(text: string): string {
  const lastClosing = [...text.matchAll(CLOSING_SINGLE)].at(-1)?.index ?? -1
  let last = { at: -1, curled: '' }
  /** A German quotation has begun, and ends in “. */
  let isLow = false
  return text.replace(/["'„“]/g, (mark, at: number) => {
    if (mark === '„' || mark === '“') {
      isLow = mark === '„'
      return mark
    }
    // A quote inside a quote, as in "'Go,' he said", depends on what its neighbour became.
    const before = last.at === at - 1 ? last.curled : (text[at - 1] ?? '')
    const after = text.slice(at + 1, at + 3)
    if (mark === '"' && isWithinHebrew(before, after)) return mark
    const opens = OPENS_AFTER.test(before) && !(BROKEN_OFF.test(before) && /^($|[\s,.;:!?)])/.test(after))
    let curled = opens || isLow ? '“' : '”'
    if (mark === "'") {
      const startsWord = after.startsWith('"') || (LETTER_OR_DIGIT.test(after) && !/^\p{N}/u.test(after))
      // Without a closing quote it marks letters left out, as in 'tis and '90s.
      curled = opens && startsWord && lastClosing > at ? '‘' : '’'
    } else if (!opens) isLow = false
    last = { at, curled }
    return curled
  })
}
