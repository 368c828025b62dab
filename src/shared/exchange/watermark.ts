import { isUuid } from '../ids'
import { asRecord, asText, oneOf } from '../values'

/** The marks that a review copy can carry. */
const COPY_STYLES = ['once', 'repeat', 'picture'] as const
export const WATERMARK_STYLES = ['off', ...COPY_STYLES] as const
export const WORDS_MAX = 120
/** What the picture is called in a pack and in the review copy. */
const PICTURE_IN_COPY = { png: 'review-watermark.png', jpg: 'review-watermark.jpg' } as const

export type CopyStyle = (typeof COPY_STYLES)[number]
export type CopyPicture = (typeof PICTURE_IN_COPY)[keyof typeof PICTURE_IN_COPY]
export type WatermarkStyle = (typeof WATERMARK_STYLES)[number]

export const STYLE_NAMES: Record<WatermarkStyle, string> = {
  off: 'Off',
  once: 'Words, once',
  repeat: 'Words, repeated',
  picture: 'A picture',
}

/** One book's own mark. It has no picture of its own: "picture" is always the one of App Settings. */
export interface BookWatermark {
  style: WatermarkStyle
  /** Empty stands for the author's name. */
  words: string
}

/** The mark for all books, in App Settings. */
export interface WatermarkChoice extends BookWatermark {
  picture: string
}

/** A picture in the data folder's store of watermarks. */
export interface StoredPicture {
  name: string
  /** A data URL. */
  preview: string
}

export const DEFAULT_WATERMARK: WatermarkChoice = { style: 'repeat', words: '', picture: '' }

export function isPictureName(name: unknown): name is string {
  return typeof name === 'string' && /\.(png|jpg)$/.test(name) && isUuid(name.slice(0, -4))
}

function onOneLine(words: unknown): string {
  return asText(words).replace(/[\0-\x1f\x7f\s]+/g, ' ')
}

export function cleanWatermarkChoice(value: unknown): WatermarkChoice {
  const stored = asRecord(value)
  const picture = isPictureName(stored.picture) ? stored.picture : ''
  const style = oneOf(WATERMARK_STYLES, stored.style) ?? DEFAULT_WATERMARK.style
  return {
    style: style === 'picture' && !picture ? 'repeat' : style,
    words: onOneLine(stored.words).trim().slice(0, WORDS_MAX),
    picture,
  }
}

/** The words are not trimmed, because they are saved while they are being typed. */
export function cleanBookWatermark(value: unknown): BookWatermark | undefined {
  const stored = asRecord(value)
  const style = oneOf(WATERMARK_STYLES, stored.style)
  return style && { style, words: onOneLine(stored.words).slice(0, WORDS_MAX) }
}

export function cleanCopyStyle(value: unknown): CopyStyle | undefined {
  return oneOf(COPY_STYLES, value)
}

export function cleanCopyPicture(value: unknown): CopyPicture | undefined {
  return oneOf(Object.values(PICTURE_IN_COPY), value)
}

/** The Book Details that decide a book's mark. The last two are earlier forms of `watermarkOwn`. */
interface MarkDetails {
  author: string
  watermarkOwn?: BookWatermark
  reviewWatermark: boolean
  watermarkText: string
}

/** The book's own mark when it has one; else that of App Settings. */
export function watermarkFor(meta: MarkDetails, general = DEFAULT_WATERMARK): WatermarkChoice & { own: boolean } {
  const mark =
    meta.watermarkOwn ||
    (!meta.reviewWatermark && { style: 'off' }) ||
    (onOneLine(meta.watermarkText).trim() && { style: 'repeat', words: meta.watermarkText })
  return mark
    ? { ...cleanWatermarkChoice({ ...mark, picture: general.picture }), own: true }
    : { ...general, own: false }
}

export function wordsFor({ words }: BookWatermark, { author }: MarkDetails): string {
  return (onOneLine(words).trim() || onOneLine(author).trim() || 'the author').slice(0, WORDS_MAX)
}

/** What a review pack's manifest says of the mark. The words go with a picture too. */
export function copyWatermark(
  choice: WatermarkChoice,
  meta: MarkDetails,
): { watermark?: string; watermarkStyle?: CopyStyle; watermarkPicture?: CopyPicture } {
  const { style, picture } = cleanWatermarkChoice(choice)
  if (style === 'off') return {}
  const fields = { watermark: wordsFor(choice, meta), watermarkStyle: style }
  if (style !== 'picture') return fields
  return { ...fields, watermarkPicture: PICTURE_IN_COPY[picture.endsWith('.jpg') ? 'jpg' : 'png'] }
}
