import type { ComponentProps } from 'react'
import type { IconName } from '../../shared/icons'
import { Icon } from './Icon'

type ButtonProps = Omit<ComponentProps<'button'>, 'className'>

export function Button({ look, ...rest }: ButtonProps & { look?: 'primary' | 'quiet' | 'danger' }) {
  return <button type="button" className={look ? `btn ${look}` : 'btn'} {...rest} />
}

/** A tool without words. Its tip is its label, and then its keys in brackets. */
export function IconButton({
  icon,
  label,
  keys,
  ...rest
}: ButtonProps & { icon: IconName; label: string; keys?: string }) {
  return (
    <button
      type="button"
      className="btn icon-only"
      title={keys ? `${label} (${keys})` : label}
      aria-label={label}
      {...rest}
    >
      <Icon name={icon} />
    </button>
  )
}
