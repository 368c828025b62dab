import { useEffect, useRef } from 'react'
import { errorText } from '../../shared/errors'
import { useAttempt } from '../design/useAttempt'
import { useGetRoot } from '../root/useRoot'
import { reloadExchange } from './state'

/**
 * `useAttempt` for a dialog that waits for the server. Such a call has no time limit, so the dialog can be closed
 * meanwhile: a failure then becomes the window's notice.
 */
export function useServerStep(close: () => void) {
  const root = useGetRoot()
  const { attempt, ...state } = useAttempt()
  const isOpen = useRef(true)
  useEffect(() => {
    isOpen.current = true
    return () => {
      isOpen.current = false
    }
  }, [])

  return {
    ...state,
    run(id: string, step: () => Promise<unknown>): Promise<void> {
      const tell = (failure: unknown) =>
        isOpen.current ? Promise.reject(failure) : root().showRefusal(errorText(failure))
      const guarded = () => root().forThisAccount(step(), () => {})
      return attempt(() => guarded().catch(tell), id)
    },
    /** The request that ends the dialog, and the good news of its answer. */
    finish: <Answer>(request: Promise<Answer>, says: (answer: Answer) => string) =>
      root().forThisAccount(request, (answer) => {
        close()
        root().showGoodNews(says(answer))
        void reloadExchange(root())
      }),
  }
}
