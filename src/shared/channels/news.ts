import type { NewsList, Release } from '../news/news'
import type { AppSwitches } from '../news/switches'
import type { PodSpec } from '../print/podSpec'
import { request } from './kinds'

export const requests = {
  'product-news': request<() => NewsList>(),
  /** The picture as a data URL. */
  'news-thumbnail': request<(name: string) => string | null>(),
  'app-update': request<() => Release | null>(),
  'print-specs': request<(refresh?: boolean) => PodSpec>((refresh) => [refresh === true]),
  'app-switches': request<(refresh?: boolean) => AppSwitches>((refresh) => [refresh === true]),
}
