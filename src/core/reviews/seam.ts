// Where words are cut from a sentence, the signs around them meet: “It rained; however, he went” is not “It rained;, he went”.

const OPENS = /^\s*$|[([“‘„‚]$|(^|[\s(—–])["'»]$|«\s?$|^[—–]\s*$/
const CLOSES = /^(["'”’“«)\]]|\s?»)/
const STOPS = /[.!?…]/
/** Be it at the end of a line of verse. */
const ENDS_IN_STOP = /[.!?…]["'”’“»)\]]*\uFFFC?$/
const SIGN_BEFORE = /((?:\s*(?:[.!?…]+|[,;:—–]|--))?)(\s*)$/
const SIGN_BEHIND = /^(\s*)((?:[.!?…]+|[,;:—–])?)(\s*)/

const isClause = (sign: string) => /[;:—–]/.test(sign)

/**
 * The end of the text before the words, and the start of the text behind them, that go along. No sign where the words begin
 * with their own.
 */
export function seamAt(before: string, words: string, behind: string): readonly [string, string] {
  const [all = '', space = '', next = ''] = SIGN_BEHIND.exec(behind) ?? []
  const [end = '', last = '', gap = ''] = SIGN_BEFORE.exec(before) ?? []
  if (/^[,;:—–]/.test(words)) return [gap, '']
  const [isOpening, isStop] = [OPENS.test(before), STOPS.test(last)]
  // What follows a whole sentence begins the next one, such as “…And then”.
  if (!next || ENDS_IN_STOP.test(words)) {
    if (isOpening || (!gap && /[—–…-]$/.test(last))) return ['', space]
    return CLOSES.test(behind) ? [last && !isStop ? end : gap, ''] : [space && gap, '']
  }
  if (isOpening) return ['', all]
  // Before a closing quote, a comma also stands for a full stop.
  if (next === ',' && CLOSES.test(behind.slice(all.length)))
    return /[!?]/.test(last) ? [gap, all] : [/…|\.\.\./.test(last) ? gap : end, '']
  // Of two that end a sentence, the first stays, unless it ends only “p.m.”.
  if (isStop) return /^\p{Ll}/u.test(words) ? [gap, ''] : [gap && !all.endsWith(' ') ? gap : '', all]
  return isClause(last) && next === ',' ? ['', all] : [end, '']
}
