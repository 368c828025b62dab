// The small drawings that stand on the choice buttons of Book Settings.
import type { ReactNode } from 'react'
import type { Binding } from '../../shared/book/paper/bindings'

/**
 * Hidden from screen readers, so a button that shows only a figure must get its name from
 * elsewhere, such as the title of a `Choice`.
 */
function Figure({ width, height, children }: { width: number; height: number; children: ReactNode }) {
  return (
    <svg className="choice-figure" width={width} height={height} aria-hidden="true">
      {children}
    </svg>
  )
}

/**
 * Spaced paragraphs start flush, with a gap of 6 between the blocks against 3 between lines. The
 * others keep 3 throughout and start 4 further in.
 */
export function ParagraphIcon({ spaced = false }) {
  const lines = spaced
    ? 'M1 2h20M1 5h20M1 8h12M1 14h20M1 17h20M1 20h10'
    : 'M5 3h16M1 6h20M1 9h12M5 12h16M1 15h20M1 18h10'
  return (
    <Figure width={22} height={21}>
      <path d={lines} strokeWidth={1.6} />
    </Figure>
  )
}

export function NumberPlaceIcon({ above = false }) {
  return (
    <Figure width={26} height={18}>
      <path d={above ? 'M10 4h6' : 'M3 9h1'} strokeWidth={above ? 2 : 4} opacity={0.5} />
      <path d={above ? 'M5 11h16' : 'M11 9h13'} strokeWidth={4} />
    </Figure>
  )
}

/**
 * For a right-hand start the left page is dashed as empty, and the opening moves 12 units, from x
 * 5–11 to 17–23, onto the right page. Otherwise it stays left and text fills the right.
 */
export function ChapterStartIcon({ start }: { start: 'right' | 'next' }) {
  const onRight = start === 'right'
  return (
    <>
      <Figure width={28} height={20}>
        <path d="M2.5 2.5h11v15h-11z" {...(onRight && { strokeDasharray: '1 2', opacity: 0.6 })} />
        <path d="M14.5 2.5h11v15h-11z" />
        <g transform={onRight ? 'translate(12)' : undefined}>
          <path d="M6.5 7h3" strokeWidth={2} />
          <path d="M5 10.5h6M5 12.5h6M5 14.5h6" />
        </g>
        {!onRight && <path d="M17 5.5h6M17 8.5h6M17 11.5h6M17 14.5h6" />}
      </Figure>
      {onRight ? 'Right page' : 'Next page'}
    </>
  )
}

/** A page whose title stands at this share of its height. */
export function ChapterOpeningIcon({ share }: { share: number }) {
  // A share runs from 0 to 1: 0.25 of 22 is 5.5, which rounds to a stroke at 6.
  return (
    <Figure width={16} height={22}>
      <path d="M.5 .5h15v21H.5z" />
      <path d={`M5 ${Math.round(share * 22)}h6`} strokeWidth={2} />
    </Figure>
  )
}

/**
 * Drawn for the box of 20 by 22 in `BindingIcon`; each binding needs an entry here.
 */
const BINDINGS = {
  paperback: 'M3.5 1.5h13v19h-13zM6 1.5v19',
  hardcover: 'M4.5 .5h13v17h-13a2 2 0 0 0 0 4h13M2.5 19.5v-17a2 2 0 0 1 2-2M6 .5v17M16.5 17.5v4',
  spiral: 'M4.5 1.5h13v19h-13zM2 5h5M2 9h5M2 13h5M2 17h5',
}

export function BindingIcon({ binding }: { binding: Binding }) {
  return (
    <Figure width={20} height={22}>
      <path d={BINDINGS[binding]} />
    </Figure>
  )
}

/**
 * The `font` shorthand wants style and variant before the size, and the family last. A size of 1.5
 * gives 19.5px.
 */
export function SampleGlyph({ size = 1, italic = false, smallcaps = false, children = 'Aa' }) {
  const font = `${italic ? 'italic' : ''} ${smallcaps ? 'small-caps' : ''} ${size * 13}px/1 var(--serif)`
  return <span style={{ font }}>{children}</span>
}
