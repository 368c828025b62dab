/*
 * Supplies made-up news for a run with the fake switch on, so that the news screens fill without a
 * server. `isNewsFake` is the gate that the list and the thumbnails ask first; the rows of
 * `developmentNews` use the backend's column names and still pass through the same cleaning as
 * real ones.
 */
import { APP_NAME, MAKER_SITE } from '../../shared/shell/site'
import { VERSION } from '../../shared/versions'
import type { Environment } from '../environment'

/**
 * Optional columns vary on purpose of coverage: one row has `starts_at`, one a `label`, and one no
 * `url`.
 */
const ROWS = [
  {
    id: 'development-live',
    kind: 'webinar',
    title: 'From manuscript to paperback',
    body: 'An hour on trim sizes, margins and the last look at a proof. Bring your questions.',
    url: `${MAKER_SITE}/webinars/paperback`,
    starts_at: '2099-03-05T17:00:00Z',
    published_at: '2026-09-20T09:00:00Z',
  },
  {
    id: 'development-recording',
    kind: 'webinar',
    title: 'Working with an editor',
    body: 'How a book goes to an editor and comes back with every change tracked. Recorded in August.',
    url: `${MAKER_SITE}/webinars/editors`,
    published_at: '2026-08-14T09:00:00Z',
  },
  {
    id: 'development-news',
    kind: 'news',
    title: 'New themes for your book',
    body: 'There is now a theme for memoirs and one for workbooks.\n\nYou will find them in Book Settings.',
    published_at: '2026-09-25T09:00:00Z',
  },
  {
    id: 'development-info',
    kind: 'info',
    title: 'Pellow Press',
    body: 'A small press that makes tools for authors and their editors.',
    url: MAKER_SITE,
    label: 'Visit',
    published_at: '2026-09-01T09:00:00Z',
  },
]

export function isNewsFake({ switches }: Environment): boolean {
  return switches.MRVA_NEWS_FAKE === '1'
}

/** Rows as the backend would give them, for trying the screens. */
export function developmentNews({ switches }: Environment): object[] {
  const version = switches.MRVA_NEWS_FAKE_RELEASE ?? ''
  const release = {
    id: 'development-release',
    kind: 'news',
    title: `${APP_NAME} ${version}`,
    body: 'A new version.',
    url: `${MAKER_SITE}/download`,
    version,
    published_at: '2026-09-28T09:00:00Z',
  }
  // The release joins only if its version fits the pattern: with 1.0.0 there are five rows,
  // otherwise four.
  return VERSION.test(version) ? [...ROWS, release] : ROWS
}
