/** A paragraph that a word processor shows. */
interface Shown {
  text: string
  /** It is in a list whose bullets are dashes. */
  isDashed: boolean
  isHeading: boolean
}

/** A book of advice may have a few lists of whole sentences. */
const LEAST_SPEECHES = 5

export function isDash(bullet: string): boolean {
  return /^\p{Pd}$/u.test(bullet)
}

const endsSentence = ({ text }: Shown) => /[.!?…]\s*["”’»]?\s*$/.test(text)

/**
 * Word makes a list of lines that are typed with a dash before them. In a story these are speech, which stands between
 * its sentences. Pass no empty paragraphs.
 */
export function hasDashedSpeech(paragraphs: readonly Shown[]): boolean {
  const lines = paragraphs.filter(({ isDashed, isHeading }) => isDashed && !isHeading)
  const above = paragraphs.filter((each, at) => !each.isDashed && paragraphs[at + 1]?.isDashed)
  const sentences = above.filter((each) => !each.isHeading && endsSentence(each))
  return (
    above.length >= LEAST_SPEECHES &&
    sentences.length > above.length / 2 &&
    lines.filter(endsSentence).length > 0.9 * lines.length
  )
}
