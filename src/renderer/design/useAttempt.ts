import { useEffect, useRef, useState } from 'react'
import { errorText } from '../../shared/errors'

/** Runs an action whose failure is shown inline: tracks whether it is busy, and its error message. */
export function useAttempt() {
  const [busy, setBusy] = useState(false)
  const [problem, setProblem] = useState<string | null>(null)
  const pressed = useRef<Element | null>(null)

  // A button loses the focus while it is disabled.
  useEffect(() => {
    if (busy) return
    if (document.activeElement === document.body && pressed.current instanceof HTMLElement) pressed.current.focus()
    pressed.current = null
  }, [busy])

  async function attempt(step: () => Promise<unknown>): Promise<void> {
    pressed.current = document.activeElement
    setBusy(true)
    setProblem(null)
    try {
      await step()
    } catch (failure) {
      setProblem(errorText(failure))
    }
    setBusy(false)
  }

  return { busy, problem, attempt, clearProblem: () => setProblem(null) }
}
