import type { CSSProperties, ReactNode } from 'react'
import { CloseButton } from './Button'
import { Modal } from './Modal'

interface Props {
  title: string
  /** The accessible name, for a dialog whose title changes while it is open. */
  label?: string
  /** Called by the close button, and as `Modal` says. */
  onClose: () => void
  /** See `Modal`. */
  begun?: boolean
  children: ReactNode
  /** The buttons, aligned to the end. A `.spacer` among them takes the free room. */
  footer?: ReactNode
  width?: number
  tall?: boolean
  /** The children stand side by side and scroll apart: `Sections`, what is chosen, a `.sample`. */
  columns?: boolean
  closeX?: boolean
}

/** The frame of a dialog. Of several that are open, the one opened last has the keyboard. */
export function ModalDialog({
  title,
  label = title,
  onClose,
  begun,
  children,
  footer,
  width = 420,
  tall,
  columns,
  closeX,
}: Props) {
  return (
    <Modal
      className={tall ? 'dialog tall' : 'dialog'}
      style={{ '--width': `${width}px` } as CSSProperties}
      aria-label={label}
      onClose={onClose}
      begun={begun}
    >
      {/* biome-ignore lint/a11y/noInteractiveElementToNoninteractiveRole: head and foot are not the window's landmarks */}
      <header role="none">
        <h2>{title}</h2>
      </header>
      {closeX && <CloseButton onClick={onClose} />}
      <div className={columns ? 'columns' : 'body'}>{children}</div>
      {footer && <footer role="none">{footer}</footer>}
    </Modal>
  )
}
