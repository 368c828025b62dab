import { join } from 'node:path'
import { cleanPodSpec, type PodSpec, podSpec, setPodSpec } from '../../shared/print/podSpec'
import { parseJson } from '../../shared/values'
import { answerWithin } from '../answerWithin'
import type { Host } from '../host'
import { FEED_LIMIT_MS, keepCopy, readKeptCopy, sharedLoad } from './feed'

export function registerPrintSpecs(host: Host): void {
  host.handle(
    'printSpecs',
    sharedLoad(() => loadPrintSpecs(host)),
  )
}

async function activeRows({ account }: Host): Promise<unknown[] | null> {
  const client = await account.server()
  return (await client.from('print_specs').select('*').eq('active', true).limit(2).retry(false)).data
}

/** Sets the printer's spec for this process, and returns it for the window. */
async function loadPrintSpecs(host: Host): Promise<PodSpec> {
  const { env } = host
  const given = parseJson(env.switches.MRVA_PRINT_SPEC ?? '')
  if (given !== undefined) return setPodSpec(given)

  const path = join(env.dataFolder, 'print-specs.json')
  const kept = cleanPodSpec(await readKeptCopy(path))
  if (kept) setPodSpec(kept)
  const rows = env.accountsOn && (await answerWithin(FEED_LIMIT_MS, activeRows(host)))
  if (!rows) return podSpec()

  // Two active rows are ambiguous.
  const spec = rows.length === 1 ? cleanPodSpec(rows[0]) : null
  setPodSpec(spec)
  if (spec) await keepCopy(path, JSON.stringify(spec))
  return podSpec()
}
