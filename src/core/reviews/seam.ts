// Where words are cut from a sentence, the signs around them meet: “It rained; however, he went” is not “It rained;, he went”.

const OPENS = /(^|[([“‘„‚«]|(^|[\s(—–])["'»])\s*$/
const CLOSES = /^(["'”’“«)\]]|\s?»)/
const SIGN_BEFORE = /((?:[,;:.!?…]|\s*[—–])?)(\s*)$/
/** Not the one of “…And then”, which begins the next sentence. */
const SIGN_BEHIND = /^(\s*)((?:(?<!\s)[,;:.!?…—–]|[,;:.!?…—–](?!\p{L}))?)(\s*)/u

/** Of two signs that meet, the stronger stays, and the first of two that end a sentence. */
const strengthOf = (sign: string) => [',', ';:—–', '.!?…'].findIndex((signs) => signs.includes(sign.trim()))

/** The end of the text before the words, and the start of the text behind them, that go along. */
export function seamAt(before: string, behind: string): readonly [string, string] {
  const [all = '', space = '', next = ''] = SIGN_BEHIND.exec(behind) ?? []
  if (OPENS.test(before)) return ['', all]
  const [end = '', last = '', gap = ''] = SIGN_BEFORE.exec(before) ?? []
  const isWeak = last !== '' && strengthOf(last) < strengthOf('.')
  const isClosed = CLOSES.test(behind.slice(space.length + next.length))
  if (!next) return isClosed ? [isWeak ? end : gap, ''] : [space && gap, '']
  // Before a closing quote, a comma also stands for a full stop.
  const staysLast = next === ',' && isClosed ? /[!?…]/.test(last) : strengthOf(last) >= strengthOf(next)
  if (!last || !staysLast) return [end, '']
  return isClosed ? [gap, space + next] : ['', gap ? all : space + next]
}
