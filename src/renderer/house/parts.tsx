// The small pieces that several screens of the house's area are made of.

import type { ComponentProps, FormEvent, ReactNode } from 'react'
import {
  AUTHOR_MODE_LABELS,
  type AuthorMode,
  type HousePart,
  PART_DESCRIPTIONS,
  PART_LABELS,
} from '../../shared/house/vocabulary'
import { dueSaid } from '../../shared/house/wording'
import { optionsOf, Select } from '../design/fields'
import { Icon } from '../design/Icon'
import { NotLoaded } from '../design/messages'
import { useArea } from './useArea'

/** Its controls are disabled while an action of the area runs. */
export function Controls({ children }: { children: ReactNode }) {
  return (
    <fieldset className="house-controls" role="none" disabled={useArea().locked}>
      {children}
    </fieldset>
  )
}

export function Form({ onSubmit, ...rest }: Omit<ComponentProps<'form'>, 'onSubmit'> & { onSubmit(): void }) {
  function submit(event: FormEvent): void {
    event.preventDefault()
    onSubmit()
  }
  return <form onSubmit={submit} {...rest} />
}

/** The placeholder while a `useReading` has no value. */
export function NotRead({ problem, ...rest }: ComponentProps<typeof NotLoaded>) {
  return <NotLoaded problem={problem && 'This could not be read from the house.'} {...rest} />
}

/**
 * A column without a width takes what is left. One named "Actions" is only read out. In a narrow window the heads are
 * hidden, and a cell that says nothing by itself has the column's name in `data-name`.
 */
export type Column = [heading: string, width?: number | string, className?: string]

/** The width of a column of buttons. In a narrower window they stand under each other, down to `least`. */
export function buttonsWidth(width: number, least: number): string {
  return `clamp(${least}px, 100cqi - ${1040 - width}px, ${width}px)`
}

export function TableHead({ columns }: { columns: (Column | false)[] }) {
  const shown = columns.filter((column) => column !== false)
  return (
    <>
      <colgroup>
        {shown.map(([heading, width]) => (
          <col key={heading} style={{ width }} />
        ))}
      </colgroup>
      <thead>
        <tr>
          {shown.map(([heading, , className]) =>
            heading ? (
              <th key={heading} className={className}>
                {heading === 'Actions' ? <span className="unseen">Actions</span> : heading}
              </th>
            ) : (
              <td key={heading} />
            ),
          )}
        </tr>
      </thead>
    </>
  )
}

export function DueCell({ of }: { of?: { due: string | null; late: boolean } | null }) {
  return (
    <td data-name="Due" className={of?.late ? 'late' : undefined}>
      {(of && dueSaid(of)) || '–'}
    </td>
  )
}

export function AuthorModeChoice(props: { label?: string; value: AuthorMode; onChange(mode: AuthorMode): void }) {
  return <Select options={optionsOf(AUTHOR_MODE_LABELS)} {...props} />
}

export const EXAMPLE_EMAIL = 'author@example.com'
export const CHECK_THE_ADDRESS = 'Check the address: a book’s author is not changed for another afterwards.'

export function PartName({ part, locked }: { part: HousePart; locked?: boolean }) {
  return (
    <>
      <span className="strong" title={PART_DESCRIPTIONS[part]}>
        {PART_LABELS[part]}
      </span>{' '}
      {locked && (
        <span className="quiet">
          <Icon name="lock" /> Locked
        </span>
      )}
    </>
  )
}
