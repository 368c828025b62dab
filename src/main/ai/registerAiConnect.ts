/*
 * Answers the window's calls for connecting Claude Desktop to the books: its status, adding the
 * connector and taking it out. One setup, made at registration from the environment, serves all
 * three, so the status compares the settings file with just what adding would write. Both changes
 * ask first, then read the status anew from the disk.
 */
import { dirname, join } from 'node:path'
import { addedToClaude, addToClaude, removeFromClaude } from '../../core/ai/claudeConfig'
import { connectorPrefs } from '../../core/ai/connectorFile'
import { isFolder } from '../../core/files/folders'
import { type AiConnectStatus, type ConnectorSetup, claudeCodeLine } from '../../shared/ai/connectorSetup'
import { confirmed } from '../book/dialogs'
import type { Environment } from '../environment'
import type { Host } from '../host'

/** Each kind of build has a name of its own, so that adding one never redirects another. */
function connectorName({ packaged, edition, server }: Environment): string {
  // Comes first, so a development build has this name whatever its edition or server.
  if (!packaged) return 'folvane-dev'
  // The two parts combine: the `typhane` edition on staging is `folvane-typhane-beta`.
  return (edition === 'typhane' ? 'folvane-typhane' : 'folvane') + (server.name === 'staging' ? '-beta' : '')
}

/** The application runs on Node, so the same executable runs the connector's script, without windows. */
function connectorSetup(env: Environment): ConnectorSetup {
  return {
    name: connectorName(env),
    command: process.execPath,
    args: [join(env.outFolder, 'connector.cjs')],
    env: { FOLVANE_DATA_DIR: env.dataFolder },
  }
}

export function registerAiConnect(host: Host): void {
  const { claudeConfig, dataFolder } = host.env
  const setup = connectorSetup(host.env)

  // The folder decides `claudeFound`, not the file, since the settings file may not exist before
  // something is added.
  async function aiConnectStatus(): Promise<AiConnectStatus> {
    const [claudeFound, added, { books }] = await Promise.all([
      isFolder(dirname(claudeConfig)),
      addedToClaude(claudeConfig, setup),
      connectorPrefs(dataFolder),
    ])
    return { setup, claudeConfig, claudeFound, added, books: books.length, claudeCode: claudeCodeLine(setup) }
  }

  host.handle('aiConnectStatus', aiConnectStatus)

  host.handle('aiConnectClaude', async () => {
    const yes = await confirmed(host, {
      message: 'Add Folvane to Claude Desktop?',
      detail: `Folvane adds its connector, “${setup.name}”, to Claude Desktop’s settings file. A copy of the file as it is now is kept beside it first, and nothing else in it is changed. Then quit Claude Desktop and open it again.`,
      buttons: ['Add to Claude Desktop', 'Cancel'],
    })
    // Null means the user cancelled, and the file was not touched. A failure to write rejects the
    // call, so no status is returned for it.
    return yes ? addToClaude(claudeConfig, setup).then(aiConnectStatus) : null
  })

  host.handle('aiConnectRemove', async () => {
    const yes = await confirmed(host, {
      message: 'Take Folvane out of Claude Desktop?',
      detail:
        'Claude Desktop will no longer reach your books. A copy of its settings file as it is now is kept beside it first. Then quit Claude Desktop and open it again.',
      buttons: ['Take It Out', 'Cancel'],
      defaultButton: 1,
    })
    // Goes by the name alone, so it does not depend on the entry still having this build's command
    // or arguments.
    return yes ? removeFromClaude(claudeConfig, setup.name).then(aiConnectStatus) : null
  })
}
