/*
 * Gives tests the connector in two ways: its methods called directly in this process, or the built
 * script reached by the protocol's client over standard input and output. Its rights are read from
 * a data folder, where `grant` writes them. `testConnector` does the granting and the direct
 * connection in one step.
 */
import { join } from 'node:path'
import { Client } from '@modelcontextprotocol/client'
import { StdioClientTransport } from '@modelcontextprotocol/client/stdio'
import { onTestFinished } from 'vitest'
import { makeConnector } from '../../src/connector/connector'
import type { Params } from '../../src/connector/jsonRpc'
import {
  CONNECTOR_FILE,
  type ConnectorPrefs,
  connectorFileText,
  newConnectorKey,
} from '../../src/core/ai/connectorFile'
import { OUT_FOLDER } from './builtApp'
import { tempFolder, writeFiles } from './tempFolder'

/**
 * Comes from the build, so a change to the connector's source shows here only after building
 * again.
 */
export const CONNECTOR_SCRIPT = join(OUT_FOLDER, 'connector.cjs')

/** Writes a sealed `connector.json`, as the main process would. Returns the data folder. */
export async function grant(prefs: Partial<ConnectorPrefs>, dataFolder = tempFolder()): Promise<string> {
  const rights = { editor: false, translate: false, translateAi: false, translateMake: false }
  // Everything starts empty or refused, and `prefs` is spread last: `{ editor: true }` grants the
  // editor and leaves the three translation rights false.
  const all = { books: [], privatePages: false, houseAi: [], ...rights, ...prefs }
  // Each grant asks for a new key, even for a folder that was granted before.
  writeFiles(dataFolder, { [CONNECTOR_FILE]: connectorFileText(all, await newConnectorKey(dataFolder)) })
  return dataFolder
}

/** The connector in the test's own process. A tool's refusal rejects with its sentence. */
export function connectorOn(dataFolder: string) {
  const methods = makeConnector(dataFolder)
  // The protocol wants this exchange before any tool or prompt is asked for.
  methods.initialize!({ clientInfo: { name: 'claude-ai' } })
  return {
    dataFolder,
    async call(name: string, args: Params = {}): Promise<string> {
      const result = await methods['tools/call']!({ name, arguments: args })
      // A refusal arrives as an ordinary result marked `isError`, so it has to be turned into an
      // error by hand. Only the first piece of content is read.
      const { content, isError } = result as { content: [{ text: string }]; isError?: true }
      if (isError) throw new Error(content[0].text)
      return content[0].text
    },
    async prompt(name: string, args: Params = {}): Promise<string> {
      const result = await methods['prompts/get']!({ name, arguments: args })
      return (result as { messages: [{ content: { text: string } }] }).messages[0].content.text
    },
  }
}

export async function testConnector(prefs: Partial<ConnectorPrefs>) {
  return connectorOn(await grant(prefs))
}

/** The protocol's official client, on the built connector in a process of its own. */
export async function connectClient(setup: { command: string; args: string[]; env: Record<string, string> }) {
  const client = new Client({ name: 'claude-ai', version: '1.0.0' })
  // Registered before connecting, so the client is closed even when the connection fails.
  onTestFinished(() => client.close())
  await client.connect(new StdioClientTransport(setup))
  return client
}
