import { hyphenatorFor } from '../book/text/syllables'

/** In letters. A shorter word looks better whole, even if it is smaller. */
const ENORMOUS = /[\p{L}\p{M}]{20,}/gu

/** One enormous word would keep all words of its box small, so it may break at its syllables. */
export async function withSyllables(words: string, language: string): Promise<string> {
  if (words.search(ENORMOUS) < 0) return words
  const hyphenated = await hyphenatorFor(language)
  return hyphenated ? words.replace(ENORMOUS, hyphenated) : words
}
