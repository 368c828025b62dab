import { createContext, type ReactNode, useContext } from 'react'
import { useLocal } from './localStorage'

/** True in a narrow pane, where every `SettingsRow` is a `FoldingRow`. */
export const FoldContext = createContext(false)

interface Props {
  label: string
  hint?: ReactNode
  hidden?: boolean
  /** A figure or a button at the end of the line. */
  end?: ReactNode
  /** The control, which needs a `label` of its own. */
  children: ReactNode
}

/** A setting: its name at the left, its control at the right. */
export function SettingsRow({ label, hint, hidden = false, end, children }: Props) {
  const folds = useContext(FoldContext)
  if (hidden) return null
  if (folds)
    return (
      <FoldingRow label={label}>
        {children}
        {end}
      </FoldingRow>
    )
  return (
    <div className="set">
      <span className="name">
        {label}
        {hint && <span className="note">{hint}</span>}
      </span>
      <div className="value">{children}</div>
      {end}
    </div>
  )
}

/** A setting that shuts to its name and `summary`. Rows with the same label share their state, in every book. */
export function FoldingRow({ label, summary, children }: { label: string; summary?: string; children: ReactNode }) {
  const foldKey = `settings.fold.${label}`
  const [state, setState] = useLocal(foldKey, ['open', 'closed'])
  const open = state === 'open'
  return (
    <div className="set">
      <button type="button" aria-expanded={open} onClick={() => setState(open ? 'closed' : 'open')}>
        {label}
      </button>
      <div className="value">{open ? children : summary && <span className="quiet">{summary}</span>}</div>
    </div>
  )
}
