import { act, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import type { Script } from '../../../test/support/fakeApi'
import { fakeBook } from '../../../test/support/fakeBooks'
import { renderWindow } from '../../../test/support/renderWindow'
import { refuse } from '../../shared/errors'
import { BUILT_IN_NEWS, type NewsItem, type NewsKind } from '../../shared/news/news'
import { newsDate } from './newsTexts'

const MARCH = Date.UTC(2025, 2, 14, 12)
const url = 'https://pellowpress.example/more'

function item(kind: NewsKind, title: string, more: Partial<NewsItem> = {}): NewsItem {
  return { ...BUILT_IN_NEWS, id: title, kind, title, body: 'One. Two.', publishedAt: MARCH, ...more }
}

const listOf = (...items: NewsItem[]): Script => ({ productNews: () => ({ items, at: MARCH, offline: false }) })
const panel = () => screen.getByRole('tabpanel')
const entries = () => within(panel()).getAllByRole('listitem')
const openTab = (name: string) => userEvent.click(screen.getByRole('tab', { name }))

async function openNews(script: Script) {
  const main = fakeBook({})
  main.answer(script)
  const { menu } = await renderWindow(main)
  expect(main.calls('productNews')).toEqual([])
  const letGo = main.hold('productNews')
  await menu('news')
  expect(panel()).toHaveTextContent('Loading…')
  await act(async () => letGo())
  return main
}

test('two items of news are shown, dated unless they are still to come', async () => {
  const fair = item('news', 'Fair', { startsAt: Date.now() + 60_000, url, label: 'Visit' })
  await openNews(listOf(fair, item('news', 'Themes', { url }), item('news', 'Older'), item('info', 'Us')))
  expect(entries().map((entry) => entry.textContent)).toEqual([
    'FairOne. Two.Visit',
    `Themes${newsDate(MARCH)}One. Two.Read More`,
  ])
  expect(screen.getByRole('link', { name: 'Visit' })).toHaveAttribute(
    'title',
    'Opens in your web browser: pellowpress.example',
  )
  await openTab('About the App')
  expect(entries().map((entry) => entry.textContent)).toEqual(['UsOne. Two.'])
})

test('a webinar to come is marked, and a picture is asked for once and only by a sound name', async () => {
  const image = `${crypto.randomUUID()}.png`
  const main = await openNews({
    ...listOf(
      item('webinar', 'Soon', { startsAt: Date.now() + 60_000, url, image }),
      item('webinar', 'Past', { startsAt: Date.now() - 60_000, url, image }),
      item('webinar', 'Odd', { image: '../picture.png' }),
    ),
    newsThumbnail: () => 'data:image/png;base64,AA',
  })
  await openTab('Webinars (one coming up)')
  expect(entries()[0]).toHaveTextContent(/^SoonLive: .*One\.Register$/)
  expect(entries()[1]).toHaveTextContent(/^PastOne\.Watch$/)
  await waitFor(() => expect(panel().querySelectorAll('img')).toHaveLength(2))
  expect(main.calls('newsThumbnail')).toEqual([[image]])
})

test('a kept list says how old it is', async () => {
  await openNews({ productNews: () => ({ items: [], at: MARCH, offline: true }) })
  expect(panel()).toHaveTextContent(`No news just now.No internet just now: this is the list as of ${newsDate(MARCH)}.`)
})

test('a refusal is no error, and there is always something about the app', async () => {
  await openNews({ productNews: () => refuse('No.') })
  await openTab('Webinars')
  expect(panel()).toHaveTextContent(/^No webinars are listed yet.*View all Webinars/)
  await userEvent.keyboard('{ArrowRight}')
  expect(panel()).toHaveTextContent(/^FolvaneA writing app.*news and webinars will be here when there is\.$/)
  expect(screen.queryByRole('alert')).toBeNull()
})
