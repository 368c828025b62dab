/*
 * Gets the news from the backend, else from the copy kept in `news.json`, else from the built-in
 * list. Rows from the backend and from the file both pass `cleanNews`; `offline` marks an answer
 * that had to do without the backend.
 */
import { join } from 'node:path'
import { readCache, writeCache } from '../../core/files/cacheFile'
import { cleanNews, MAX_NEWS } from '../../shared/news/cleanNews'
import { BUILT_IN_LIST, type NewsList } from '../../shared/news/news'
import { asRecord, isNumber } from '../../shared/values'
import { answerWithin } from '../answerWithin'
import type { Host } from '../host'
import { developmentNews, isNewsFake } from './developmentNews'
import { FEED_LIMIT_MS } from './feed'

const FIRST_COLUMNS = 'id,kind,title,body,url,label,starts_at,published_at'
/** An older backend lacks the newer columns, and refuses to be asked for them. */
const COLUMN_SETS = [`${FIRST_COLUMNS},version,image`, `${FIRST_COLUMNS},version`, FIRST_COLUMNS]

async function readRows({ account }: Host): Promise<unknown> {
  for (const columns of COLUMN_SETS) {
    const { data } = await (await account.server())
      .from('product_news')
      .select(columns)
      .order('published_at', { ascending: false })
      .limit(MAX_NEWS)
      .retry(false)
    // A refused query has no data and leads to the next, shorter column set. An empty array is
    // truthy, so a backend without news ends the search.
    if (data) return data
  }
  return undefined
}

function listOf(rows: unknown): NewsList {
  const at = Date.now()
  return { items: cleanNews(rows, at), at, offline: false }
}

export async function productNews(host: Host): Promise<NewsList> {
  const { env } = host
  if (isNewsFake(env)) return listOf(developmentNews(env))
  if (!env.accountsOn) return BUILT_IN_LIST

  const path = join(env.dataFolder, 'news.json')
  // The limit covers all the attempts together, not each one.
  const rows = await answerWithin(FEED_LIMIT_MS, readRows(host))
  if (rows) {
    const list = listOf(rows)
    await writeCache(path, JSON.stringify({ items: list.items, at: list.at }))
    return list
  }
  const { items, at } = asRecord(await readCache(path))
  // Cleaned again by today's clock, while `at` stays the time of the fetch.
  return { ...(isNumber(at) ? { items: cleanNews(items, Date.now()), at } : BUILT_IN_LIST), offline: true }
}
