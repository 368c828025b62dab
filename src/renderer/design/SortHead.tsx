import type { ComponentProps } from 'react'
import { Icon } from './Icon'

interface Props extends Omit<ComponentProps<'th'>, 'children'> {
  label: string
  /** Given only for the column that the rows are sorted by. */
  sorted?: 'ascending' | 'descending' | false
  onSort(): void
}

/** The head of a table's column that sorts the rows. */
export function SortHead({ label, sorted, onSort, ...rest }: Props) {
  return (
    <th scope="col" aria-sort={sorted || undefined} {...rest}>
      <button type="button" title={`Order by ${label.toLowerCase()}`} onClick={onSort}>
        {label}
        {sorted && <Icon name={sorted === 'ascending' ? 'up' : 'down'} />}
      </button>
    </th>
  )
}
