import { join } from 'node:path'
import { readCache, writeCache } from '../../core/files/cacheFile'
import { BUILT_IN_POD, cleanPodSpec, type PodSpec } from '../../shared/print/podSpec'
import { parseJson } from '../../shared/values'
import { answerWithin } from '../answerWithin'
import type { Host } from '../host'
import { FEED_LIMIT_MS, sharedLoad } from './feed'

/** Returns the function that tells the current spec of the printer of printed copies. */
export function registerPrintSpecs(host: Host): () => PodSpec {
  const { env } = host
  const path = join(env.dataFolder, 'print-specs.json')
  const given = parseJson(env.switches.MRVA_PRINT_SPEC ?? '')
  let current = BUILT_IN_POD

  // Only at the start: the backend may since have withdrawn the spec that was kept.
  const started = (given === undefined ? readCache(path) : Promise.resolve(given)).then((spec) => {
    current = cleanPodSpec(spec) ?? BUILT_IN_POD
  })

  async function load(): Promise<PodSpec> {
    await started
    const rows = given === undefined && env.accountsOn && (await answerWithin(FEED_LIMIT_MS, activeRows(host)))
    if (!rows) return current

    // Two active rows are ambiguous.
    const spec = rows.length === 1 ? cleanPodSpec(rows[0]) : null
    current = spec ?? BUILT_IN_POD
    if (spec) await writeCache(path, JSON.stringify(spec))
    return current
  }

  host.handle('printSpecs', sharedLoad(load))
  return () => current
}

async function activeRows({ account }: Host): Promise<unknown[] | null> {
  const client = await account.server()
  return (await client.from('print_specs').select('*').eq('active', true).limit(2).retry(false)).data
}
