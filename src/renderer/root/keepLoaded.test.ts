import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { fakeApi } from '../../../test/support/fakeApi'
import { perAccount } from './areaState'
import { createRootStore } from './createRootStore'
import { keepLoaded, loadedState } from './keepLoaded'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function keptList() {
  const store = createRootStore(fakeApi().api)
  const requests: { resolve(list: string): void; reject(failure: Error): void }[] = []
  const listOf = loadedState(() => new Promise((resolve, reject) => requests.push({ resolve, reject })), perAccount)
  onTestFinished(keepLoaded(store, listOf, { when: (root) => root.area, everyMs: () => 5000, onFocusAfterMs: 1000 }))
  const list = () => vi.advanceTimersByTimeAsync(0).then(() => listOf(store.getState()))
  return { store, requests, list }
}

test('a list loads when it is wanted, on its period, on a late focus, with Check Now and for a new account', async () => {
  const { store, requests } = keptList()
  const focus = () => window.dispatchEvent(new Event('focus'))
  const steps: [step: () => unknown, loads: number][] = [
    [focus, 0],
    [() => store.setState({ area: 'club' }), 1],
    [focus, 0],
    [() => vi.advanceTimersByTime(1000), 0],
    [focus, 1],
    [() => vi.advanceTimersByTime(10_000), 2],
    [() => store.setState({ area: 'editing' }), 1],
    [() => store.getState().refreshAll(), 1],
    [() => store.setState({ accountEpoch: 1 }), 1],
    [() => store.setState({ area: null }), 0],
    [() => vi.advanceTimersByTime(10_000), 0],
  ]
  const loads = steps.map(([step]) => {
    step()
    return requests.splice(0).length
  })
  expect(loads).toEqual(steps.map(([, expected]) => expected))
})

test('the newest answer wins, and a failure keeps the last good one', async () => {
  const { store, requests, list } = keptList()
  store.setState({ area: 'club' })
  vi.advanceTimersByTime(10_000)
  requests[1]!.resolve('newer')
  requests[0]!.resolve('older')
  expect(await list()).toMatchObject({ value: 'newer', problem: null })
  requests[2]!.reject(new Error('The server is away.'))
  expect(await list()).toMatchObject({ value: 'newer', problem: 'The server is away.' })
})
