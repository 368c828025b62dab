// The controls of a form. Each `onChange` gets the new value, not the event.
import { type ComponentProps, type CSSProperties, createContext, type ReactNode, useContext, useId } from 'react'
import { Icon } from './Icon'
import { Problem } from './Problem'
import { useAutoFocus } from './useAutoFocus'

/** The props of an element, with a typed value in place of its own. */
type Control<Tag extends 'input' | 'select' | 'textarea', Value> = Omit<
  ComponentProps<Tag>,
  'value' | 'onChange' | 'className' | 'children'
> & {
  value: Value
  onChange?(value: Value): void
  /** Its accessible name, when it stands in no `Field`. */
  label?: string
}

/** Ties the control inside a `Field` to that field's label, note and problem. */
const FieldContext = createContext<Pick<ComponentProps<'input'>, 'id' | 'aria-invalid' | 'aria-describedby'>>({})

interface FieldProps {
  label: ReactNode
  /** A quiet word beside the label, such as "optional". */
  hint?: string
  note?: ReactNode
  problem?: string | null
  /** One `Input`, `TextArea` or `Select`, with whatever stands beside it. */
  children: ReactNode
}

export function Field({ label, hint, note, problem, children }: FieldProps) {
  const id = useId()
  const describedBy = [note && `${id}note`, problem && `${id}problem`].filter(Boolean).join(' ')
  return (
    <div className="field">
      <label htmlFor={id}>
        {label}
        {hint && <span className="quiet"> {hint}</span>}
      </label>
      <FieldContext
        value={{ id, 'aria-invalid': problem ? true : undefined, 'aria-describedby': describedBy || undefined }}
      >
        {children}
      </FieldContext>
      {note && (
        <span className="note" id={`${id}note`}>
          {note}
        </span>
      )}
      <Problem says={problem} id={`${id}problem`} />
    </div>
  )
}

export function Input({ label, onChange, ...rest }: Control<'input', string>) {
  return (
    <input
      className={rest.inputMode === 'numeric' || rest.inputMode === 'decimal' ? 'input num' : 'input'}
      dir="auto"
      aria-label={label}
      onChange={(event) => onChange?.(event.target.value)}
      {...useContext(FieldContext)}
      {...useAutoFocus(rest)}
    />
  )
}

export function TextArea({ label, onChange, ...rest }: Control<'textarea', string>) {
  return (
    <textarea
      className="input"
      dir="auto"
      aria-label={label}
      onChange={(event) => onChange?.(event.target.value)}
      {...useContext(FieldContext)}
      {...useAutoFocus(rest)}
    />
  )
}

/** The label is also the placeholder, unless one is given. */
export function SearchInput(props: Control<'input', string> & { label: string }) {
  return (
    <span className="search">
      <Icon name="search" />
      <Input type="search" placeholder={props.label} {...props} />
    </span>
  )
}

export interface SelectOption<Value> {
  value: Value
  label: string
  disabled?: boolean
  style?: CSSProperties
}

/** The options of a table of labels, or only those of `values`. */
export function optionsOf<Value extends string>(labels: Readonly<Record<Value, string>>, values?: readonly Value[]) {
  return (values ?? (Object.keys(labels) as Value[])).map((value) => ({ value, label: labels[value] }))
}

type SelectProps<Value> = Omit<Control<'select', Value>, 'onChange'> & {
  options: readonly SelectOption<Value>[]
  /** Listed after `options`. */
  groups?: readonly { label: string; options: readonly SelectOption<Value>[] }[]
  width?: number
  onChange(value: NoInfer<Value>): void
}

/** A value that is none of the options is shown as an extra first one, where the browser would show a wrong one. */
export function Select<Value extends string | number>(props: SelectProps<Value>) {
  const { label, value, options, groups = [], width, onChange, ...rest } = props
  const all = [options, ...groups.map((group) => group.options)].flat()
  const find = (text: string) => all.find((option) => String(option.value) === text)
  const draw = ({ label, ...option }: SelectOption<Value>) => (
    <option key={option.value} {...option}>
      {label}
    </option>
  )
  return (
    <select
      className="select"
      style={{ width }}
      aria-label={label}
      value={value}
      onChange={(event) => onChange(find(event.target.value)?.value ?? value)}
      {...useContext(FieldContext)}
      {...rest}
    >
      {!find(String(value)) && draw({ value, label: String(value) || ' ' })}
      {options.map(draw)}
      {groups.map((group) => (
        <optgroup key={group.label} label={group.label}>
          {group.options.map(draw)}
        </optgroup>
      ))}
    </select>
  )
}

interface CheckProps extends Omit<ComponentProps<'input'>, 'checked' | 'onChange' | 'className' | 'type' | 'ref'> {
  /** `mixed` is for a box that stands for several others. */
  checked: boolean | 'mixed'
  onChange(checked: boolean): void
  /** A `switch` acts at once on something that runs. The `radio`s of one group share a `name`. */
  kind?: 'checkbox' | 'radio' | 'switch'
  note?: ReactNode
  children: ReactNode
}

export function Check({ checked, onChange, kind = 'checkbox', note, title, children, ...rest }: CheckProps) {
  const id = useId()
  return (
    <label className="check" title={title}>
      <input
        ref={(box) => {
          if (box) box.indeterminate = checked === 'mixed'
        }}
        type={kind === 'radio' ? 'radio' : 'checkbox'}
        {...(kind === 'switch' && { className: 'switch', role: 'switch' })}
        {...(note ? { 'aria-labelledby': id, 'aria-describedby': `${id}note` } : {})}
        checked={checked === true}
        onChange={(event) => onChange(event.target.checked)}
        {...rest}
      />
      <span id={id}>{children}</span>
      {note && (
        <span className="note" id={`${id}note`}>
          {note}
        </span>
      )}
    </label>
  )
}

type SliderProps = Control<'input', number> & {
  label: string
  min: number
  max: number
  /** The figure beside it, such as "40%". */
  shows?: string
}

export function Slider({ label, shows, onChange, ...rest }: SliderProps) {
  const { value, min, max } = rest
  return (
    <span className="inline slider-line">
      <input
        type="range"
        className="slider"
        style={{ '--at': `${((value - min) / (max - min || 1)) * 100}%` } as CSSProperties}
        aria-label={label}
        aria-valuetext={shows}
        onChange={(event) => onChange?.(event.target.valueAsNumber)}
        {...rest}
      />
      {shows && <span className="count">{shows}</span>}
    </span>
  )
}

/** A colour as "#rrggbb", chosen in the browser's picker. `onChange` follows the pointer. */
export function ColorField({ label, onChange, ...rest }: Control<'input', string> & { label: string }) {
  return (
    <input
      type="color"
      className="well"
      style={{ '--picked': rest.value } as CSSProperties}
      aria-label={label}
      title={label}
      onChange={(event) => onChange?.(event.target.value)}
      {...rest}
    />
  )
}

/** Looks like a `ColorField`, but is a button: for a screen that opens a picker of its own. */
export function ColorWell({ label, color, ...rest }: ComponentProps<'button'> & { label: string; color: string }) {
  return (
    <button
      type="button"
      className="well"
      style={{ '--picked': color } as CSSProperties}
      aria-label={label}
      {...rest}
    />
  )
}
