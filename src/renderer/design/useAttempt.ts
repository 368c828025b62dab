import { useEffect, useRef, useState } from 'react'
import { errorText } from '../../shared/errors'

/** Runs an action whose failure is shown inline: tracks whether it is busy, and its error message. */
export function useAttempt() {
  const [running, setRunning] = useState<{ id?: string }>()
  const [problem, setProblem] = useState<string | null>(null)
  const pressed = useRef<Element | null>(null)
  const busy = !!running

  // A button loses the focus while it is disabled. Scrolling back to it could hide the problem line.
  useEffect(() => {
    if (busy) return
    if (document.activeElement === document.body && pressed.current instanceof HTMLElement)
      pressed.current.focus({ preventScroll: true })
    pressed.current = null
  }, [busy])

  /** Of several buttons, the one whose `id` is `running` shows its working label. */
  async function attempt(step: () => Promise<unknown>, id?: string): Promise<void> {
    pressed.current = document.activeElement
    setRunning({ id })
    setProblem(null)
    try {
      await step()
    } catch (failure) {
      setProblem(errorText(failure))
    }
    setRunning(undefined)
  }

  return { busy, running: running?.id, problem, attempt, clearProblem: () => setProblem(null) }
}
