import type { ComponentProps } from 'react'
import type { IconName } from '../../shared/icons'
import { Icon } from './Icon'
import { forPlatform } from './platform'

type ButtonProps = Omit<ComponentProps<'button'>, 'className'>

/** `danger primary` is only for the question that confirms a loss. */
type Look = 'primary' | 'quiet' | 'danger' | 'danger primary'

export function Button({ look, ...rest }: ButtonProps & { look?: Look }) {
  return <button type="button" className={look ? `btn ${look}` : 'btn'} {...rest} />
}

interface IconButtonProps extends ButtonProps {
  icon: IconName
  label: string
  /** Written as on a Mac. */
  keys?: string
  /** `more` shows only while its row or cover is pointed at. */
  look?: 'primary' | 'more'
}

/** A tool without words. Its tip is its label, and then its keys in brackets. */
export function IconButton({ icon, label, keys, look, ...rest }: IconButtonProps) {
  return (
    <button
      type="button"
      className={look ? `btn icon-only ${look}` : 'btn icon-only'}
      title={keys ? `${label} (${forPlatform(keys)})` : label}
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
