import { onTestFinished, vi } from 'vitest'
import { type TestHostOptions, testHost } from '../testHost'
import { StubBackend } from './stubBackend'

/** The real application with accounts on, talking to a stub. Give `home` and `backend` of an earlier one to restart. */
export async function onlineHost({
  backend = new StubBackend(),
  ...options
}: TestHostOptions & { backend?: StubBackend } = {}) {
  const env = backend.buildSettings
  const started = await testHost({ ...options, build: { env, ...options.build }, fetch: backend.fetch })
  // What start-up asks in the background is over before the test looks at the log.
  await Promise.all([started.api.appSwitches(), backend.offline || started.api.printSpecs()])

  async function signIn(email: string) {
    await started.api.accountSendCode(email)
    return started.api.accountVerify(email, backend.auth.codes.get(email)!)
  }
  return { ...started, backend, signIn }
}

export type OnlineHost = Awaited<ReturnType<typeof onlineHost>>

/** From now on time limits can be run out with `vi.advanceTimersByTimeAsync`, and the clock with them. */
export function fastForwardTimers(): void {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], shouldAdvanceTime: true })
  onTestFinished(() => void vi.useRealTimers())
}
