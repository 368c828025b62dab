import { useEffect, useRef, useState } from 'react'
import { listen } from '../root/follow'

/** Rows this far outside the window are drawn too, so that neither scrolling nor the Tab key meets a gap. */
const MARGIN_PX = 200

/**
 * Windowing for a table whose rows differ in height. Each group of rows follows an element with `data-gap`, which
 * takes the group's height while the group is not drawn: the one that it last had, else unknown.
 */
export function useNearGroups() {
  const body = useRef<HTMLTableSectionElement>(null)
  const heights = useRef<number[]>([])
  const [[first, last], setNear] = useState<[number, number]>([0, 0])

  function measure(): void {
    if (!body.current) return
    const gaps = [...body.current.querySelectorAll(':scope > [data-gap]')].map((gap) => gap.getBoundingClientRect())
    const end = body.current.getBoundingClientRect().bottom
    const near: number[] = []
    gaps.forEach(({ top, height }, group) => {
      const bottom = gaps[group + 1]?.top ?? end
      if (height < 1) heights.current[group] = bottom - top
      if (bottom >= -MARGIN_PX && top <= window.innerHeight + MARGIN_PX) near.push(group)
    })
    const [from = 0, to = 0] = [near[0], near.at(-1)]
    setNear((was) => (was[0] === from && was[1] === to ? was : [from, to]))
  }

  // In the next frame, so that drawing the groups that have come near is a task of its own.
  useEffect(() => {
    const frame = requestAnimationFrame(measure)
    return () => cancelAnimationFrame(frame)
  })

  useEffect(() => {
    const stops = [listen('scroll', measure, true), listen('resize', measure)]
    return () => {
      for (const stop of stops) stop()
    }
  }, [])

  return {
    body,
    isNear: (group: number) => group >= first && group <= last,
    heightOf: (group: number): number | undefined => heights.current[group],
  }
}
