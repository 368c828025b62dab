import { useEffect, useState } from 'react'

/**
 * `copied` is the text that was last put on the clipboard, for `showMs` where that is given. `copy` rejects when the
 * clipboard refuses.
 */
export function useCopy(showMs?: number) {
  const [last, setLast] = useState<{ text: string }>()
  useEffect(() => {
    if (!last || !showMs) return
    const timer = setTimeout(() => setLast(undefined), showMs)
    return () => clearTimeout(timer)
  }, [last, showMs])

  async function copy(text: string): Promise<void> {
    await navigator.clipboard.writeText(text)
    setLast({ text })
  }
  return { copied: last?.text, copy }
}
