// The small forms that open inside a series' card.

import { type ReactNode, useState } from 'react'
import { MAX_META_LINE, MAX_SERIES_NUMBER } from '../../shared/book/details/cleanMeta'
import type { ShelfBook } from '../../shared/shelf/shelf'
import { squeeze } from '../../shared/values'
import { Button } from '../design/Button'
import { Input, Select } from '../design/fields'
import type { Series } from './seriesChanges'

interface FormProps {
  busy: boolean
  onCancel(): void
}

interface CardFormProps extends FormProps {
  yes: string
  /** Falsy while the form is incomplete. */
  onSubmit: (() => void) | false | undefined
  children: ReactNode
}

function CardForm({ yes, busy, onSubmit, onCancel, children }: CardFormProps) {
  return (
    <form
      className="series-form"
      onSubmit={(event) => {
        event.preventDefault()
        if (onSubmit && !busy) onSubmit()
      }}
      onKeyDown={({ key, nativeEvent }) => key === 'Escape' && !nativeEvent.isComposing && !busy && onCancel()}
    >
      {children}
      <span className="spacer" />
      <Button disabled={busy} onClick={onCancel}>
        Cancel
      </Button>
      <Button type="submit" look="primary" disabled={busy || !onSubmit}>
        {yes}
      </Button>
    </form>
  )
}

export function RenameForm({ name, onRename, ...form }: FormProps & { name: string; onRename(name: string): void }) {
  const [typed, setTyped] = useState(name)
  const wanted = squeeze(typed)
  return (
    <CardForm
      {...form}
      yes="Rename"
      onSubmit={wanted !== '' && (() => (wanted === name ? form.onCancel() : onRename(wanted)))}
    >
      <Input
        autoFocus
        label={`A new name for “${name}”`}
        maxLength={MAX_META_LINE}
        value={typed}
        onFocus={(event) => event.target.select()}
        onChange={setTyped}
      />
    </CardForm>
  )
}

export function MergeForm({ others, onMerge, ...form }: FormProps & { others: Series[]; onMerge(into: string): void }) {
  const [into, setInto] = useState('')
  const options = others.map(({ name, archived }) => ({ value: name, label: archived ? `${name} (archived)` : name }))
  return (
    <CardForm {...form} yes="Merge" onSubmit={into !== '' && (() => onMerge(into))}>
      <Select
        autoFocus
        label="Merge into…"
        options={[{ value: '', label: 'Merge into…' }, ...options]}
        value={into}
        onChange={setInto}
      />
    </CardForm>
  )
}

interface AddProps extends FormProps {
  prompt: string
  /** The series, as the number field's name calls it. */
  called: string
  books: ShelfBook[]
  firstNumber: string
  /** Absent while there is no series to add to. */
  onAdd?(book: ShelfBook, number: string): void
}

export function AddForm({ prompt, called, books, firstNumber, onAdd, ...form }: AddProps) {
  const [folder, setFolder] = useState('')
  const [number, setNumber] = useState(firstNumber)
  const book = books.find((book) => book.folder === folder)
  const options = books.map(({ folder, title, series }) => ({
    value: folder,
    label: series ? `${title} (in “${series}”)` : title,
  }))
  return (
    <CardForm {...form} yes="Add" onSubmit={book && onAdd && (() => onAdd(book, number.trim()))}>
      <Select
        autoFocus
        label={prompt}
        options={[{ value: '', label: prompt }, ...options]}
        value={book?.folder ?? ''}
        onChange={setFolder}
      />
      <span className="inline">
        as book
        <Input label={`Its number in ${called}`} maxLength={MAX_SERIES_NUMBER} value={number} onChange={setNumber} />
      </span>
    </CardForm>
  )
}
