// The account's style slots and own themes. The Settings window and the pane share this one copy.
import type { OwnTheme, StyleSlots } from '../../shared/bookStyle/savedLooks'
import { migrateLooksToSlots } from '../../shared/bookStyle/slots'
import { THEMES } from '../../shared/bookStyle/themes'
import { errorText } from '../../shared/errors'
import { areaState, perAccount } from '../root/areaState'

const NOT_READ =
  'Your styles could not be read, so nothing was kept in them. Open Book Settings again to try once more.'

export interface SavedStyles {
  /** False until the settings were read. Each save replaces a whole record, so none is sent before that. */
  loaded: boolean
  slots: StyleSlots
  ownThemes: OwnTheme[]
  problem: string | null
  load(): Promise<void>
  /** Shows the change at once and stores it. Returns false when it may not be stored. */
  save(change: { slots?: StyleSlots; ownThemes?: OwnTheme[] }): boolean
}

export const savedStylesOf = areaState<SavedStyles>(({ api, root, get, set }) => {
  /** Counts the saves, so that a result older than the last one is dropped. */
  let saves = 0
  let lastSave: Promise<unknown> = Promise.resolve()
  let loading: Promise<void> | undefined

  async function read(): Promise<void> {
    const { accountEpoch } = root()
    const savesBefore = saves
    const isCurrent = () => root().accountEpoch === accountEpoch
    await lastSave
    const { styleSlots = {}, ownThemes = [], customLooks } = await api.getSettings()
    if (saves !== savesBefore || !isCurrent()) return
    const { slots, left } = migrateLooksToSlots(THEMES, styleSlots, customLooks)
    set({ loaded: true, slots, ownThemes, problem: null })
    if (left.length === customLooks.length) return
    // In this order, so that a failure in between loses no look.
    await api.setStyleSlots(slots)
    if (isCurrent()) await api.setCustomLooks(left)
  }

  function send<Stored>(request: Promise<Stored>, take: (stored: Stored) => void): void {
    const save = saves
    lastSave = request.then(
      (stored) => save === saves && take(stored),
      (failure) => set({ problem: errorText(failure) }),
    )
  }

  return {
    loaded: false,
    slots: {},
    ownThemes: [],
    problem: null,

    load() {
      // Book Settings work without the saved styles, and `save` tells of the failure when it matters.
      loading ??= read()
        .catch(() => {})
        .finally(() => {
          loading = undefined
        })
      return loading
    },

    save(change) {
      if (!get().loaded) {
        set({ problem: NOT_READ })
        return false
      }
      saves++
      set({ ...change, problem: null })
      if (change.ownThemes) send(api.setOwnThemes(change.ownThemes), (ownThemes) => set({ ownThemes }))
      if (change.slots) send(api.setStyleSlots(change.slots), (slots) => set({ slots }))
      return true
    },
  }
}, perAccount)
