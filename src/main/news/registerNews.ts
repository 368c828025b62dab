import { newerRelease } from '../../shared/news/newerRelease'
import type { Release } from '../../shared/news/news'
import type { Host } from '../host'
import { newsThumbnail } from './newsThumbnail'
import { productNews } from './productNews'

export function registerNews(host: Host): void {
  host.handle('news-thumbnail', (name) => newsThumbnail(host, name))
  host.handle('product-news', () => productNews(host))
  host.handle('app-update', () => appUpdate(host))
}

async function appUpdate(host: Host): Promise<Release | null> {
  const { edition, switches, version } = host.env
  // The news announces the authors' edition.
  if (edition === 'typhane') return null
  const item = newerRelease((await productNews(host)).items, switches.MRVA_APP_VERSION || version)
  return item && { version: item.version, title: item.title, url: item.url }
}
