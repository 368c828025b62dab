import { decoded } from '../../values'
import { inFolder } from '../folders'

/**
 * The path from the book folder of a picture that a page names. A ".." too many counts for nothing, as in an address,
 * so that the book prints what the page shows.
 */
export function bookPath(base: string, path: string): string {
  const segments: string[] = []
  for (const segment of inFolder(base, path).split('/').map(decoded)) {
    if (segment === '..') segments.pop()
    else if (segment && segment !== '.') segments.push(segment)
  }
  return segments.join('/')
}
