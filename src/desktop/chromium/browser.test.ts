/*
 * Launches a silent shell script in place of a browser and moves a faked clock past
 * launchBrowser's start limit.
 */
import { chmodSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder'
import { launchBrowser } from './browser'

test('a browser may be slow to answer, but one that never does has not started', async () => {
  // As a script that starts the real browser: the pipe stays open when only the script is ended.
  const program = join(tempFolder({ 'silent.sh': '#!/bin/sh\ncat <&3 >/dev/null\nexit\n' }), 'silent.sh')
  chmodSync(program, 0o755)
  vi.stubEnv('CHROMIUM', program)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers().unstubAllEnvs())

  const ended = vi.fn()
  const launch = launchBrowser(tempFolder(), []).finally(ended)
  // Keeps the rejection from counting as unhandled before the last line awaits it.
  launch.catch(() => {})
  // 45 seconds are within the limit of 60; the second step makes 90 and passes it.
  await vi.advanceTimersByTimeAsync(45_000)
  expect(ended).not.toHaveBeenCalled()
  vi.advanceTimersByTime(45_000)
  await expect(launch).rejects.toThrow(/silent\.sh did not start: check that it runs/)
})
