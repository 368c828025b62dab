import type { CSSProperties } from 'react'
import { PAGE_SIZES } from '../../shared/book/paper/pageSizes'
import { THEMES } from '../../shared/bookStyle/themes'
import { readableOn } from '../../shared/cover/colors'
import type { ShelfBook } from '../../shared/shelf/shelf'

/** The colours of a book, not of the window: they stay the same in the dark. */
const PLAIN_LOOK = { background: '#3d4654', ink: '#f4efe2', accent: '#c9a227' }

/** In small letters: a capital takes up about half more. */
const wordLength = (word: string) => word.length + (word.match(/\p{Lu}/gu) ?? []).length / 2

/** By which the title of a cover without a picture finds its size. */
export function longestWord(title: string): CSSProperties {
  return { '--longest': Math.max(...title.split(/\s+/).map(wordLength)) } as CSSProperties
}

/** A book's cover picture in its trim's shape. Without a picture, its title in its theme's colours. */
export function BookCover({ cover, size = 'trade6x9', theme, background, title, author }: Partial<ShelfBook>) {
  const { width, height } = PAGE_SIZES[size]
  const themed = THEMES.find(({ id }) => id === theme)?.cover
  const look = background
    ? { background, ink: readableOn(background), accent: readableOn(background) }
    : (themed ?? PLAIN_LOOK)
  const style = {
    '--w': width,
    '--h': height,
    '--cover-ground': look.background,
    '--cover-ink': look.ink,
    '--cover-accent': look.accent,
    ...longestWord(title ?? ''),
    fontFamily: themed?.font,
  } as CSSProperties
  const shape = height < width * 0.85 ? 'low' : height < width * 1.2 ? 'short' : undefined
  return (
    <span className={cover ? 'cover' : 'cover made'} style={style} data-shape={shape} aria-hidden="true">
      {cover ? (
        <img src={cover} alt="" draggable={false} />
      ) : (
        <>
          <span>{title}</span>
          {author && <small>{author}</small>}
        </>
      )}
    </span>
  )
}
