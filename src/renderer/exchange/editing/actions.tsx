// The area runs one action at a time, and shows its failure on one line at the top.

import { type ComponentProps, createContext, useContext } from 'react'
import { Button } from '../../design/Button'
import type { Root } from '../../root/store'

export interface Actions {
  busy: boolean
  running?: string
  run(id: string, action: (root: Root) => Promise<unknown>): void
}

export const ActionsContext = createContext<Actions | null>(null)

export function useActions(): Actions {
  const actions = useContext(ActionsContext)
  if (!actions) throw new Error('Actions are only there inside the Editing area.')
  return actions
}

interface Props extends ComponentProps<typeof Button> {
  /** Buttons that share it show `working` together. */
  actionId: string
  action(root: Root): Promise<unknown>
  /** Its label while the action runs. */
  working?: string
}

export function ActionButton({ actionId, action, working, disabled, children, ...rest }: Props) {
  const { busy, running, run } = useActions()
  return (
    <Button disabled={busy || disabled} onClick={() => run(actionId, action)} {...rest}>
      {(running === actionId && working) || children}
    </Button>
  )
}
