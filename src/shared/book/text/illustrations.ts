// An illustration in a page's text: <!-- ILLUS: harbour.jpg | The harbour // at dawn | w=60 | frame=matted -->

import { clamp, squeeze } from '../../values'
import { CLASS } from '../markup'

const PICTURE_FRAMES = [
  { id: 'plain', label: 'Plain', tip: 'No frame' },
  { id: 'hairline', label: 'Hairline', tip: 'A thin black line around the picture' },
  { id: 'matted', label: 'Matted', tip: 'A white mat inside a thin black line, as a gallery print is shown' },
] as const

export type PictureFrame = (typeof PICTURE_FRAMES)[number]['id']

export const CAPTION_LINE_BREAK = ' // '

export interface Illustration {
  /** From the illustrations folder. */
  file: string
  caption: string
  /** The picture fills its page. */
  full: boolean
  /** In per cent of the text's width. */
  width?: number
  frame?: PictureFrame
  shadow?: boolean
}

const OPENING = /^<!--\s*ILLUS:/i
const OPTION = /^(full|shadow|border|frame=[a-z]+|w=\d{1,3})$/i
const LEAST_WIDTH = 10
const MOST_WIDTH = 100

// An invisible suffix that keeps a caption such as "Shadow" from being parsed as the option.
const WORD_JOINER = '\u2060'

const FRAME_CLASSES = { plain: '', hairline: CLASS.frameHairline, matted: CLASS.frameMatted }

/** The classes of the picture itself. */
export function pictureClass({ frame = 'plain', shadow }: Pick<Illustration, 'frame' | 'shadow'>): string {
  return `${FRAME_CLASSES[frame]} ${shadow ? CLASS.shadow : ''}`.trim()
}

export function isIllustration(comment: string): boolean {
  return OPENING.test(comment)
}

export function parseIllustration(comment: string): Illustration {
  const [file = '', ...fields] = comment.replace(OPENING, '').replace(/-->$/, '').split('|')
  const options = fields.splice(fields.findLastIndex((field) => !OPTION.test(field.trim())) + 1)
  const caption = fields.join('|').trim()
  const illustration: Illustration = {
    file: file.trim(),
    caption: caption.endsWith(WORD_JOINER) ? caption.slice(0, -1) : caption,
    full: false,
  }
  // From the right, so that the leftmost of two options wins.
  for (const option of options.reverse()) {
    const [name, value] = option.trim().toLowerCase().split('=')
    if (name === 'full') illustration.full = true
    else if (name === 'shadow' || value === 'lifted') illustration.shadow = true
    else if (name === 'border') illustration.frame ??= 'hairline'
    else if (name === 'w') illustration.width = clamp(Number(value), LEAST_WIDTH, MOST_WIDTH)
    else if (value === 'hairline' || value === 'matted') illustration.frame = value
  }
  return illustration
}

export function formatIllustration({ file, caption, full, width = 0, frame, shadow }: Illustration): string {
  const lines = caption.split(/[\r\n]/).map(cleanField)
  const words = lines.filter(Boolean).join(CAPTION_LINE_BREAK)
  const fields = [
    OPTION.test(words) ? words + WORD_JOINER : words,
    width >= LEAST_WIDTH && width <= MOST_WIDTH && `w=${Math.round(width)}`,
    frame && frame !== 'plain' && `frame=${frame}`,
    shadow && 'shadow',
    full && 'full',
  ]
  return `<!-- ILLUS: ${[cleanField(file), ...fields.filter(Boolean)].join(' | ')} -->`
}

function cleanField(text: string): string {
  // Taking the end of a comment out of "--->>" leaves another.
  if (text.includes('-->')) return cleanField(text.replaceAll('-->', ''))
  return squeeze(text.replaceAll('|', '/'))
}
