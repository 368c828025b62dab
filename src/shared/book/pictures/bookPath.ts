import { decoded } from '../../values'
import { inFolder } from '../folders'

/** The path from the book folder of a picture that a page names. One that leaves the book stays as it was written. */
export function bookPath(base: string, path: string): string {
  const joined = inFolder(base, path)
  const segments: string[] = []
  for (const segment of joined.split('/').map(decoded)) {
    if (segment === '..') {
      if (segments.pop() === undefined) return joined
    } else if (segment && segment !== '.') segments.push(segment)
  }
  return segments.join('/')
}
