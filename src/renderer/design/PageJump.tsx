import { type KeyboardEvent, useRef, useState } from 'react'

interface Props {
  page: number
  pages: number
  /** Where the buttons that turn lead. Without them, to the pages beside this one. */
  previous?: number
  next?: number
  /** The keys that turn back and forward, for the tips. */
  keys?: [string, string]
  /** May be given anything that was typed, also what is no number. */
  onGo(page: number): void
}

/** A page's number to type over, between the buttons that turn. Pages count from 1. */
export function PageJump(props: Props) {
  const { page, pages, previous = page - 1, next = page + 1, keys = ['Page Up', 'Page Down'], onGo } = props
  const [back, forward] = keys
  /** What the box holds while it has the focus. Otherwise it follows the page. */
  const [held, setHeld] = useState<string>()
  const changed = useRef(false)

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

  const step = (sign: string, title: string, to: number) => {
    const off = to === page || to < 1 || to > pages
    return (
      <button
        type="button"
        title={title}
        aria-label={title}
        aria-disabled={off || undefined}
        onClick={() => off || onGo(to)}
      >
        {sign}
      </button>
    )
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring its own box into the toolbar
    <div className="stepper" role="group" aria-label="Go to page">
      {step('«', 'First page (Home)', 1)}
      {step('‹', `Previous page (${back})`, previous)}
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
      {step('›', `Next page (${forward})`, next)}
      {step('»', 'Last page (End)', pages)}
    </div>
  )
}
