// The page setup and style that Book Settings are editing: where they stand among the themes and slots, and the
// operations that the tabs share.

import { cleanPageSetup, type PageSetup } from '../../shared/book/paper/pageSetup'
import { type BookStyle, DEFAULT_BOOK_STYLE, type SlotMark } from '../../shared/bookStyle/bookStyle'
import { cleanStyle } from '../../shared/bookStyle/cleanStyle'
import { withOutputSettings } from '../../shared/bookStyle/outputSettings'
import type { BookLook, StyleSlot } from '../../shared/bookStyle/savedLooks'
import {
  lookKey,
  matchingSlot,
  type SlotView,
  slotChanged,
  slotNewer,
  slotViews,
  withoutOwnMarks,
  withoutTheme,
  withSlot,
} from '../../shared/bookStyle/slots'
import { matchingLook, themeList } from '../../shared/bookStyle/themes'
import { fiction } from '../../shared/bookStyle/themes/fiction'
import { isReadOnly } from '../../shared/house/houseCopy'
import { notHeld } from '../../shared/house/refusals'
import type { Root } from '../root/store'
import { type Edition, editionOf } from '../root/view'
import { type SavedStyles, savedStylesOf } from './savedStyles'

export interface Draft {
  setup: PageSetup
  style: BookStyle
}

/** The window holds its draft until OK; the pane sends each one to the book. */
export interface WorkingCopy {
  get(): Draft
  set(draft: Draft): void
}

function lookOf({ setup: { fontFamily, fontSize }, style }: Draft): BookLook {
  return { fontFamily, fontSize, style }
}

/** Which theme and which of its slots the draft is set in. */
export function standingOf(draft: Draft, edition: Edition, saved: Pick<SavedStyles, 'slots' | 'ownThemes'>) {
  const { style } = draft
  const look = lookOf(draft)
  const matched = matchingLook(look.fontFamily, look.fontSize, style)
  const themes = themeList(edition, saved.ownThemes)
  const namedTheme = style.theme === 'custom' ? '' : style.theme
  const themeId = namedTheme || matched?.theme.id || style.slot?.theme
  const chosen = themes.find(({ id }) => id === themeId)
  const theme = chosen ?? fiction
  const views = slotViews(theme, saved.slots)
  const slot = matchingSlot(views, look, theme.id)
  const newer = slotNewer(slot, style)
  const departed = !newer && slotChanged(slot, look)
  return { look, matched, themes, namedTheme, kindChosen: !!chosen, theme, views, slot, newer, departed }
}

function slotEntry(name: string, look: BookLook, { theme, at }: SlotMark): StyleSlot {
  return { name, ...look, style: withoutOwnMarks({ ...look.style, theme, slot: undefined }), at }
}

export function operationsOn(copy: WorkingCopy, root: () => Root) {
  const saved = () => savedStylesOf(root())
  const standing = () => standingOf(copy.get(), editionOf(root()), saved())

  /** Cleaned as the book will store it, so that the controls never show a value that the book will not have. */
  function put({ setup = copy.get().setup, style }: { setup?: PageSetup; style?: Partial<BookStyle> }): void {
    copy.set({ setup: cleanPageSetup(setup), style: cleanStyle({ ...copy.get().style, ...style }) })
  }

  function applyLook({ fontFamily, fontSize, style }: BookLook, theme: string, slot?: SlotMark): void {
    const now = copy.get()
    copy.set({
      setup: cleanPageSetup({ ...now.setup, fontFamily, fontSize }),
      style: withOutputSettings({ ...style, theme, slot }, now.style),
    })
  }

  function applySlot({ look, n, at }: SlotView, theme = standing().theme.id): void {
    if (look) applyLook({ ...look, style: withoutOwnMarks(look.style) }, theme, { theme, n, at })
  }

  function keepInSlot(n: number, name: string, look = lookOf(copy.get())): void {
    const mark = { theme: standing().theme.id, n, at: Date.now() }
    const stored = saved().save({ slots: withSlot(saved().slots, mark.theme, n, slotEntry(name, look, mark)) })
    applyLook(look, mark.theme, stored ? mark : undefined)
  }

  const clearSlot = (theme: string, n: number) => saved().save({ slots: withSlot(saved().slots, theme, n, null) })

  /**
   * A change made with a control is also saved in the book's slot, but only while the slot still is what the book
   * took. The mark travels in book.json, so it may name another person's slot, or one that another book has changed.
   */
  function edit(change: Parameters<typeof put>[0]): void {
    // The book would refuse the change, but the slot would keep it.
    if (isReadOnly(root().project, 'look')) {
      root().showRefusal(notHeld('look'))
      return
    }
    const before = lookKey(lookOf(copy.get()))
    put(change)
    const { look, theme, slot, departed } = standing()
    const mark = look.style.slot
    const tookSlot = slot && mark?.theme === theme.id && mark.n === slot.n && mark.at === slot.at
    if (tookSlot && departed && saved().loaded && lookKey(look) !== before) keepInSlot(slot.n, slot.name)
  }

  return {
    setStyle: (style: Partial<BookStyle>) => edit({ style }),
    setSetup: (setup: PageSetup) => edit({ setup }),
    applySlot,
    keepInSlot,

    restoreSlot({ n, base }: SlotView): void {
      const theme = standing().theme.id
      if (clearSlot(theme, n) && base) applyLook(base, theme, { theme, n, at: 0 })
    },

    emptySlot({ n }: SlotView): void {
      const theme = standing().theme.id
      const mark = copy.get().style.slot
      if (clearSlot(theme, n) && mark?.theme === theme && mark.n === n) put({ style: { slot: undefined } })
    },

    resetLook(): void {
      copy.set({ setup: { ...copy.get().setup, fontFamily: '', fontSize: '' }, style: cleanStyle(DEFAULT_BOOK_STYLE) })
    },

    chooseTheme(id: string): void {
      const theme = standing().themes.find((theme) => theme.id === id)
      const first = theme && slotViews(theme, saved().slots).find(({ look }) => look)
      if (first) applySlot(first, id)
      else put({ style: { theme: id, slot: undefined } })
    },

    makeOwnTheme(label: string): void {
      const { slots, ownThemes, save } = saved()
      const at = Date.now()
      const mark = { theme: `own-${at.toString(36)}`, n: 1, at }
      const look = lookOf(copy.get())
      const stored = save({
        ownThemes: [...ownThemes, { id: mark.theme, label }],
        slots: withSlot(slots, mark.theme, 1, slotEntry('', look, mark)),
      })
      if (stored) applyLook(look, mark.theme, mark)
    },

    renameOwnTheme(id: string, label: string): void {
      saved().save({ ownThemes: saved().ownThemes.map((theme) => (theme.id === id ? { id, label } : theme)) })
    },

    removeOwnTheme(id: string): void {
      const { slots, ownThemes, save } = saved()
      save({ ownThemes: ownThemes.filter((theme) => theme.id !== id), slots: withoutTheme(slots, id) })
      if (copy.get().style.theme === id) put({ style: { theme: '', slot: undefined } })
    },
  }
}
