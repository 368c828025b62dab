import { createStore } from 'zustand/vanilla'
import type { BookValues } from '../../shared/book/details/fieldValues'

export interface FieldValues {
  /** The publisher's mark is the address of its picture. */
  values: BookValues
  contents: { title: string; part?: boolean; byline?: string }[]
}

const store = createStore<FieldValues>(() => ({ values: {}, contents: [] }))

/** What the fields on a page show. The root keeps it current. */
export const bookFieldValues = {
  get: store.getState,
  set: (fields: FieldValues): void => store.setState({ ...fields }, true),
  subscribe: store.subscribe,
}
