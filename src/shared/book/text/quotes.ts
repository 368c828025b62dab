// Straight quotes made typographic.

/** A hyphen is not among these: a quote after one closes speech that broke off. */
const OPENS_AFTER = /^[\s([{\u2013-\u2018“]?$/
const WORD = /[\p{L}\p{N}]/u
const QUOTE_IN_CONTEXT = /(?<=(.?))(["'])(?=(.?))/gsu
const CLOSING_SINGLE = /(?<=[\p{L}\p{N}.,!?…”"])'(?![\p{L}\p{N}])/gu

/** The quote for a key press, when only the character before it is known ('' at the start of a block). */
export function typedQuote(previous: string, quote: string): string {
  const opens = OPENS_AFTER.test(previous)
  if (quote === '"') return opens ? '“' : '”'
  return opens ? '‘' : '’'
}

/** Curls the quotes of a whole paragraph. The result has the same length, so offsets into the text stay valid. */
export function curlQuotes(text: string): string {
  const lastClosing = [...text.matchAll(CLOSING_SINGLE)].at(-1)?.index ?? -1
  let last = { at: -1, curled: '' }
  return text.replace(QUOTE_IN_CONTEXT, (_, before: string, quote: string, next: string, at: number) => {
    // A quote inside a quote, as in "'Go,' he said", depends on what its neighbour became.
    const previous = last.at === at - 1 ? last.curled : before
    // Without a closing quote it marks letters left out, as in 'tis and '90s.
    const isApostrophe = quote === "'" && !(WORD.test(next) && !/\p{N}/u.test(next) && lastClosing > at)
    last = { at, curled: isApostrophe ? '’' : typedQuote(previous, quote) }
    return last.curled
  })
}
