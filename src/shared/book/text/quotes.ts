// Straight quotes made typographic.

/** A hyphen is not among these: a quote after one closes speech that broke off. */
const OPENS_AFTER = /^[\s([{\u2013-\u2018“]?$/
/** After a dash, speech may begin or break off. Many authors type it as two hyphens. */
const ENDS_IN_DASH = /(?:[\u2013-\u2015]|--)$/
const NOTHING_FOLLOWS = /^["']?($|[\s,.;:!?)])/
/** „Ja“ and the apostrophe of a word. */
const CLOSED = /„[^“]*“|(?<=\p{L})’(?=\p{L})/gu
const LETTER_OR_DIGIT = /^[\p{L}\p{N}]/u
const HEBREW = /^\p{Script=Hebrew}/u
const CLOSING_SINGLE = /(?<=[\p{L}\p{N}.,!?…”"\u2013-\u2015-])'(?![\p{L}\p{N}])/gu

function isSpeechOpen(before: string, opening: string, closing: string): boolean {
  const quotes = before.replace(CLOSED, '')
  return quotes.lastIndexOf(opening) > quotes.lastIndexOf(closing)
}

/** The quote for a key press, when only the text before it is known. */
export function typedQuote(before: string, quote: string): string {
  const [opening, closing] = quote === "'" ? (['‘', '’'] as const) : (['“', '”'] as const)
  const opens = ENDS_IN_DASH.test(before) ? !isSpeechOpen(before, opening, closing) : OPENS_AFTER.test(before.slice(-1))
  const endsLow = quote === '"' && before.lastIndexOf('„') > before.lastIndexOf('“')
  return opens || endsLow ? opening : closing
}

/** The result has the same length. */
export function straightQuotes(text: string): string {
  return text.replace(/[“”„]/g, '"').replace(/[‘’‚]/g, "'")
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
    const isDashed = ENDS_IN_DASH.test(text.slice(Math.max(0, at - 2), at))
    const opens = isDashed ? !NOTHING_FOLLOWS.test(after) : OPENS_AFTER.test(before)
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
