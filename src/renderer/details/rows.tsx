// What the sheet is made of: groups of rows, each with its name, its control and a button that copies its value.

import type { ComponentProps, ReactNode } from 'react'
import { MAX_LENGTHS, type TextField } from '../../shared/book/details/cleanMeta'
import { COVER_FIELDS } from '../../shared/cover/words'
import { isReadOnly } from '../../shared/house/houseCopy'
import { Button, IconButton } from '../design/Button'
import { Input, TextArea } from '../design/fields'
import { Bar } from '../design/messages'
import { useCopy } from '../design/useCopy'
import { useRoot } from '../root/useRoot'
import { detailsOf, notSavedSays, useDetails } from './state'

/** Widths of the boxes for a number and for an ISBN. */
export const NARROW = 96
export const ISBN_WIDTH = 192

export function CopyForKdpButton({ value }: { value: string }) {
  const { copied, copy } = useCopy(1200)
  return (
    <IconButton
      icon={copied ? 'check' : 'copy'}
      label="Copy"
      title="Copy, to paste into KDP"
      disabled={!value.trim()}
      onClick={() => copy(value)}
    />
  )
}

export function Group({ name, children }: { name: string; children: ReactNode }) {
  return (
    <section className="form-group">
      <h2 className="heading">{name}</h2>
      <div className="rows">{children}</div>
    </section>
  )
}

interface RowProps {
  label: string
  hint?: string
  tag?: ReactNode
  copy?: string
  children?: ReactNode
}

export function DetailsRow({ label, hint, tag, copy, children }: RowProps) {
  return (
    <div className="set">
      <span className="name">
        {label} {tag}
        {hint && <span className="note">{hint}</span>}
      </span>
      <div className="value">{children}</div>
      <span>{copy !== undefined && <CopyForKdpButton value={copy} />}</span>
    </div>
  )
}

function CoverTag({ empty }: { empty: boolean }) {
  const title = empty
    ? 'The cover shows this, and it is empty: the cover shows its name instead until it is filled in'
    : 'The cover shows this'
  return (
    <span className={empty ? 'tag is-empty' : 'tag'} title={title}>
      Cover
    </span>
  )
}

interface TextRowProps extends RowProps, Pick<ComponentProps<'input'>, 'placeholder' | 'list' | 'aria-invalid'> {
  field: TextField
  /** Makes it a text area. */
  rows?: number
  /** For a number or a code. */
  width?: number
}

/** A row that edits one text of the Book Details. Its children stand under the box. */
export function TextRow({ field, label, hint, copy, rows, width, children, ...rest }: TextRowProps) {
  const [meta, updateDetails] = useDetails()
  const onCover = useRoot(({ project }) => !project?.handoff) && COVER_FIELDS.some((shown) => shown.field === field)
  const readOnly = useRoot(({ project }) => isReadOnly(project, 'details'))
  const value = meta[field] ?? ''
  const box = {
    ...rest,
    label,
    value,
    readOnly,
    maxLength: MAX_LENGTHS[field],
    onChange: (text: string) => updateDetails({ [field]: text }),
  }
  return (
    <DetailsRow label={label} hint={hint} copy={copy ?? value} tag={onCover && <CoverTag empty={!value.trim()} />}>
      {rows ? <TextArea rows={rows} {...box} /> : <Input style={{ maxWidth: width }} {...box} />}
      {children}
    </DetailsRow>
  )
}

/** A change that cannot be saved keeps the book open, so the author must be able to give it up. */
export function SaveProblem() {
  const { saveProblem, discard } = useRoot(detailsOf)
  return (
    saveProblem && (
      <Bar tone="failed" says={notSavedSays(saveProblem)}>
        <Button look="danger" onClick={discard}>
          Discard Unsaved Changes
        </Button>
      </Bar>
    )
  )
}
