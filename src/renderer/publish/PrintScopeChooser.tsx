import type { PageScope } from '../../shared/book/pages/pageScope'
import type { PageEntry } from '../../shared/book/pages/pages'
import { shownNames } from '../../shared/bookStyle/chapterNumbers'
import { Check } from '../design/fields'
import { useRoot } from '../root/useRoot'
import './publish.css'

interface Props {
  label: string
  /** Shared by the radio buttons. */
  name: string
  pages: readonly PageEntry[]
  current: PageEntry | null
  scope: PageScope
  onScope(scope: PageScope): void
  /** The files of the ticked pages. */
  chosen: ReadonlySet<string>
  onChosen(chosen: ReadonlySet<string>): void
}

/** This page, some pages or the whole book. `pageChoiceFiles` turns the choice into files. */
export function PrintScopeChooser({ label, name, pages, current, scope, onScope, chosen, onChosen }: Props) {
  const nameOf = shownNames(useRoot((root) => root.project))
  const radio = (own: PageScope) => ({
    kind: 'radio' as const,
    name,
    checked: scope === own,
    autoFocus: scope === own,
    onChange: () => onScope(own),
  })
  const tick = (file: string, on: boolean) =>
    onChosen(new Set(on ? [...chosen, file] : [...chosen].filter((other) => other !== file)))

  return (
    <div className="publish-scope" role="radiogroup" aria-label={label}>
      {current && (
        <Check {...radio('current')}>
          This page: <b>{nameOf(current)}</b>
        </Check>
      )}
      <Check {...radio('chosen')}>Chapters I choose</Check>
      {scope === 'chosen' && pages.length > 0 && (
        <div className="card">
          {pages.map((page) => (
            <Check key={page.file} checked={chosen.has(page.file)} onChange={(on) => tick(page.file, on)}>
              {nameOf(page)} {page.kind === 'part' && <span className="tag">Part</span>}
            </Check>
          ))}
        </div>
      )}
      <Check {...radio('book')}>The whole book</Check>
    </div>
  )
}
