/*
 * Runs withWorker against real threads, each started from a one-line script in a temporary folder.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../test/support/tempFolder'
import { withWorker } from './workers'

type Served = { work(): Promise<void> }

const script = (code: string) => join(tempFolder({ 'worker.js': code }), 'worker.js')

test.for([
  ['throws', 'throw new Error("Out of luck")', 'Out of luck'],
  ['exits', 'process.exit()', 'The work stopped before it was done.'],
] as const)('when a worker %s, the waiting call and the next one reject', async ([, code, message]) => {
  await withWorker(script(code), async (worker: Served) => {
    await expect(worker.work()).rejects.toThrow(message)
    // The dead worker is not replaced: its rejection has settled, so a later call fails with the
    // same message.
    await expect(worker.work()).rejects.toThrow(message)
  })
})

test('an abort ends a call that would never return', async () => {
  const controller = new AbortController()
  const job = withWorker(script('for (;;);'), (worker: Served) => worker.work(), controller.signal)
  // The call has already started the worker, as nothing before that point waits.
  controller.abort(new Error('Closed'))
  await expect(job).rejects.toThrow('Closed')
})
