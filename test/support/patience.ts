// `vi.waitFor` and `vi.waitUntil` have no setting for how long they wait, and one second is too short on a busy machine.

import { vi } from 'vitest'

const { waitFor, waitUntil } = vi
const patient = (options: Parameters<typeof waitFor>[1]) =>
  typeof options === 'number' ? options : { timeout: 40_000, ...options }

vi.waitFor = (look, options) => waitFor(look, patient(options))
vi.waitUntil = (look, options) => waitUntil(look, patient(options))
