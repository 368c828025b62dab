import { type KeyboardEvent, useEffect, useRef, useState } from 'react'

interface Props {
  page: number
  pages: number
  /** May be given anything that was typed, also what is no number. */
  onGo(page: number): void
}

export function PageJump({ page, pages, onGo }: Props) {
  /** What the box holds while it has the focus. Otherwise it follows the page. */
  const [held, setHeld] = useState<string>()
  const changed = useRef(false)

  useEffect(() => {
    const keys: Record<string, number> = { Home: 1, End: pages, PageUp: page - 1, PageDown: page + 1 }
    function onKey(event: globalThis.KeyboardEvent) {
      const to = keys[event.key]
      if (to === undefined || event.target instanceof HTMLInputElement) return
      event.preventDefault()
      onGo(to)
    }
    addEventListener('keydown', onKey)
    return () => removeEventListener('keydown', onKey)
  }, [page, pages, onGo])

  function onBoxKey(event: KeyboardEvent<HTMLInputElement>) {
    if (event.key === 'Escape') {
      event.stopPropagation()
      changed.current = false
    }
    if (event.key === 'Escape' || event.key === 'Enter') event.currentTarget.blur()
  }

  function onLeave() {
    if (changed.current) onGo(Number(held))
    changed.current = false
    setHeld(undefined)
  }

  const step = (sign: string, title: string, to: number) => (
    <button type="button" title={title} aria-label={title} onClick={() => onGo(to)}>
      {sign}
    </button>
  )

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring its own box into the toolbar
    <div className="stepper" role="group" aria-label="Go to page">
      {step('«', 'First page (Home)', 1)}
      {step('‹', 'Previous page (Page Up)', page - 1)}
      <span className="count">1</span>
      <input
        className="input num"
        inputMode="numeric"
        aria-label="Page"
        title="Type a page number, then Return or Tab"
        value={held ?? page}
        onFocus={({ target }) => {
          setHeld(target.value)
          target.select()
        }}
        onChange={({ target }) => {
          changed.current = true
          setHeld(target.value)
        }}
        onKeyDown={onBoxKey}
        onBlur={onLeave}
      />
      <span className="count">{pages}</span>
      {step('›', 'Next page (Page Down)', page + 1)}
      {step('»', 'Last page (End)', pages)}
    </div>
  )
}
