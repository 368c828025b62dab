import { nameOrUntitled } from '../../shared/book/names'
import { Button } from '../design/Button'
import { useRoot } from '../root/useRoot'
import type { FormProps } from './newBookForm'

/** The folder that the new book will be, and the button that chooses where it is made. */
export function BookPlace({ form, change }: FormProps) {
  const api = useRoot((root) => root.api)

  async function choose(): Promise<void> {
    const location = await api.chooseFolder('Save the book in…')
    if (location) change({ location })
  }

  if (form.presetFolder) return <b>{form.presetFolder}</b>
  return (
    <div className="inline">
      <Button onClick={choose}>Choose…</Button>
      <span>
        {form.location ?? '…'}/<b>{nameOrUntitled(form.title)}</b>
      </span>
    </div>
  )
}
