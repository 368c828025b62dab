// Books as the print package writes them, and their pictures.

import { crc32, deflateSync } from 'node:zlib'
import { DEFAULT_PAGE_SETUP, type PageSetup } from '../../src/shared/book/paper/pageSetup'
import { type BookStyle, DEFAULT_BOOK_STYLE } from '../../src/shared/bookStyle/bookStyle'
import { fontValue } from '../../src/shared/fonts/fontList'
import type { PrintJob } from '../../src/shared/print/job'
import { printBookCss } from '../../src/shared/print/sheets'

/**
 * `setup` and `style` need to name only what differs from the defaults. Any other field of the job
 * can be given directly.
 */
export interface JobOptions extends Partial<Omit<PrintJob, 'pageSetup' | 'html'>> {
  setup?: Partial<PageSetup>
  style?: Partial<BookStyle>
}

/**
 * The CSS is made from the same merged page setup that the job carries, so the two agree. `given`
 * is spread last and replaces any default, even the finished `css`. A given title also becomes the
 * `bookHead`, unless that is given too.
 */
export function printJob(html: string, { setup, style, ...given }: JobOptions = {}): PrintJob {
  const pageSetup = { ...DEFAULT_PAGE_SETUP, fontFamily: fontValue('EB Garamond'), ...setup }
  const { language = 'en', pod } = given
  const css = printBookCss(pageSetup, { language }, { ...DEFAULT_BOOK_STYLE, ...style }, pod)
  return {
    folder: '',
    title: 'Tides',
    bookHead: given.title ?? 'Tides',
    fileAuthor: '',
    fontCss: '',
    missingFonts: [],
    missingPages: [],
    bookWarnings: [],
    html,
    css,
    pageSetup,
    language,
    ...given,
  }
}

export function chapter(id: string, title: string, body: string, classes = ''): string {
  return `<section id="${id}" class="chapter body-page ${classes}">\n<span class="running-title">${title}</span><h1>${title}</h1>${body}\n</section>`
}

export function frontPage(kind: string, body: string): string {
  return `<section class="chapter front-matter front-${kind}">\n${body}\n</section>`
}

export function contents(entries: { id: string; title: string; part?: boolean }[]): string {
  const items = entries.map(
    ({ id, title, part }) =>
      `<li${part ? ' class="toc-part"' : ''}><a href="#${id}">${title}<span class="toc-page">000</span></a></li>`,
  )
  return frontPage('contents', `<ol class="toc-list">${items.join('')}</ol>`)
}

export function picture(file: string, size = 'medium', classes = 'keep-next'): string {
  return `<p class="picture ${classes}"><img class="size-${size}" src="book-asset://book/${file}" alt=""/></p>`
}

export const pageBreak = (side = 'next') => `<div class="pagebreak pb-${side}"></div>`

/** The same numbers for the same seed, each from 0 up to but not including `below`. */
export function randomNumbers(seed: number): (below: number) => number {
  // The seed must not be 0, since the state would then stay 0 and every number with it. Seed 1
  // starts at 7919; the first step makes 133094633, which gives 3 for a `below` of 10. The
  // products stay far under 2^53, so they are exact.
  let state = seed * 7919
  return (below) => {
    state = (state * 16807) % 2147483647
    return state % below
  }
}

const WORDS = `the lighthouse keeper went down slowly counting every stair while rain came over an unforgiving sea and
  a lamp turned above him like some patient thought that nobody had particularly asked for before winter`.split(/\s+/)

/** Paragraphs of 100 words. */
export function prose(paragraphs: number, random = randomNumbers(1)): string {
  // "Then" and 99 drawn words make the 100. Without a `random` of its own, each call starts again
  // from seed 1 and returns the same text.
  const paragraph = () => `<p>Then ${Array.from({ length: 99 }, () => WORDS[random(WORDS.length)]).join(' ')}.</p>`
  return Array.from({ length: paragraphs }, paragraph).join('')
}

/** A grey PNG. `greys` gives each row's pixels. */
export function greyPng(
  width: number,
  height: number,
  greys = (count: number): Buffer => Buffer.alloc(count, 0x99),
): Buffer {
  // Four bytes, highest first, as PNG wants them: 2000 is 7d0 in hex and becomes 00 00 07 d0.
  const number = (value: number) => Buffer.from(value.toString(16).padStart(8, '0'), 'hex')
  const chunk = (name: string, data: Buffer) => {
    const body = Buffer.concat([Buffer.from(name), data])
    // The length counts the data alone, while the checksum covers the name as well.
    return Buffer.concat([number(data.length), body, number(crc32(body))])
  }
  // Each row starts with a filter byte, 0 for unfiltered. `greys` must return exactly `width`
  // bytes, one for each pixel. It is called once a row from the top down and is not told which
  // row, so a varying picture has to keep count itself.
  const row = () => Buffer.concat([Buffer.of(0), greys(width)])
  return Buffer.concat([
    Buffer.from('89504e470d0a1a0a', 'hex'),
    chunk('IHDR', Buffer.concat([number(width), number(height), Buffer.of(8, 0, 0, 0, 0)])),
    chunk('IDAT', deflateSync(Buffer.concat(Array.from({ length: height }, row)))),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

/** Only the header of a JPEG. */
export function jpegHeader(width: number, height: number, inks = 3): Buffer {
  const head = Buffer.from('ffd8ffc00000080000000000', 'hex')
  // The segment's length includes its own two bytes and three for each ink: 17 for three inks, 20
  // for four.
  head.writeUInt16BE(8 + 3 * inks, 4)
  // In a JPEG's frame header the height stands before the width.
  head.writeUInt16BE(height, 7)
  head.writeUInt16BE(width, 9)
  head.writeUInt8(inks, 11)
  return Buffer.concat([head, ...Array.from({ length: inks }, (_, ink) => Buffer.of(ink + 1, 0x11, 0))])
}
