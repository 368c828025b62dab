import { makeQueue } from '../../shared/queue'
import { cleanSettings } from '../../shared/settings/cleanSettings'
import type { Settings, SettingsPatch } from '../../shared/settings/settings'
import { asText } from '../../shared/values'
import { logFailure } from '../logFailure'
import { settingsFile } from './settingsFile'
import { fromStored, keysFor, moveLegacyTo, NOBODY_SLOT, patched, type Stored, tieToAccount, toStored } from './slots'

type Follower = (settings: Settings, slot: string) => void | Promise<void>

/** The settings of the computer and of the current account. The record is shared: do not mutate it. */
export interface SettingsStore {
  /** Never throws: while the file is unreadable, returns the last good settings. */
  get(): Promise<Settings>
  /** As `get`, but refuses until the file has been read once. For a caller that will store whole records back. */
  getOrRefuse(): Promise<Settings>
  /** What is in memory, for code that may not wait for the write queue. */
  peek(): { settings: Settings; slot: string }
  /** Pass a function when the patch depends on what is stored, so that it runs inside the write queue. */
  update(patch: SettingsPatch | ((settings: Settings) => SettingsPatch)): Promise<Settings>
  /** Makes a slot current, and ties it to the backend's user id when there is one. */
  useSettingsOf(slot: string, accountId?: string): Promise<void>
  /** The listener runs inside the write queue, so changing settings or asking for the account in it would deadlock. */
  onChange(follower: Follower): void
  /** Resolves when all queued changes are done. */
  written(): Promise<void>
}

export function makeSettingsStore(dataFolder: string): SettingsStore {
  const file = settingsFile(dataFolder)
  const inTurn = makeQueue()
  const followers: Follower[] = []
  let stored = toStored({})
  let slot = NOBODY_SLOT
  let cache: Settings | undefined
  let writing = false
  let wasRead = false

  function settings(): Settings {
    cache ??= cleanSettings(keysFor(stored, slot))
    return cache
  }

  function hold(next: Stored, nextSlot = slot): void {
    stored = next
    slot = nextSlot
    cache = undefined
  }

  /** Another running copy may have written the file. */
  async function refresh(): Promise<void> {
    const content = await file.readIfChanged()
    if (content) hold(toStored(content))
    wasRead = true
  }

  async function get(): Promise<Settings> {
    // During a write, memory is newer than the file.
    if (!writing) await inTurn(refresh).catch(() => {})
    return settings()
  }

  /** A change that could not be written stays in memory, and the next one stores it. */
  async function commit(next: Stored, nextSlot = slot): Promise<void> {
    const changed = next !== stored
    hold(next, nextSlot)
    writing = true
    try {
      if (changed) await file.write(fromStored(stored))
    } finally {
      for (const follower of followers) await (async () => follower(settings(), slot))().catch(logFailure)
      writing = false
    }
  }

  async function claim(name: string, accountId?: string): Promise<Stored> {
    const moved = moveLegacyTo(stored, name)
    if (!accountId || name === NOBODY_SLOT) return moved
    const keys = moved.slots.get(name) ?? {}
    const known = asText(keys.accountId)
    if (known && known !== accountId) await file.keepAccount(name, known, keys)
    return tieToAccount(moved, name, accountId)
  }

  return {
    get,
    getOrRefuse: () => (wasRead ? get() : inTurn(refresh).then(settings)),
    peek: () => ({ settings: settings(), slot }),

    update: (patch) =>
      inTurn(async () => {
        await refresh()
        await commit(patched(stored, slot, typeof patch === 'function' ? patch(settings()) : patch))
        return settings()
      }),

    useSettingsOf: (name, accountId) =>
      inTurn(async () => {
        // The slot changes even when the file can't be read, or one account would see another's shelf.
        const next = await refresh().then(
          () => claim(name, accountId),
          () => stored,
        )
        if (next !== stored || name !== slot) await commit(next, name)
      }),

    onChange: (follower) => void followers.push(follower),
    written: () => inTurn(() => {}),
  }
}
