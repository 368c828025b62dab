import type { ComponentProps } from 'react'
import { Icon } from './Icon'

/** A link that opens in the system's browser. */
export function OutsideLink({ children, ...link }: ComponentProps<'a'>) {
  return (
    <a target="_blank" rel="noreferrer" {...link}>
      {children}
      <Icon name="out" />
    </a>
  )
}
