// Where words are cut from a sentence, the signs around them meet: “It rained; however, he went” is not “It rained;, he went”.

const OPENS = /^\s*$|[([“‘„‚]$|(^|[\s(—–])["'»]$|«\s?$|^[—–]\s*$/
const CLOSES = /^(["'”’“«)\]]|\s?»)/
const PAUSE = /…|\.\.\./
/** Be it at the end of a line of verse. */
const ENDS_IN_STOP = /[.!?…]["'”’“»)\]]*\uFFFC?$/
const SIGN_BEFORE = /((?:\s*(?:[.!?…]+|[,;:—–]|--))?)(\s*)$/
const SIGN_BEHIND = /^(\s*)((?:[.!?…]+|[,;:—–]|--)?)\s*/
/** It cannot go without the quote behind it. */
const SPOKEN_SIGN = /([.!?…,])["”’»]+\s*$/
const ABBREVIATION = /\p{L}\.\p{L}\.\s*$/u

/** Where words begin within a sentence and end it, their stop stays for the rest of that. */
export function withoutStop(before: string, words: string, behind: string): string {
  const isRest = /[\p{L}\p{N}][,;]?\s+$/u.test(before) && !SIGN_BEHIND.exec(behind)?.[2]
  return isRest ? words.replace(/[.!?…]+$/, '') : words
}

/** The end of the text before the words, and the start of the text behind them, that go along. */
export function seamAt(before: string, words: string, behind: string): readonly [string, string] {
  const [first = '', sign = '', gap = ''] = SIGN_BEFORE.exec(before) ?? []
  const [second = '', space = '', next = ''] = SIGN_BEHIND.exec(behind) ?? []
  // The words take their own along: “It rained[, however], and he went”.
  if (/^[,;:—–]/.test(words)) return [gap, '']
  // What follows a whole sentence begins the next one, such as “…And then”.
  const areMeeting = next && !ENDS_IN_STOP.test(words)
  if (OPENS.test(before)) return ['', areMeeting ? second : space]
  const isStop = /[.!?…]/.test(sign)
  if (!areMeeting) {
    if (!gap && /[—–…-]$/.test(sign)) return ['', space]
    const isLast = CLOSES.test(behind) || (!behind && sign === ',' && !words.startsWith('\uFFFC'))
    // Of “I see, [Tom,]” she said, one comma stays.
    const isHanging = isLast && !/[,;:—–]$/.test(words)
    return isHanging ? [isStop ? gap : first, ''] : [isLast || space ? gap : '', '']
  }
  // Before a closing quote, a comma also stands for a full stop: “I am tired. [Go home],” she said.
  const rest = behind.slice(second.length)
  const endsSpeech = next === ',' && !second.endsWith(' ') && CLOSES.test(rest)
  // Both stay in “Well… [maybe],” she said, and in “At 5 p.m. [or so], he left”.
  if (endsSpeech ? PAUSE.test(sign) : ABBREVIATION.test(before)) return [gap, '']
  const spoken = SPOKEN_SIGN.exec(before)?.[1]
  const isStronger = endsSpeech
    ? /[!?]/.test(sign)
    : isStop || (/[;:—–]/.test(sign) && next === ',') || (spoken && (spoken !== ',' || !/[.!?…]/.test(next)))
  if (!isStronger) return [first, '']
  return [second.endsWith(' ') || /^[\p{L}\p{N}]/u.test(rest) ? '' : gap, second]
}
