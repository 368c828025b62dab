import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'

/** A list up to this long is rendered whole. */
const LONG_LIST = 150
/** The range moves in steps of this many rows, and reaches at least as far past each edge of the pane. */
const STEP = 15

/** For a list of equally high rows in a scrolling `.side-body`: the range of rows that are worth rendering. */
export function useRowsInSight(count: number) {
  const list = useRef<HTMLUListElement>(null)
  const [from, setFrom] = useState(0)
  const [to, setTo] = useState(3 * STEP)
  const isLong = count > LONG_LIST

  const measure = useEffectEvent(() => {
    const box = isLong ? list.current?.getBoundingClientRect() : undefined
    if (!box?.height) return
    const stepAt = (y: number) => Math.floor((((y - box.top) / box.height) * count) / STEP)
    setFrom((stepAt(0) - 1) * STEP)
    setTo((stepAt(window.innerHeight) + 2) * STEP)
  })

  // After every render, because a section above may have folded.
  useLayoutEffect(() => measure())

  useEffect(() => {
    const pane = list.current?.closest('.side-body')
    if (!pane) return
    const onMove = () => measure()
    const observer = new ResizeObserver(onMove)
    observer.observe(pane)
    pane.addEventListener('scroll', onMove)
    return () => {
      observer.disconnect()
      pane.removeEventListener('scroll', onMove)
    }
  }, [])

  return { list, isLong, inSight: (index: number) => !isLong || (index >= from && index < to) }
}
