import type { ComponentProps, KeyboardEvent } from 'react'

/** One of the buttons. The rest is handed to it as it is. */
export type Option<Value> = Omit<ComponentProps<'button'>, 'value'> & { value: Value }

interface Props<Value> {
  kind?: 'radio' | 'tab'
  label: string
  /** Its look: `tabs`, `choices`, `picks`, `swatches` or `tiles`. */
  className: string
  options: readonly Option<Value>[]
  /** Undefined when none of them is chosen. */
  value: Value | undefined
  onChange(value: NoInfer<Value>): void
}

const KINDS = {
  radio: { group: 'radiogroup', mark: 'aria-checked' },
  tab: { group: 'tablist', mark: 'aria-selected' },
}

const STEPS: Record<string, number> = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 }

/** A row of radio buttons or tabs. Tab stops once in it, and the arrows choose. */
export function OneOf<Value extends string>({
  kind = 'radio',
  label,
  className,
  options,
  value,
  onChange,
}: Props<Value>) {
  const chosen = options.findIndex((option) => option.value === value)

  function onKeyDown(event: KeyboardEvent<HTMLElement>, from: number) {
    const step = STEPS[event.key]
    if (!step) return
    event.preventDefault()
    const buttons = event.currentTarget.parentElement?.children
    const next = buttons?.[(from + step + options.length) % options.length]
    if (!(next instanceof HTMLElement)) return
    next.focus()
    next.click()
  }

  return (
    <div className={className} {...{ role: KINDS[kind].group, 'aria-label': label }}>
      {options.map(({ value, ...button }, index) => (
        <button
          key={value}
          type="button"
          role={kind}
          {...{ [KINDS[kind].mark]: index === chosen }}
          tabIndex={index === Math.max(chosen, 0) ? 0 : -1}
          onClick={() => onChange(value)}
          onKeyDown={(event) => onKeyDown(event, index)}
          {...button}
        />
      ))}
    </div>
  )
}
