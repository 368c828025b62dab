import { mkdir, readFile, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { writeAtomic } from '../../core/files/writeAtomic'
import type { SecretStore } from '../../desktop/port'
import { makeQueue } from '../../shared/queue'
import { parseJson } from '../../shared/values'

/** An encrypted JSON record that only this user can read. Writes are queued. */
export interface SecretFile {
  /** Nothing when it is missing or can't be decrypted. */
  read(): Promise<unknown>
  /** An empty record removes the file. Where nothing can be encrypted, the file is left alone. */
  write(record: object): Promise<void>
  remove(): Promise<void>
}

export function secretFile(path: string, secrets: SecretStore): SecretFile {
  const inTurn = makeQueue()
  const remove = () => rm(path, { force: true })

  return {
    // Read the file first: the system's key ring may prompt the user.
    read: () =>
      readFile(path)
        .then(async (bytes) => ((await secrets.canEncrypt()) ? parseJson(await secrets.decrypt(bytes)) : undefined))
        .catch(() => undefined),

    write: (record) =>
      inTurn(async () => {
        if (!(await secrets.canEncrypt())) return
        if (Object.keys(record).length === 0) return remove()
        await mkdir(dirname(path), { recursive: true })
        await writeAtomic(path, await secrets.encrypt(JSON.stringify(record)), 0o600)
      }),

    remove: () => inTurn(remove),
  }
}
