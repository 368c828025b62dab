import { Button } from '../design/Button'
import { Bar } from '../design/messages'
import { useRoot } from '../root/useRoot'
import { spreadOffered, spreadsOf } from './state'

/** Over a page that has become a spread while the author was writing in it. */
export function SpreadOffer() {
  const [offered, set] = useRoot((root) => [spreadOffered(root), spreadsOf(root).set] as const)
  if (!offered) return null
  return (
    <Bar says="This page will print as a spread of two facing pages.">
      <Button onClick={() => set({ state: 'default' })}>Show the Spread</Button>
    </Bar>
  )
}
