// What accounts, news, the club and the templates need. An area with rules of its own has a file of its own.

import { BUILT_IN_POD } from '../../../src/shared/print/podSpec'
import { type Procedure, storedTable } from './schema'

const now = () => new Date().toISOString()

export const BASE_BUCKETS = ['news-images', 'ebooks', 'templates']

/**
 * Builds a new set of tables on each call. The print_specs columns follow the keys of
 * BUILT_IN_POD, so a field that is added there becomes a column here too.
 */
export function baseTables() {
  return {
    profiles: storedTable({
      columns: ['id', 'name', 'kind'],
      keys: [['id']],
      // A user sees the one profile that carries their own id.
      allows: (row, user) => row.id === user?.id,
    }),
    product_news: storedTable({
      columns: 'id kind title body url label starts_at published_at version image'.split(' '),
    }),
    print_specs: storedTable({ columns: [...Object.keys(BUILT_IN_POD), 'active'] }),
    app_switches: storedTable({ columns: ['key', 'on'] }),
    club_prompts: storedTable({
      columns: 'id month woman work year_published reading_url prompt about meeting meeting_url'.split(' '),
    }),
    book_templates: storedTable({
      columns: [
        ...'id title description category version file_path cover_path'.split(' '),
        ...'size_bytes chapters active published_at updated_at'.split(' '),
      ],
      keys: [['id']],
      // Being a function, this reads the clock when it is called, not once when the tables are
      // built.
      defaults: () => ({ active: true, published_at: now(), updated_at: now() }),
    }),
  }
}

export function baseProcedures(): Record<string, Procedure> {
  // Fixed answers: no account counts as house, and accepting invitations yields nothing.
  return { is_house: { run: () => false }, accept_invitations: { run: () => null } }
}
