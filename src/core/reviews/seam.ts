// Where words are cut from a sentence, the signs around them meet: “It rained; however, he went” is not “It rained;, he went”.
// The stronger of the two stays: a stop, else a dash, a colon or a semicolon, else a comma. The other goes with the words.

export interface Range {
  from: number
  to: number
}

export interface Seam extends Range {
  /** What goes along before the words, and before each of them if they are several cuts. */
  lead: RegExp
}

const SIGNS = '.,;:!?…—–'
const SIGN = `(?:[${SIGNS}]+|--)`
const SIGN_BEFORE = new RegExp(`((?:\\s*${SIGN})?)(\\s*)$`)
const SIGN_BEHIND = new RegExp(`^((?:\\s*${SIGN})?)\\s*`)
/** Behind words. Where only a sign is cut, it is what goes. */
const SIGN_AT_END = new RegExp(`(?<=[^\\s${SIGNS}])\\s*${SIGN}$`)
const STOP = /[.!?…]/
const OPENS = /^\s*$|\uFFFC$|[([“‘„‚]$|(^|[\s(—–])["'»]$|«\s?$|^[—–]\s*$/
const CLOSES = /^$|^(["'”’“«)\]\uFFFC]|\s?»)/
/** So the one behind the words stays. */
const HAS_NO_SPACE = /[\p{L}\p{N}.,;:!?…]$/u
/** It cannot go without what is behind it. */
const SIGN_IN_QUOTE = /[.!?…,]\s?["”’»)\]\uFFFC]+\s*$/
const ABBREVIATION = /\p{L}\.\p{L}\.\s*$/u
/** So a stop before it belongs to an abbreviation. */
const GOES_ON = /^([,;:]|\s+\p{Ll})/u

function strengthOf(sign: string): number {
  if (STOP.test(sign)) return 3
  if (/[;:—–-]/.test(sign)) return 2
  return sign ? 1 : 0
}

/** What goes when words of a paragraph are cut, be it with `more` cuts among them. What is not `free` is left to others. */
export function seamAt(text: string, { from, to }: Range, free: Range, more: readonly Range[]): Seam {
  const before = text.slice(0, from)
  const words = text.slice(from, to)
  const [lead = '', left = '', gap = ''] = SIGN_BEFORE.exec(before) ?? []
  const end = from + words.replace(GOES_ON.test(text.slice(to)) ? /[,;:]$/ : SIGN_AT_END, '').length
  const [trail = '', right = ''] = SIGN_BEHIND.exec(text.slice(end)) ?? []
  const isQuoted = end < to
  const closes = CLOSES.test(text.slice(end + right.length))
  // Before a closing quote, a comma also stands for a full stop: “I am tired. [Go home],” she said.
  const endsSpeech = closes && right === ','

  function isLeftKept(): boolean {
    if (left && from - lead.length < free.from) return true
    if (!isQuoted && end + right.length > free.to) return false
    if (OPENS.test(before) || SIGN_IN_QUOTE.test(before)) return true
    // A comma that is quoted, or ends a list of which nothing is left, goes with the words.
    if (!left && (isQuoted || more[0])) return !STOP.test(right)
    // Each cut then leaves the sign behind it.
    if (left === right && more.some((cut) => SIGN_BEFORE.exec(text.slice(0, cut.from))?.[1] !== left)) return false
    if (closes && !right) return STOP.test(left)
    return endsSpeech ? /[!?]/.test(left) : strengthOf(left) >= strengthOf(right)
  }

  // Both stay in “Well… [maybe],” she said, and in “At 5 p.m. [or so], he left”.
  const areBothKept = endsSpeech ? /(…|\.\.\.)$/.test(left) : /[,!?]/.test(right) && ABBREVIATION.test(before)
  if (!isQuoted && areBothKept) return { from: from - gap.length, to: end, lead: SIGN_BEFORE }
  if (!isLeftKept()) return { from: from - lead.length, to: end, lead: SIGN_BEFORE }
  if (closes && gap) return { from: from - gap.length, to: end + right.length, lead: /\s*$/ }
  return { from, to: end + (HAS_NO_SPACE.test(before) ? right : trail).length, lead: /$/ }
}
