// The browser keeps the scroll offset when the zoom changes, which in a long chapter is pages away from where the
// author was. Under a fit, every pane that opens changes the zoom.
import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'

/** A block of the page, and how far down it the desk's middle lies, as a share of its height. */
interface Place {
  block: Element
  share: number
}

const middleOf = (desk: Element) => desk.getBoundingClientRect().top + desk.clientHeight / 2

/** None at the very top, which stays the top. */
function placeInSight(desk: Element): Place | undefined {
  if (desk.scrollTop === 0) return undefined
  const middle = middleOf(desk)
  const blocks = [...desk.querySelectorAll('.ProseMirror > *')]
  const block = blocks.find((block) => block.getBoundingClientRect().bottom > middle) ?? blocks.at(-1)
  const box = block?.getBoundingClientRect()
  return block && box?.height ? { block, share: (middle - box.top) / box.height } : undefined
}

function scrollTo(desk: Element, { block, share }: Place): void {
  const { top, height } = block.getBoundingClientRect()
  desk.scrollTop += top + share * height - middleOf(desk)
}

/** Keeps the same words in the middle of the desk when `text` is drawn at another scale. */
export function useKeptPlace(text: RefObject<HTMLElement | null>, zoom: number): void {
  const check = useRef(() => {})

  useEffect(() => {
    const content = text.current
    const desk = content?.closest('.desk')
    if (!content || !desk) return
    let width = 0
    let place: Place | undefined
    check.current = () => {
      const now = content.getBoundingClientRect().width
      if (now === 0) return
      if (Math.abs(now - width) < 0.5) place = placeInSight(desk)
      else if (place?.block.isConnected) scrollTo(desk, place)
      width = now
    }
    // A narrow desk also scales the sheet by CSS alone.
    const observer = new ResizeObserver(check.current)
    observer.observe(desk)
    desk.addEventListener('scroll', check.current)
    return () => {
      observer.disconnect()
      desk.removeEventListener('scroll', check.current)
    }
  }, [text])

  useLayoutEffect(() => check.current(), [zoom])
}
