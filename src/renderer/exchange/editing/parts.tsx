// The small pieces that several sections of the area are made of.

import type { ReactNode } from 'react'
import { stageSteps } from '../../../shared/exchange/bookLists'
import {
  type ExchangeBook,
  type ExchangeVersion,
  type SentVersionState,
  sentVersionState,
} from '../../../shared/exchange/dashboard'

/**
 * Typed as a Record over SentVersionState, so a state added there fails to compile until both
 * readers have their words here. The same state reads differently by side: "returned" is "Review
 * ready for you" to the author and plain "Returned" to the editor.
 */
const REVIEW_STATE_TEXTS: Record<SentVersionState, { author: string; editor: string }> = {
  new: { author: 'Sent, not opened yet', editor: 'New' },
  opened: { author: 'Your editor has opened it', editor: 'Opened' },
  returned: { author: 'Review ready for you', editor: 'Returned' },
  read: { author: 'Review opened', editor: 'Returned, and read by the author' },
  withdrawn: { author: 'Withdrawn', editor: 'Withdrawn by the author' },
}

export function Section({ title, says, children }: { title: string; says?: ReactNode; children: ReactNode }) {
  return (
    <section className="stack" aria-label={title}>
      <header>
        <h2 className="heading">{title}</h2>
        {says && <p className="note">{says}</p>}
      </header>
      {children}
    </section>
  )
}

/** Bold while the next step is the reader's. */
export function Status({ waiting, children }: { waiting: boolean; children: ReactNode }) {
  return <span className={waiting ? 'strong' : undefined}>{children}</span>
}

/**
 * Each reader has one state in which the next step is theirs: "returned" for the author, "new" for
 * the editor. A version nobody has opened is therefore a bold "New" to the editor and a plain
 * "Sent, not opened yet" to the author.
 */
export function VersionStatus({ version, reader }: { version: ExchangeVersion; reader: 'author' | 'editor' }) {
  const state = sentVersionState(version)
  return (
    <Status waiting={state === (reader === 'author' ? 'returned' : 'new')}>{REVIEW_STATE_TEXTS[state][reader]}</Status>
  )
}

/** The line that was sent along with a book. */
export function SendersNote({ note }: { note?: string }) {
  // The double negation turns a missing or empty note into false, which React draws as nothing.
  return !!note && <span className="note senders-note">{note}</span>
}

/**
 * Both cells are drawn even without a version, so the row keeps its columns aligned.
 */
export function VersionCells({ version }: { version?: ExchangeVersion }) {
  return (
    <>
      <td className="num when-wide">{version && `v${version.version}`}</td>
      <td className="num when-wide">{version?.words.toLocaleString()}</td>
    </>
  )
}

/**
 * The label serves as the React key, so labels must differ within one book. The aria-label speaks
 * the state that the class shows only to the eye.
 */
export function StageSteps({ book }: { book: ExchangeBook }) {
  return (
    <ol className="steps" aria-label="Where this book stands">
      {stageSteps(book).map(({ label, done }) => (
        <li key={label} className={done ? 'is-done' : undefined} aria-label={`${label}: ${done ? 'done' : 'not yet'}`}>
          {label}
        </li>
      ))}
    </ol>
  )
}
