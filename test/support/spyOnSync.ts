import { open } from 'node:fs/promises'
import { onTestFinished, vi } from 'vitest'

/** Spies on every file handle's `sync` until the test ends. */
export async function spyOnSync() {
  const handle = await open(import.meta.filename)
  await handle.close()
  const sync = vi.spyOn(Object.getPrototypeOf(handle) as typeof handle, 'sync')
  onTestFinished(() => sync.mockRestore())
  return sync
}
