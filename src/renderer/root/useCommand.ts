import { errorText } from '../../shared/errors'
import { useAttempt } from '../design/useAttempt'
import type { Root } from './store'
import { useGetRoot } from './useRoot'

/** For buttons without a problem line: one command runs at a time, and its failure is the window's notice. */
export function useCommand() {
  const root = useGetRoot()
  const { busy, attempt } = useAttempt()
  function run(command: (root: Root) => Promise<unknown>): Promise<void> {
    root().dropNotice()
    return attempt(() => command(root()).catch((failure) => root().showRefusal(errorText(failure))))
  }
  return { busy, run }
}
