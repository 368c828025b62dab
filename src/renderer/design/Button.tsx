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

/** The X in the corner of a dialog. */
export function CloseButton(props: ButtonProps) {
  return (
    <button type="button" className="btn icon-only close" title="Close (Esc)" aria-label="Close" {...props}>
      <Icon name="close" />
    </button>
  )
}

/** A button that reads as a link, in or beside a sentence. */
export function LinkButton(props: ButtonProps) {
  return <button type="button" className="link" {...props} />
}
