import { type ReactNode, useId, useLayoutEffect, useRef, useState } from 'react'
import { BUILT_IN_LIST, type NewsItem, type NewsKind, type NewsList } from '../../shared/news/news'
import { hostOf, safeUrl, WEBINARS_PLAYLIST } from '../../shared/shell/site'
import { Tabs } from '../design/OneOf'
import { OutsideLink } from '../design/OutsideLink'
import { NewsItemView } from './NewsItemView'
import { isToCome, NEWS_KINDS, offlineSays } from './newsTexts'
import './news.css'

const NEWS_SHOWN = 2

interface Props {
  /** Null while it is on its way. */
  list: NewsList | null
  before?: Partial<Record<NewsKind, ReactNode>>
  after?: Partial<Record<NewsKind, ReactNode>>
}

/** Fills the height that it is given, and asks for none. */
export function NewsPanel({ list, before, after }: Props) {
  const [tab, setTab] = useState<NewsKind>('news')
  const id = useId()
  const boxRef = useRef<HTMLDivElement>(null)

  useLayoutEffect(() => {
    const box = boxRef.current
    if (!box || tab !== 'news') return
    shortenToFit(box)
    const observer = new ResizeObserver(() => shortenToFit(box))
    observer.observe(box, { box: 'border-box' })
    return () => observer.disconnect()
  })

  const comingUp = list?.items.some((item) => item.kind === 'webinar' && isToCome(item, Date.now()))
  const tabs = NEWS_KINDS.map(({ kind, label }) => ({
    value: kind,
    id: `${id}-${kind}`,
    children: (
      <>
        {label} {kind === 'webinar' && comingUp && <i className="dot work" role="img" aria-label="(one coming up)" />}
      </>
    ),
  }))

  return (
    <div className="news">
      <Tabs label="About the app" options={tabs} value={tab} onChange={setTab} />
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard must be able to scroll it */}
      <div key={tab} ref={boxRef} role="tabpanel" aria-labelledby={`${id}-${tab}`} tabIndex={0}>
        {before?.[tab]}
        {list ? <Items list={list} kind={tab} /> : <p className="quiet">Loading…</p>}
        {tab === 'webinar' && <AllWebinars />}
        {after?.[tab]}
        {list?.offline && <p className="note">{offlineSays(list.at)}</p>}
      </div>
    </div>
  )
}

function Items({ list, kind }: { list: NewsList; kind: NewsKind }) {
  const items = newsOfKind(list, kind).slice(0, kind === 'news' ? NEWS_SHOWN : undefined)
  if (items.length === 0) return <p className="quiet">{NEWS_KINDS.find((tab) => tab.kind === kind)?.empty}</p>
  return (
    <ul className="entries">
      {items.map((item) => (
        <li key={item.id}>
          <NewsItemView item={item} />
        </li>
      ))}
    </ul>
  )
}

function newsOfKind(list: NewsList, kind: NewsKind): NewsItem[] {
  const ofKind = ({ items }: NewsList) => items.filter((item) => item.kind === kind)
  const own = ofKind(list)
  return own.length > 0 ? own : ofKind(BUILT_IN_LIST)
}

/** Hides the last items, but never the first, until the box need not scroll. */
function shortenToFit(box: HTMLElement): void {
  const items = [...box.querySelectorAll<HTMLElement>(':scope > ul > li')]
  for (const item of items) item.hidden = false
  for (const item of items.slice(1).reverse()) item.hidden = box.scrollHeight > box.clientHeight + 1
}

function webinarsLink(): string | undefined {
  const link = safeUrl(WEBINARS_PLAYLIST)
  return /^(www\.)?youtube\.com$/.test(hostOf(link) ?? '') ? link : undefined
}

function AllWebinars() {
  const link = webinarsLink()
  if (!link) return null
  return (
    <OutsideLink className="btn" href={link} title="Opens in your web browser: Pellow Press's webinars on YouTube">
      View all Webinars
    </OutsideLink>
  )
}
