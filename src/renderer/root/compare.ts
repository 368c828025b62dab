// Compare mode: a translation's page beside its original's. It takes the room of both side panes.
import { translationRights } from '../../shared/account/views'
import { mayCompareCopy } from '../../shared/translation/original'
import { follow } from './follow'
import type { CompareSlice, Root, RootStore, SliceTools } from './store'
import { viewOf } from './view'

export function compareSlice({ get, set }: SliceTools): CompareSlice {
  return {
    compare: null,
    setComparing(on) {
      const { compare, rightPaneOpen } = get()
      if (on && !compare)
        set({ compare: { sidebarVisible: false, rightPaneWasOpen: rightPaneOpen }, rightPaneOpen: false })
      if (!on && compare) set({ compare: null, rightPaneOpen: rightPaneOpen || compare.rightPaneWasOpen })
    },
    toggleCompareSidebar() {
      const { compare } = get()
      set({ compare: compare && { ...compare, sidebarVisible: !compare.sidebarVisible } })
    },
  }
}

export function translationShown(root: Root) {
  return translationRights(root.account, viewOf(root), root.api.managesHouses)
}

export function compareAllowed(root: Root): boolean {
  const { translate, review } = translationShown(root)
  return translate || review || (!!root.project && mayCompareCopy(root.project))
}

export const mayCompare = (root: Root) => !!root.project?.translation && compareAllowed(root)
export const comparing = (root: Root) => !!root.compare && mayCompare(root)

export function startCompare(store: RootStore) {
  return [follow(store, mayCompare, (may) => may || store.getState().setComparing(false))]
}
