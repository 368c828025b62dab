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
const SIGN_AT_START = new RegExp(`^${SIGN}`)
const STOP = /[.!?…]/
/** “ and « also close, as in „Ja“, so they open only where no word is before them. */
const OPENS = /^\s*$|\uFFFC$|[([„‚]$|(^|[\s\uFFFC([:—–])(["'»“‘]+|«\s?)$|^[—–]\s*$/
const CLOSING = '["\'”’“‘»«)\\]\\uFFFC]'
const CLOSES = new RegExp(`^$|^${CLOSING}|^\\s»`)
/** It cannot go without what is behind it. A comma outside the quotes may follow. */
const SIGN_IN_QUOTE = new RegExp(`[${SIGNS}-]\\s?(?:${CLOSING}\\s*)+,?\\s*$`)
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
  const endsSpeech = /^,["'”’“«»]/.test(text.slice(end))
  const signsBetween = more.map((cut) => SIGN_BEFORE.exec(text.slice(0, cut.from))?.[1])

  function isLeftKept(): boolean {
    if (left && from - lead.length < free.from) return true
    if (!isQuoted && end + right.length > free.to) return false
    if (OPENS.test(before) || SIGN_IN_QUOTE.test(before)) return true
    // Nothing else parts the words around.
    if (!lead && trail === right && !closes) return false
    // A comma that is quoted, or ends a list of which nothing is left, goes with the words.
    const isList = signsBetween.some(Boolean) && !SIGN_AT_START.test(words)
    if (!left && !endsSpeech && (isQuoted || isList)) return !STOP.test(right)
    // Each cut then leaves the sign behind it.
    if (left === right && signsBetween.some((sign) => sign !== left)) return false
    if (closes && !right) return STOP.test(left)
    if (endsSpeech) return /[!?]/.test(left)
    // The question is what a colon or a dash led to.
    return strengthOf(left) >= (isQuoted && right === '?' ? 2 : strengthOf(right))
  }

  // Both stay in “Well… [maybe],” she said, and in “At 5 p.m. [or so], he left”.
  const areBothKept = endsSpeech ? /(…|\.\.\.)$/.test(left) : /[,!?]/.test(right) && ABBREVIATION.test(before)
  if (!isQuoted && areBothKept) return { from: from - gap.length, to: end, lead: SIGN_BEFORE }
  if (!isLeftKept()) return { from: from - lead.length, to: end, lead: SIGN_BEFORE }
  const takesSpaceBehind = OPENS.test(before) || (gap ? !closes && trail === right : /[—–-]$/.test(before))
  if (takesSpaceBehind) return { from, to: end + trail.length, lead: /$/ }
  // In ‘Why?’, [she asked]. He sat.
  const takesComma = left === ',' && STOP.test(right)
  return { from: from - (takesComma ? lead : gap).length, to: end + right.length, lead: /\s*$/ }
}
