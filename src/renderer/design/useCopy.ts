import { useEffect, useState } from 'react'

/** `copied` is the text that was last put on the clipboard, for `showMs`. `copy` rejects when the clipboard refuses. */
export function useCopy(showMs: number) {
  const [last, setLast] = useState<{ text: string }>()
  useEffect(() => {
    const timer = last && setTimeout(() => setLast(undefined), showMs)
    return () => clearTimeout(timer)
  }, [last, showMs])

  async function copy(text: string): Promise<void> {
    await navigator.clipboard.writeText(text)
    setLast({ text })
  }
  return { copied: last?.text, copy }
}
