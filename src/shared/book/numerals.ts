import { clamp } from '../values'

export const ROMAN_VALUES = [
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
