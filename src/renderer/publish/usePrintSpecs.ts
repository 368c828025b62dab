import { useEffect } from 'react'
import type { PodSpec } from '../../shared/print/podSpec'
import { useRoot } from '../root/useRoot'
import { publishingOf } from './state'

/** The spec of the printer of printed copies, asked for again by each screen that opens. `refresh` asks the server. */
export function usePrintSpecs(refresh = false): PodSpec {
  const { podSpec, loadPodSpec } = useRoot(publishingOf)
  useEffect(() => void loadPodSpec(refresh), [loadPodSpec, refresh])
  return podSpec
}
