/** Three numbers and perhaps a pre-release: 1.2.3, 1.2.3-rc.1. */
export const VERSION = /^(\d{1,4})\.(\d{1,5})\.(\d{1,6})(?:-([A-Za-z0-9]+(?:\.[A-Za-z0-9]+)*))?$/

type Order = -1 | 0 | 1

function order<T>(a: T, b: T): Order {
  return a < b ? -1 : a > b ? 1 : 0
}

function compareIdentifiers(a: string, b: string): Order {
  const aIsNumber = /^\d+$/.test(a)
  const bIsNumber = /^\d+$/.test(b)
  if (aIsNumber && bIsNumber) return order(BigInt(a), BigInt(b))
  return order(bIsNumber, aIsNumber) || order(a, b)
}

function compareLists(a: string[], b: string[]): Order {
  for (const [place, identifier] of a.entries()) {
    const other = b[place]
    const result = other === undefined ? 1 : compareIdentifiers(identifier, other)
    if (result) return result
  }
  return order(a.length, b.length)
}

/** -1 when `a` comes before `b`, 1 when after, 0 when they are equal; null when either is no version. */
export function compareVersions(a: string, b: string): Order | null {
  const first = VERSION.exec(a)
  const second = VERSION.exec(b)
  if (!first || !second) return null
  const byNumbers = compareLists(first.slice(1, 4), second.slice(1, 4))
  if (byNumbers) return byNumbers
  if (first[4] && second[4]) return compareLists(first[4].split('.'), second[4].split('.'))
  return order(!first[4], !second[4])
}
