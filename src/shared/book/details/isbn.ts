/*
 * Judges an ISBN as it was typed and words the remark to show, or clears both numbers from a
 * book's details. isbnProblem strips spaces and hyphens, then tells the 13-digit form from the
 * 10-digit one by shape and checks each by its own weighted sum.
 */
import { KDP_HOST } from '../../shell/site'
import type { BookMeta } from './details'

export const ISBN_HELP = `KDP gives a paperback a free ISBN when you set the book up at ${KDP_HOST}, and that number exists only once you have started the paperback there: get it first, put it here, then make the print file, or the copyright page goes out without it. An ISBN you buy yourself (Bowker in the US, Nielsen in the UK) stays yours at any printer. A Kindle eBook needs no ISBN: Amazon gives it an ASIN.`

const NOT_REAL = 'The check digit does not add up: this is not a real ISBN.'

/** For copies of the author's own, which are not for sale. */
export function withoutIsbn(meta: BookMeta): BookMeta {
  return { ...meta, isbn: '', ebookIsbn: '' }
}

/**
 * X stands for 10. The weight is asked for by place, counted from 0 at the left.
 */
function weightedSum(digits: string, weightAt: (place: number) => number): number {
  return [...digits].reduce((sum, digit, place) => sum + (digit === 'X' ? 10 : Number(digit)) * weightAt(place), 0)
}

/** What there is to say about an ISBN as it was typed. An empty one has no problem. */
export function isbnProblem(typed = ''): string | undefined {
  const isbn = typed.replace(/[\s-]/g, '').toUpperCase()
  if (!isbn) return undefined
  if (/^\d{13}$/.test(isbn)) {
    if (!/^97[89]/.test(isbn)) return 'An ISBN-13 starts with 978 or 979.'
    // Weights alternate 1 and 3: 9780306406157 gives 34 + 3 × 22 = 100, which divides by 10.
    const addsUp = weightedSum(isbn, (place) => (place % 2 ? 3 : 1)) % 10 === 0
    return addsUp ? undefined : `${NOT_REAL} Copy it again from KDP or from your ISBN agency.`
  }
  // X is possible as the last character only.
  if (/^\d{9}[\dX]$/.test(isbn)) {
    // Weights fall from 10 to 1: 0306406152 gives 132, which is 12 × 11.
    const addsUp = weightedSum(isbn, (place) => 10 - place) % 11 === 0
    return addsUp ? 'An ISBN-10: KDP takes it, but asks for the ISBN-13 form where you have it.' : NOT_REAL
  }
  return 'An ISBN is 13 digits (978 or 979 first), with or without hyphens.'
}
