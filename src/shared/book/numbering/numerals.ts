import { clamp } from '../../values'

const ROMAN_VALUES = [
  [100, 'C'],
  [90, 'XC'],
  [50, 'L'],
  [40, 'XL'],
  [10, 'X'],
  [9, 'IX'],
  [5, 'V'],
  [4, 'IV'],
  [1, 'I'],
] as const

const ONES = ['', 'One', 'Two', 'Three', 'Four', 'Five', 'Six', 'Seven', 'Eight', 'Nine']
const TEENS = 'Ten Eleven Twelve Thirteen Fourteen Fifteen Sixteen Seventeen Eighteen Nineteen'.split(' ')
const TENS = ['', '', 'Twenty', 'Thirty', 'Forty', 'Fifty', 'Sixty', 'Seventy', 'Eighty', 'Ninety']

/** From I to CCCXCIX; a number outside them is taken as the nearest. */
export function toRoman(n: number): string {
  let rest = clamp(Math.round(n), 1, 399)
  let roman = ''
  for (const [value, letters] of ROMAN_VALUES) {
    for (; rest >= value; rest -= value) roman += letters
  }
  return roman
}

/** In English from 1 to 999; any other number stays in figures. */
export function numberInWords(n: number): string {
  if (!Number.isInteger(n) || n < 1 || n > 999) return String(n)
  const [hundreds, tens, ones] = [Math.floor(n / 100), Math.floor(n / 10) % 10, n % 10]
  const rest = tens === 1 ? TEENS[ones] : [TENS[tens], ONES[ones]].filter(Boolean).join('-')
  return [hundreds && `${ONES[hundreds]} Hundred`, rest].filter(Boolean).join(' and ')
}

export function fromRoman(text: string): number | undefined {
  let rest = text.toUpperCase()
  if (!/^(?=.)C{0,3}(XC|XL|L?X{0,3})(IX|IV|V?I{0,3})$/.test(rest)) return undefined
  let total = 0
  for (const [value, letters] of ROMAN_VALUES) {
    for (; rest.startsWith(letters); rest = rest.slice(letters.length)) total += value
  }
  return total
}

/** The words for 1 to 19 and for the tens, in lower case. */
const WORDS = new Map(
  Array.from({ length: 90 }, (_, index) => index + 1)
    .filter((n) => n < 20 || n % 10 === 0)
    .map((n) => [numberInWords(n).toLowerCase(), n]),
)

const anyOf = (words: string[]) => `(?:${words.filter(Boolean).join('|')})`
const UP_TO_99 = `(?:${anyOf(TENS)}(?:[ -]${anyOf(ONES)})?|${anyOf(TEENS)}|${anyOf(ONES)})`
/** For patterns that ignore case. Of "Nine Four Days" only the nine is the number. */
export const SPELLED_NUMBER = `(?:${anyOf(ONES)} hundred(?:(?: and)?[ -]${UP_TO_99})?|${UP_TO_99})`

const IRREGULAR = new Map(
  Object.entries({ one: 'first', two: 'second', three: 'third', five: 'fifth', eight: 'eighth', nine: 'ninth' }),
).set('twelve', 'twelfth')
/** From "third" to "three". */
const ORDINALS = new Map(
  [...WORDS.keys()].map((word) => [IRREGULAR.get(word) ?? `${word.replace(/y$/, 'ie')}th`, word]),
)
/** For patterns that ignore case. */
export const SPELLED_ORDINAL = `(?:[a-z]+ty[ -])?(?:${[...ORDINALS.keys()].join('|')})`

/** Whether the word can stand in a number that is spelled out. */
export function isNumberWord(word: string): boolean {
  return WORDS.has(word.toLowerCase()) || /^(hundred|and)$/i.test(word)
}

export function numberFromWords(words: string): number | undefined {
  let total = 0
  for (const word of words.toLowerCase().split(/[\s-]+/)) {
    const value = WORDS.get(word)
    if (value) total += value
    else if (word === 'hundred' && total >= 1 && total <= 9) total *= 100
    else if (word !== '' && word !== 'and') return undefined
  }
  return total || undefined
}

/** "Twenty-first" */
export function numberFromOrdinal(words: string): number | undefined {
  const last = /[a-z]*$/i.exec(words)?.[0] ?? ''
  const cardinal = ORDINALS.get(last.toLowerCase())
  return cardinal === undefined ? undefined : numberFromWords(words.slice(0, words.length - last.length) + cardinal)
}
