import { useEffect, useState } from 'react'
import type { PageMove } from '../../shared/book/pages/pages'
import { useGetRoot } from '../root/useRoot'

function rowKeys() {
  const keys = new Map<string, number>()
  let last = 0

  function keyOf(file: string): number {
    const key = keys.get(file) ?? ++last
    keys.set(file, key)
    return key
  }

  function follow(moves: PageMove[]): void {
    const moved = moves.map(({ from, to }) => [to, keyOf(from)] as const)
    for (const { from } of moves) keys.delete(from)
    for (const [to, key] of moved) keys.set(to, key)
  }

  return { keyOf, follow }
}

/** Keys for the rows of pages. A page that is renamed keeps its row, and so the focus, the press or the drag on it. */
export function useRowKeys(): (file: string) => number {
  const root = useGetRoot()
  const [{ keyOf, follow }] = useState(rowKeys)
  useEffect(() => root().onPagesMoved(follow), [root, follow])
  return keyOf
}
