/*
 * Turns a table of names and CSS backgrounds into the options of a `OneOf`, which does the
 * choosing; the order of the table's keys is that of the swatches.
 */
import { capitalized } from '../../shared/values'
import { OneOf } from './OneOf'

interface Props<Name extends string> {
  label: string
  colors: Record<Name, string>
  value: Name
  onChange(name: NoInfer<Name>): void
}

/** One of a few named colours. */
export function Swatches<Name extends string>({ colors, ...rest }: Props<Name>) {
  const options = (Object.keys(colors) as Name[]).map((name) => ({
    value: name,
    'aria-label': name,
    title: capitalized(name),
    style: { background: colors[name] },
  }))
  return <OneOf className="swatches" options={options} {...rest} />
}
