import { type ComponentProps, type CSSProperties, Fragment, type KeyboardEvent, type ReactNode } from 'react'
import { focusByArrow } from './nextFocus'

/** One of the buttons. The rest is handed to it as it is. */
export type Option<Value> = Omit<ComponentProps<'button'>, 'value'> & { value: Value }

interface OneOfProps<Value> {
  kind?: 'radio' | 'tab'
  label: string
  /** Its look: `tabs`, `choices`, `picks`, `swatches` or `tiles`. */
  className: string
  /** For `tiles` and `swatches`. */
  columns?: number
  options: readonly Option<Value>[]
  /** Undefined when none of them is chosen. */
  value: Value | undefined
  onChange(value: NoInfer<Value>): void
}

const KINDS = {
  radio: { group: 'radiogroup', mark: 'aria-checked' },
  tab: { group: 'tablist', mark: 'aria-selected' },
}

function chooseByArrow(event: KeyboardEvent<HTMLElement>): void {
  const buttons = event.currentTarget.parentElement?.querySelectorAll<HTMLElement>(':scope > [role]:enabled') ?? []
  focusByArrow(event, [...buttons])?.click()
}

/** A row of radio buttons or tabs. Tab stops once in it, and the arrows choose. */
export function OneOf<Value extends string>({
  kind = 'radio',
  label,
  className,
  columns,
  options,
  value,
  onChange,
}: OneOfProps<Value>) {
  const chosen = options.findIndex((option) => option.value === value)
  const tabStop = chosen >= 0 && !options[chosen]?.disabled ? chosen : options.findIndex((option) => !option.disabled)

  return (
    <div
      className={className}
      style={{ '--columns': columns } as CSSProperties}
      {...{ role: KINDS[kind].group, 'aria-label': label }}
    >
      {options.map(({ value, ...button }, index) => (
        <button
          key={value}
          type="button"
          role={kind}
          {...{ [KINDS[kind].mark]: index === chosen }}
          tabIndex={index === tabStop ? 0 : -1}
          onClick={() => onChange(value)}
          onKeyDown={chooseByArrow}
          {...button}
        />
      ))}
    </div>
  )
}

type LookProps<Value> = Omit<OneOfProps<Value>, 'kind' | 'className' | 'columns'>

/** One of two to four, side by side. */
export function Choices<Value extends string>(props: LookProps<Value>) {
  return <OneOf className="choices" {...props} />
}

/** One of five or more short words. */
export function Picks<Value extends string>(props: LookProps<Value>) {
  return <OneOf className="picks" {...props} />
}

/** One of several small pictures: each option's children are an `svg` and its name. */
export function Tiles<Value extends string>(props: LookProps<Value> & { columns?: number }) {
  return <OneOf className="tiles" {...props} />
}

/** `major` is for the upper of two strips. */
export function Tabs<Value extends string>({ major = false, ...rest }: LookProps<Value> & { major?: boolean }) {
  return <OneOf kind="tab" className={major ? 'tabs major' : 'tabs'} {...rest} />
}

interface SectionsProps<Value> extends Omit<LookProps<Value>, 'options'> {
  groups: readonly { heading?: ReactNode; title?: string; options: readonly Option<Value>[] }[]
}

/** The tabs down the side of a wide dialog, in groups. */
export function Sections<Value extends string>({ label, groups, value, onChange }: SectionsProps<Value>) {
  return (
    <div className="sections" role="tablist" aria-label={label} aria-orientation="vertical">
      {groups.map(({ heading, title, options }) => (
        <Fragment key={options[0]?.value}>
          {heading && (
            // For the pointer only: a tab list may hold nothing but tabs, and the arrows reach them all.
            <button
              type="button"
              className="label"
              title={title}
              tabIndex={-1}
              aria-hidden="true"
              onClick={() => options[0] && !options.some((tab) => tab.value === value) && onChange(options[0].value)}
            >
              {heading}
            </button>
          )}
          {options.map(({ value: own, ...button }) => (
            <button
              key={own}
              type="button"
              className="row"
              role="tab"
              aria-selected={own === value}
              tabIndex={own === value || value === undefined ? 0 : -1}
              onClick={() => onChange(own)}
              onKeyDown={chooseByArrow}
              {...button}
            />
          ))}
        </Fragment>
      ))}
    </div>
  )
}
