import { createHash } from 'node:crypto'
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'

/** Skips the work when the stamp file holds the hash of the same inputs. */
export async function whenChanged(stampFile, inputs, work) {
  const stamp = createHash('sha1').update(inputs).digest('hex')
  if (existsSync(stampFile) && readFileSync(stampFile, 'utf8') === stamp) return
  rmSync(stampFile, { force: true })
  await work()
  writeFileSync(stampFile, stamp)
}
