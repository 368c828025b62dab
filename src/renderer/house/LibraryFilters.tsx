// The bar that filters and sorts the House Library, and the choices that it stores for each house.

import { useMemo, useState } from 'react'
import {
  authorNameList,
  BOARD_SHOWS,
  BOARD_SORTS,
  type BoardView,
  boardFiltered,
  cleanBoardView,
  type HouseLibraryRow,
  peopleNames,
  shownOfSaid,
  sortNeedsFacts,
} from '../../shared/house/library'
import { authorKey, NO_AUTHOR } from '../../shared/shelf/authorNames'
import { parseJson } from '../../shared/values'
import { Button } from '../design/Button'
import { Check, Field, optionsOf, SearchInput, Select } from '../design/fields'
import { readLocal, writeLocal } from '../design/localStorage'

/**
 * Keeps one house's choices of filter and order, and draws the controls that change them. The view
 * starts from local storage, and every change made through `choose` goes to React state and back
 * to storage in the same call. The bar holds no state of its own: it takes the view and the rows
 * from its parent and answers with partial changes such as `{ sort }`. Which controls appear
 * depends on what the rows contain, so a list without facts, for instance, offers no Status.
 */
type Choose = (change: Partial<BoardView>) => void

/** The search words are not stored. */
export function useBoardView(houseId: string): [BoardView, Choose] {
  // The stored view belongs to one house. An empty `houseId` is kept under `board.view.kv`.
  const key = `board.view.${houseId || 'kv'}`
  // Storage is read once, on the first render. Whatever was stored, or the empty string when
  // nothing was, passes through `cleanBoardView` before it is used as a view.
  const [view, setView] = useState(() => cleanBoardView(parseJson(readLocal(key) ?? '')))
  function choose(change: Partial<BoardView>): void {
    // The change is laid over the view of this render, so a control passes just the field it
    // alters.
    setView({ ...view, ...change })
    writeLocal(key, JSON.stringify({ ...view, ...change, find: '' }))
  }
  return [view, choose]
}

const named = (name: string) => ({ value: name, label: name })

interface Props {
  rows: HouseLibraryRow[]
  /**
   * Announced together with `rows.length` in the status line at the end of the bar.
   */
  shown: number
  /** The view in force: see `shownBoardView`. */
  view: BoardView
  choose: Choose
  onClear(): void
}

export function HouseLibraryFilters({ rows, shown, view, choose, onClear }: Props) {
  // Both name lists depend on the rows alone, so typing in the search field does not build them
  // again.
  const people = useMemo(() => peopleNames(rows), [rows])
  // The Author field needs something to choose between: one name plus books without an author
  // gives 1 + 1 = 2 and shows it, while a single name gives 1 and hides it, unless an author is
  // already chosen.
  const authors = useMemo(() => authorNameList(rows), [rows])
  // Asked of the whole list, not of the rows that pass the filters, so a control does not vanish
  // because of a choice made in it.
  const anyMine = rows.some(({ mine }) => mine)
  const withFacts = rows.some(({ facts }) => facts)
  const authorWanted = authorKey(view.author)
  // A stored author may be spelled otherwise than in the present list. Names are compared by
  // `authorKey` and the list's own spelling wins, so that the `Select` finds its option. With no
  // match the stored name stands.
  const author = (authorWanted && authors.names.find((name) => authorKey(name) === authorWanted)) || view.author

  // `Select` itself lists a stored name that is no longer among the options.
  return (
    <fieldset className="house-controls" aria-label="Choose and sort the books shown">
      <div className="finder fields-inline">
        {(people.length > 0 || anyMine) && (
          <Field label="Person">
            <Select
              label="Person: the books someone is on"
              value={view.person}
              options={[
                { value: '', label: 'Anyone' },
                ...(anyMine || view.person === 'me' ? [{ value: 'me', label: 'Assigned to me' }] : []),
                ...people.map(named),
              ]}
              onChange={(person) => choose({ person })}
            />
          </Field>
        )}
        {(authors.names.length + Number(authors.none) > 1 || author) && (
          <Field label="Author">
            <Select
              label="Author: the books by one author"
              width={132}
              value={author}
              options={[
                { value: '', label: 'Every author' },
                ...authors.names.map(named),
                ...(authors.none || author === NO_AUTHOR ? [{ value: NO_AUTHOR, label: 'No author named' }] : []),
              ]}
              onChange={(author) => choose({ author })}
            />
          </Field>
        )}
        {withFacts && (
          <Field label="Status">
            <Select
              label="Status: which books to show"
              value={view.show}
              options={optionsOf(BOARD_SHOWS)}
              onChange={(show) => choose({ show })}
            />
          </Field>
        )}
        <Field label="Sort by">
          <Select
            label="Sort by: the order of the list"
            value={view.sort}
            options={optionsOf(BOARD_SORTS).filter(({ value }) => withFacts || !sortNeedsFacts(value))}
            onChange={(sort) => choose({ sort })}
          />
        </Field>
        {rows.some(({ closed }) => closed) && (
          <Check
            title="Books handed back to their authors: the house’s copy is closed"
            checked={view.handedBack}
            onChange={(handedBack) => choose({ handedBack })}
          >
            Handed back
          </Check>
        )}
        <SearchInput
          label="Search the titles and authors"
          title="Search the titles and authors"
          placeholder="Search"
          value={view.find}
          onChange={(find) => choose({ find })}
        />
        {boardFiltered(view) && (
          <Button look="quiet" title="Show every book again (Sort by stays)" onClick={onClear}>
            Clear
          </Button>
        )}
        <span className="unseen" role="status">
          {shownOfSaid(shown, rows.length)}
        </span>
      </div>
    </fieldset>
  )
}
