import { createHash } from 'node:crypto'
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'

/** Does the work unless it was last finished with the same inputs, which the stamp file remembers. */
export async function whenChanged(stampFile, inputs, work) {
  const stamp = createHash('sha1').update(inputs).digest('hex')
  if (existsSync(stampFile) && readFileSync(stampFile, 'utf8') === stamp) return
  rmSync(stampFile, { force: true })
  await work()
  writeFileSync(stampFile, stamp)
}
