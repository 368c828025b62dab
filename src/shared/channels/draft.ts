import { request, type Unbuilt } from './kinds'

export const requests = {
  'choose-draft': request<Unbuilt>(),
  'import-find-chapters': request<Unbuilt>(),
  'import-preview': request<Unbuilt>(),
  'choose-image-file': request<Unbuilt>(),
  'create-book-in': request<Unbuilt>((parent, name, meta, pages, draft, cover, fixes = null, plan = null) => [
    parent,
    name,
    meta,
    pages,
    draft,
    cover,
    fixes,
    plan,
  ]),
  'set-up-book-in-place': request<Unbuilt>((folder, meta, pages, cover, draft = null, fixes = null, plan = null) => [
    folder,
    meta,
    pages,
    cover,
    draft,
    fixes,
    plan,
  ]),
  'draft-pictures-report': request<Unbuilt>(),
  'prepare-scan': request<Unbuilt>(),
  'prepare-apply': request<Unbuilt>(),
}
