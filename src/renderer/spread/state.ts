// Whether the open page shows as a spread, and what the canvas and the panel share.
import { type SpreadBookInfo, type SpreadState, spreadBookInfo, spreadStateOf } from '../editor/pageSpread'
import { areaState, perBook } from '../root/areaState'
import { currentBookPage, pageShown } from '../root/book'
import { follow, followEditor } from '../root/follow'
import type { Root, RootStore } from '../root/store'
import { inLayoutMode } from '../root/view'

interface SpreadsState {
  /**
   * Of the open page; "none" unless it is shown in Layout. "offered" is a default spread that came about while the
   * author was writing in the page, whose text must not vanish under her hands.
   */
  state: SpreadState | 'offered'
  chosenBox: string | null
  /** Height over width by file, of the pictures measured so far. */
  ratios: ReadonlyMap<string, number>
  set(change: Partial<SpreadsState>): void
}

export const spreadsOf = areaState<SpreadsState>(
  ({ set }) => ({ state: 'none', chosenBox: null, ratios: new Map(), set }),
  perBook,
)

export const spreadShown = (root: Root) => ['own', 'default'].includes(spreadsOf(root).state)
export const singlePagesShown = (root: Root) => spreadsOf(root).state === 'single'
export const spreadOffered = (root: Root) => spreadsOf(root).state === 'offered'

/** Not so under a spread's canvas, where nothing may change the words. */
export const textShown = (root: Root) => pageShown(root) && !spreadShown(root)

export function openPageInfo(root: Root): SpreadBookInfo | undefined {
  const page = currentBookPage(root)
  return root.project && page ? { ...spreadBookInfo(root.project), kind: page.kind } : undefined
}

export function startSpreads(store: RootStore): (() => void)[] {
  const root = store.getState

  function update(writing: boolean): void {
    const book = inLayoutMode(root()) && pageShown(root()) && !root().unreadable && openPageInfo(root())
    const found = book ? spreadStateOf(root().editor.state.doc, book) : 'none'
    const state = found === 'default' && writing ? 'offered' : found
    if (state !== spreadsOf(root()).state) spreadsOf(root()).set({ state })
  }

  return [
    followEditor(store, (editor) => editor.on('transaction', () => update(!spreadShown(root())))),
    follow(
      store,
      (root) => [root.editor, root.loadedToken, root.unreadable, pageShown(root), inLayoutMode(root)],
      () => update(false),
    ),
    follow(
      store,
      ({ project }) => [project],
      () => update(spreadOffered(root())),
    ),
    follow(store, spreadShown, (shown) => shown && root().setPaneTab('spread')),
  ]
}
