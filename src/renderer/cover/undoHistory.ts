// Undo and redo over whole values. A history is plain data, and each function returns a new one.

const MAX_STEPS = 50
/** Changes that follow a step within this time join it. */
const JOIN_MS = 700

export interface UndoHistory<Value> {
  /** The newest last. `at` is when the step began, or 0 when nothing may join it. */
  past: { value: Value; at: number }[]
  future: Value[]
}

type Travelled<Value> = { history: UndoHistory<Value>; value: Value } | undefined

export const NO_HISTORY: UndoHistory<never> = { past: [], future: [] }

/** Records a change away from `before`. Without a time it is a step of its own. */
export function recorded<Value>({ past }: UndoHistory<Value>, before: Value, at = 0): UndoHistory<Value> {
  const joins = at > 0 && at - (past.at(-1)?.at ?? 0) <= JOIN_MS
  return { past: joins ? past : [...past, { value: before, at }].slice(-MAX_STEPS), future: [] }
}

export function mapped<Value>(
  { past, future }: UndoHistory<Value>,
  change: (value: Value) => Value,
): UndoHistory<Value> {
  return { past: past.map(({ value, at }) => ({ value: change(value), at })), future: future.map(change) }
}

/** Skips steps that would change nothing, such as a drag that was cancelled. */
export function undone<Value>({ past, future }: UndoHistory<Value>, current: Value): Travelled<Value> {
  const json = JSON.stringify(current)
  const index = past.findLastIndex(({ value }) => JSON.stringify(value) !== json)
  const step = past[index]
  return step && { value: step.value, history: { past: past.slice(0, index), future: [...future, current] } }
}

export function redone<Value>({ past, future }: UndoHistory<Value>, current: Value): Travelled<Value> {
  const value = future.at(-1)
  if (value === undefined) return undefined
  return { value, history: { past: [...past, { value: current, at: 0 }], future: future.slice(0, -1) } }
}
