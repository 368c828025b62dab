// Raised and lowered text as signs of its own, for where text comes without its formatting: 10³ must not become 103.

const PLAIN_SIGNS = '0123456789+-−=()'
const SHIFTED_SIGNS = { super: '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻⁼⁽⁾', sub: '₀₁₂₃₄₅₆₇₈₉₊₋₋₌₍₎' }

export const SHIFTS = ['super', 'sub'] as const
export type Shift = (typeof SHIFTS)[number]

/** Half of "x+1" or "[1]" raised would be worse than none of it. */
export function canBeShifted(text: string): boolean {
  return !/[\p{L}[\]]/u.test(text)
}

export function shiftedSigns(text: string, shift: Shift): string {
  return text.replace(/./g, (sign) => SHIFTED_SIGNS[shift][PLAIN_SIGNS.indexOf(sign)] ?? sign)
}
