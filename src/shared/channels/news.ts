import { request, type Unbuilt } from './kinds'

export const requests = {
  'product-news': request<Unbuilt>(),
  'news-thumbnail': request<Unbuilt>(),
  'app-update': request<Unbuilt>(),
  'print-specs': request<(refresh?: boolean) => unknown>((refresh) => [refresh === true]),
  'app-switches': request<(refresh?: boolean) => unknown>((refresh) => [refresh === true]),
}
