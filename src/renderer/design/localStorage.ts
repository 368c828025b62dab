// Local storage that never throws. If storage fails, a choice lasts only for this run.
import { useSyncExternalStore } from 'react'

const unstored = new Map<string, string>()
const listeners = new Set<() => void>()

export function readLocal(key: string): string | null {
  try {
    return unstored.get(key) ?? localStorage.getItem(key)
  } catch {
    return null
  }
}

/** The empty text removes the key. */
export function writeLocal(key: string, value: string): void {
  try {
    if (value) localStorage.setItem(key, value)
    else localStorage.removeItem(key)
    unstored.delete(key)
  } catch {
    unstored.set(key, value)
  }
  for (const listener of listeners) listener()
}

/** What is stored for one book has a key that ends in a colon and its folder. */
export function moveLocalOfBook(from: string, to: string): void {
  for (const key of [...storedKeys(), ...unstored.keys()].filter((key) => key.endsWith(`:${from}`))) {
    const value = readLocal(key)
    if (!value) continue
    writeLocal(key.slice(0, -from.length) + to, value)
    writeLocal(key, '')
  }
}

function storedKeys(): string[] {
  try {
    return Object.keys(localStorage)
  } catch {
    return []
  }
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** `readLocal` for a component, which is drawn again when anyone writes the key. */
export function useLocalText(key: string): string | null {
  return useSyncExternalStore(subscribe, () => readLocal(key))
}

/** Like `useState`, shared by all who use the key. Anything stored that is not among `values` counts as the first. */
export function useLocal<const Value extends string>(
  key: string,
  values: readonly [Value, ...Value[]],
): [Value, (value: Value) => void] {
  const stored = useLocalText(key)
  return [values.find((value) => value === stored) ?? values[0], (value) => writeLocal(key, value)]
}
