import { type PodSpec, podSpec, setPodSpec } from '../../shared/print/podSpec'
import { useAwaited } from '../design/useAwaited'
import { useRoot } from '../root/useRoot'

/** The spec of the printer of printed copies: the one in force, then the main process's. `refresh` asks the server. */
export function usePrintSpecs(refresh = false): PodSpec {
  const api = useRoot((root) => root.api)
  return useAwaited(() => api.printSpecs(refresh).then(setPodSpec), [api, refresh]).value ?? podSpec()
}
