import { type ComponentProps, type ReactNode, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { focusPlace, returnTo } from './focusPlace'
import { Bar } from './messages'
import { nextFocus } from './nextFocus'
import { isTextField } from './textFieldFocused'
import { takeFocus } from './writtenAhead'

interface Props extends Omit<ComponentProps<'div'>, 'ref'> {
  /** Called on Escape and on a press outside the box, unless that would drop a form that the author has begun. */
  onClose?: () => void
  /** The form has answers that were not given in its fields, such as a chosen file. */
  begun?: boolean
  /** Nothing of the window shows behind it. */
  whole?: boolean
  /** Stands below the box. */
  below?: ReactNode
}

/** The boxes that are open, the last one in front. */
const openBoxes = () => [...document.querySelectorAll<HTMLElement>('body > .overlay > [aria-modal]')]

/** The box that was opened last, and so has the keyboard. */
export function topModal(): HTMLElement | undefined {
  return openBoxes().at(-1)
}

const FORM_STAYS = 'form-stays'
const STAYS = 'This form stays open, so that what you filled in is not lost. Its own buttons close it.'

/** Whether a box shows a form that the author has begun. It says so then: only the box's own buttons take it away. */
export function formStays(boxes = openBoxes()): boolean {
  const begun = boxes.find((box) => box.matches('[data-begun]') && box.querySelector('form, input, textarea'))
  begun?.dispatchEvent(new Event(FORM_STAYS))
  return begun !== undefined
}

/** One field is only a name, which is soon typed again. */
function isForm(box: HTMLElement): boolean {
  return [...box.querySelectorAll('input:not([type="search"]), textarea')].filter(isTextField).length > 1
}

/** A bare box in front of the window, which holds the focus and gives it back. Most want `ModalDialog`. */
export function Modal({ onClose, begun = false, whole = false, below, children, ...box }: Props) {
  const boxRef = useRef<HTMLDivElement>(null)
  // Noted while rendering: by the time of an effect, a field with `autoFocus` has taken the focus.
  const [opener] = useState(focusPlace)
  const [filledIn, setFilledIn] = useState(false)
  const [saysItStays, setSaysItStays] = useState(false)

  useEffect(() => {
    takeFocus(() => boxRef.current?.contains(focusPlace().element) || boxRef.current?.focus())
    return () => returnTo(opener)
  }, [opener])

  const leave = useCallback(() => {
    if (boxRef.current && !formStays([boxRef.current])) onClose?.()
  }, [onClose])

  useEffect(() => {
    const box = boxRef.current
    const say = () => setSaysItStays(true)
    box?.addEventListener(FORM_STAYS, say)
    return () => box?.removeEventListener(FORM_STAYS, say)
  }, [])

  // Not a moment later: a field that takes the focus lets the keys go that have waited for it.
  useLayoutEffect(() => {
    function onKeyDown(event: KeyboardEvent) {
      const box = boxRef.current
      if (!box || event.defaultPrevented || event.isComposing || box !== topModal()) return
      if (event.key === 'Escape') {
        // Marked as taken, or the dialog below would find itself on top and close on the same key.
        event.preventDefault()
        leave()
      } else if (event.key === 'Tab' && !event.altKey && !event.ctrlKey && !event.metaKey) {
        const next = nextFocus(box, document.activeElement, event.shiftKey)
        if (!next) return
        event.preventDefault()
        next.focus()
      }
    }
    document.addEventListener('keydown', onKeyDown)
    return () => document.removeEventListener('keydown', onKeyDown)
  }, [leave])

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has Escape for this
    <div
      className={whole ? 'overlay whole' : 'overlay'}
      onMouseDown={(event) => {
        if (event.target !== event.currentTarget) return
        // The press would take the focus from the box, or from where closing has just put it back.
        event.preventDefault()
        // The second press of a double click was meant for a button of the box, which has just grown smaller.
        if (event.detail < 2) leave()
      }}
    >
      <div
        ref={boxRef}
        role="dialog"
        aria-modal="true"
        tabIndex={-1}
        data-begun={begun || filledIn || undefined}
        onInput={({ currentTarget, target }) => {
          // React also passes on what was typed in a dialog over this one.
          if (!currentTarget.contains(target as Element)) return
          setSaysItStays(false)
          if (isForm(currentTarget)) setFilledIn(true)
        }}
        {...box}
      >
        {children}
        {saysItStays && <Bar tone="warning" says={STAYS} />}
      </div>
      {below}
    </div>,
    document.body,
  )
}
