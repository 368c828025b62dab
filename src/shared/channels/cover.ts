import { bookChange, request, type Unbuilt } from './kinds'

export const requests = {
  'cover-load': request<Unbuilt>(),
  'cover-save': bookChange<Unbuilt>(),
  'cover-unlock': bookChange<Unbuilt>(),
  'cover-keep-copy': bookChange<Unbuilt>(),
  'cover-history': request<Unbuilt>(),
  'cover-restore': bookChange<Unbuilt>(),
  'cover-series-look': request<Unbuilt>(),
  'cover-series-looks': request<Unbuilt>(),
  'cover-remove-series-look': request<Unbuilt>(),
  'cover-rename-series-look': request<Unbuilt>(),
  'cover-retag-series': request<Unbuilt>(),
  'cover-save-series-look': request<Unbuilt>(),
  'cover-use-series-look': bookChange<Unbuilt>(),
  'cover-make': request<Unbuilt>((kind, folder, ask = false) => [kind, folder ?? null, ask]),
  'cover-image': request<Unbuilt>(),
  'cover-template': request<Unbuilt>((of, ask = false) => [of ?? null, ask]),
  'cover-pdf-bytes': request<Unbuilt>(),
  'cover-pdf-picture': request<Unbuilt>(),
}
