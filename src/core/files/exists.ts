import { lstat } from 'node:fs/promises'
import { ifThere } from './errorCode'

/** Also for a link that leads nowhere. Fails where it cannot be told. */
export async function exists(path: string): Promise<boolean> {
  return (await ifThere(lstat(path))) !== undefined
}
