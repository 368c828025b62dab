// Claude Desktop's settings file. It belongs to another program and may hold other servers' secrets, so only our own
// entry changes, and the file keeps its permissions and its links.

import { copyFile, mkdir, readlink, realpath } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { type AiConnectStatus, type ConnectorSetup, serverEntry } from '../../shared/ai/connectorSetup'
import { refuse } from '../../shared/errors'
import { asRecord, isRecord, parseJson } from '../../shared/values'
import { ifThere } from '../files/errorCode'
import { readPlainFile } from '../files/readPlainFile'
import { recordText } from '../files/recordStore'
import { writeAtomic } from '../files/writeAtomic'

/** Only a missing or blank file is empty: one that cannot be read must not be replaced. */
async function readClaudeConfig(path: string): Promise<Record<string, unknown>> {
  const text = (await ifThere(readPlainFile(path)))?.toString().trim()
  const config = text ? parseJson(text) : {}
  if (!isRecord(config))
    refuse(
      'Claude Desktop’s settings file is not in the form it should be. Open it from Claude Desktop (Settings > Developer > Edit Config) and check it, or use Copy the Setup instead.',
    )
  return config
}

/** Where a link leads, even when nothing is there yet. */
async function targetOf(path: string): Promise<string> {
  return (await ifThere(realpath(path))) ?? resolve(dirname(path), await readlink(path).catch(() => path))
}

async function writeClaudeConfig(path: string, config: object): Promise<void> {
  const target = await targetOf(path)
  await mkdir(dirname(target), { recursive: true })
  await copyFile(path, `${path}.folvane-backup-${new Date().toISOString().replace(/[:.]/g, '-')}`).catch(() => {})
  await writeAtomic(target, recordText(config))
}

/** The entry may have further variables of the author's own. */
function sameSetup(entry: unknown, setup: ConnectorSetup): boolean {
  const { command, args, env } = asRecord(entry)
  const hasVariables = Object.entries(setup.env).every(([name, value]) => asRecord(env)[name] === value)
  return command === setup.command && isDeepStrictEqual(args, setup.args) && hasVariables
}

export async function addedToClaude(path: string, setup: ConnectorSetup): Promise<AiConnectStatus['added']> {
  const config = await readClaudeConfig(path).catch(() => undefined)
  const entry = asRecord(config?.mcpServers)[setup.name]
  return entry === undefined ? 'no' : sameSetup(entry, setup) ? 'yes' : 'other'
}

export async function addToClaude(path: string, setup: ConnectorSetup): Promise<void> {
  const config = await readClaudeConfig(path)
  const { mcpServers = {} } = config
  if (!isRecord(mcpServers))
    refuse(
      'Claude Desktop’s settings file has an "mcpServers" part in a form Folvane does not know, so it was left as it is. Use Copy the Setup instead.',
    )
  await writeClaudeConfig(path, { ...config, mcpServers: { ...mcpServers, ...serverEntry(setup) } })
}

export async function removeFromClaude(path: string, name: string): Promise<void> {
  const config = await readClaudeConfig(path)
  const { [name]: entry, ...mcpServers } = asRecord(config.mcpServers)
  if (entry !== undefined) await writeClaudeConfig(path, { ...config, mcpServers })
}
