import { useLayoutEffect, useRef, useState } from 'react'

/**
 * For a row that can be drawn in `count` ever narrower forms: returns the first form that does not overflow. The forms
 * are tried before the browser paints, and again whenever the row's width or `content` changes.
 */
export function useFirstFit(count: number, content: string) {
  const ref = useRef<HTMLDivElement>(null)
  const [room, setRoom] = useState('')
  const key = `${room} ${content}`
  const [tried, setTried] = useState({ key, form: 0 })
  const form = tried.key === key ? Math.min(tried.form, count - 1) : 0

  useLayoutEffect(() => {
    const row = ref.current
    if (row && form < count - 1 && row.scrollWidth > row.clientWidth + 1) setTried({ key, form: form + 1 })
  }, [key, form, count])

  useLayoutEffect(() => {
    const row = ref.current
    if (!row) return
    // Words change their width when their font arrives.
    const measure = () => setRoom(`${row.offsetWidth} ${document.fonts.status}`)
    const observer = new ResizeObserver(measure)
    observer.observe(row)
    document.fonts.addEventListener('loadingdone', measure)
    return () => {
      observer.disconnect()
      document.fonts.removeEventListener('loadingdone', measure)
    }
  }, [])

  return [ref, form] as const
}
