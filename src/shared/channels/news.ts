/*
 * Declares the requests for news, releases, print specs and switches; a `refresh` that is missing
 * or merely truthy, such as 1, is sent as false.
 */
import type { NewsList, Release } from '../news/news'
import type { AppSwitches } from '../news/switches'
import type { PodSpec } from '../print/podSpec'
import { request } from './kinds'

export const requests = {
  productNews: request<() => NewsList>(),
  /** The picture as a data URL. */
  newsThumbnail: request<(name: string) => string | null>(),
  appUpdate: request<() => Release | null>(),
  printSpecs: request<(refresh?: boolean) => PodSpec>((refresh) => [refresh === true]),
  appSwitches: request<(refresh?: boolean) => AppSwitches>((refresh) => [refresh === true]),
}
