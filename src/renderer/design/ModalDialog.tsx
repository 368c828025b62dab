import { type CSSProperties, type ReactNode, useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { Icon } from './Icon'
import { nextFocus } from './nextFocus'

interface Props {
  title: string
  /** Called on Escape, on a press outside the box and by the close button. */
  onClose: () => void
  children: ReactNode
  /** The buttons, aligned to the end. A `.spacer` among them takes the free room. */
  footer?: ReactNode
  width?: number
  tall?: boolean
  closeX?: boolean
}

/** The frame of a dialog. Of several that are open, the one opened last has the keyboard. */
export function ModalDialog({ title, onClose, children, footer, width = 420, tall = false, closeX = false }: Props) {
  const boxRef = useRef<HTMLDivElement>(null)
  // Noted while rendering: by the time of an effect, a field with `autoFocus` has taken the focus.
  const [opener] = useState(() => document.activeElement)

  useEffect(() => {
    if (!boxRef.current?.contains(document.activeElement)) boxRef.current?.focus()
    return () => {
      const focusIsNowhere = !document.activeElement || document.activeElement === document.body
      if (focusIsNowhere && opener instanceof HTMLElement && opener.isConnected) opener.focus()
    }
  }, [opener])

  useEffect(() => {
    function onKeyDown(event: KeyboardEvent) {
      const box = boxRef.current
      if (!box || event.defaultPrevented) return
      if (box.parentElement !== [...document.querySelectorAll('body > .overlay')].at(-1)) return
      if (event.key === 'Escape') {
        // Marked as taken, or the dialog below would find itself on top and close on the same key.
        event.preventDefault()
        onClose()
      } else if (event.key === 'Tab' && !event.altKey && !event.ctrlKey && !event.metaKey) {
        const next = nextFocus(box, document.activeElement, event.shiftKey)
        if (!next) return
        event.preventDefault()
        next.focus()
      }
    }
    document.addEventListener('keydown', onKeyDown)
    return () => document.removeEventListener('keydown', onKeyDown)
  }, [onClose])

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has Escape for this
    <div
      className="overlay"
      onMouseDown={(event) => {
        if (event.target !== event.currentTarget) return
        // The press would take the focus from where closing has just put it back.
        event.preventDefault()
        onClose()
      }}
    >
      <div
        ref={boxRef}
        className={tall ? 'dialog tall' : 'dialog'}
        style={{ '--width': `${width}px` } as CSSProperties}
        role="dialog"
        aria-modal="true"
        aria-label={title}
        tabIndex={-1}
      >
        <header>
          <h2>{title}</h2>
        </header>
        {closeX && (
          <button
            type="button"
            className="btn icon-only close"
            title="Close (Esc)"
            aria-label="Close"
            onClick={onClose}
          >
            <Icon name="close" />
          </button>
        )}
        <div className="body">{children}</div>
        {footer && <footer>{footer}</footer>}
      </div>
    </div>,
    document.body,
  )
}
