import type { ComponentProps, ReactNode } from 'react'
import { Icon } from './Icon'

interface Props extends Pick<ComponentProps<'p'>, 'id' | 'ref'> {
  says: ReactNode
  /** Without it, something went wrong. `warning` is something to think of first, `good` something that worked. */
  tone?: 'warning' | 'good'
}

/** A line under the thing it is about. Nothing when there is nothing to say. */
export function Problem({ says, tone, ...rest }: Props) {
  if (!says) return null
  return (
    <p className={tone ? `problem ${tone}` : 'problem'} role={tone ? undefined : 'alert'} {...rest}>
      <Icon name={tone ?? 'warning'} />
      <span>{says}</span>
    </p>
  )
}
