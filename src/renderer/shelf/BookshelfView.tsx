/*
 * Shows one row of the bookshelf: series and guided books have pages of their own, and any other
 * row is a Shelf given the standings fetched here.
 */
import './shelf.css'
import type { ShelfPart } from '../../shared/shelf/placement'
import { useAwaited } from '../design/useAwaited'
import { GuidedBooksPage } from '../guided/GuidedBooksPage'
import { shelfListOf } from '../root/shelf'
import { useRoot } from '../root/useRoot'
import { SHELF_ROWS } from './nav'
import { SeriesPage } from './SeriesPage'
import { Shelf } from './Shelf'

export default function BookshelfView({ row }: { row: string }) {
  const { api, email } = useRoot(({ api, account }) => ({ api, email: account.email }))
  // Books without a `bookId` drop out, as flatMap flattens the empty list away.
  const ids = useRoot((root) => shelfListOf(root).value?.flatMap(({ bookId }) => bookId ?? []) ?? [])
  // Makes no call without an email or without ids; the standings are then an empty object.
  const standings = useAwaited(() => (email && ids.length > 0 ? api.shelfStanding(ids) : {}), [ids, email])
  const name = SHELF_ROWS.find(({ id }) => id === row)?.label ?? ''
  return (
    <section key={row} className="screen bookshelf" aria-label={name}>
      {row === 'series' ? (
        <SeriesPage />
      ) : row === 'guided' ? (
        <GuidedBooksPage />
      ) : (
        <Shelf part={row as ShelfPart} name={name} standings={standings.value ?? {}} />
      )}
    </section>
  )
}
