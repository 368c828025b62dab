// Keeps `connector.json` in step with the settings, the account and its rights.

import { join } from 'node:path'
import { CONNECTOR_FILE, connectorFileText, newConnectorKey, readConnectorKey } from '../../core/ai/connectorFile'
import { isJournalFolder } from '../../core/book/journalsFolder'
import { writeAtomic } from '../../core/files/writeAtomic'
import type { AccountKind, AccountStatus } from '../../shared/account/status'
import { makeQueue } from '../../shared/queue'
import type { Host } from '../host'
import { NOBODY_SLOT } from '../settings/slots'
import { type TranslationRights, translationRightsOf } from './translationRights'

/** What is known of one account. It counts only while that account's slot is the current one. */
interface Granted {
  slot: string
  kind: AccountKind
  translation?: TranslationRights
  houseAi: string[]
}

export interface ConnectorState {
  hasEditorRight(): boolean
  /** Takes the folders of all house copies whose house allows the current account's AI. */
  setConnectorHouseAi(folders: string[]): Promise<void>
}

export function registerConnectorState(host: Host): ConnectorState {
  const { dataFolder } = host.env
  const inTurn = makeQueue()
  let recorded: Granted | undefined
  let sealedFor: string | undefined
  let connectorWritten = ''

  function granted(): Granted {
    const { slot } = host.settings.peek()
    return recorded?.slot === slot && slot !== NOBODY_SLOT ? recorded : { slot, kind: 'author', houseAi: [] }
  }

  function hasEditorRight(): boolean {
    const { kind } = granted()
    return kind === 'editor' || (kind === 'publisher' && host.settings.peek().settings.edition !== 'author')
  }

  /** The settings queue waits for this, so it must not wait for the settings or the account in turn. */
  async function writeConnectorNow(): Promise<void> {
    const { slot, translation, houseAi } = granted()
    const settings = slot === NOBODY_SLOT ? undefined : host.settings.peek().settings
    const sealed = {
      editor: hasEditorRight(),
      translate: !!(translation?.translate || translation?.review),
      translateAi: !!translation?.ai,
      translateMake: !!(translation?.ai && translation.translate),
      houseAi,
    }
    // A new key for every change, so that a saved copy of the file cannot bring back what was withdrawn.
    const sealing = JSON.stringify([slot, sealed])
    const key = (sealing === sealedFor && (await readConnectorKey(dataFolder))) || (await newConnectorKey(dataFolder))
    if (key) sealedFor = sealing

    const books = settings?.shelf.filter((folder) => !isJournalFolder(folder)) ?? []
    // Editor view has no hourly limit, also without the `editor` right, as when accounts are off.
    const perHour = settings?.edition === 'editor' ? 0 : settings?.aiPerHour
    const choices = { books, privatePages: !!settings?.aiPrivate, perHour }
    const text = connectorFileText({ ...choices, ...sealed }, key)
    if (text === connectorWritten) return
    await writeAtomic(join(dataFolder, CONNECTOR_FILE), text)
    connectorWritten = text
  }

  /** After a failure, the next change writes again. */
  const writeConnector = () => inTurn(writeConnectorNow).catch(() => {})

  async function record(news: Partial<Granted>): Promise<void> {
    const before = JSON.stringify(recorded)
    recorded = { ...granted(), ...news }
    if (JSON.stringify(recorded) !== before) await writeConnector()
  }

  /** With the translation rights: another account does not always bring another menu view. */
  const setConnectorKind = (status: AccountStatus) =>
    record({ kind: status.kind, translation: translationRightsOf(status) })

  host.settings.onChange(writeConnector)
  host.account.onStatus(setConnectorKind)

  return {
    hasEditorRight,
    setConnectorHouseAi: (folders) => record({ houseAi: [...new Set(folders)].sort() }),
  }
}
