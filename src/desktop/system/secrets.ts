// Secrets are encrypted under a random key that the system's own store keeps for this user. There is no other key.

import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { refuse } from '../../shared/errors'
import { platform } from '../paths'
import type { SecretStore } from '../port'
import { run, runPowerShell } from './run'

const CIPHER = 'aes-256-gcm'
const [KEY_BYTES, NONCE_BYTES, TAG_BYTES] = [32, 12, 16]
const SERVICE = 'folvane-penmark'

/** Where the system keeps the key, as hexadecimal text. */
export interface KeyRing {
  /** Nothing only when no key was ever kept. A ring that is locked or missing fails. */
  read(): Promise<string | undefined>
  keep(key: string): Promise<unknown>
}

export function systemSecrets(dataFolder: string): SecretStore {
  if (platform === 'windows') return secretStore(windowsRing(join(dataFolder, 'secrets.key')))
  return secretStore(platform === 'mac' ? macRing : linuxRing)
}

function secretStore(ring: KeyRing): SecretStore {
  let finding: Promise<Buffer | undefined> | undefined

  async function findKey() {
    let kept = await ring.read()
    if (kept === undefined) {
      await ring.keep(randomBytes(KEY_BYTES).toString('hex'))
      kept = await ring.read()
    }
    const key = Buffer.from(kept?.trim() ?? '', 'hex')
    return key.length === KEY_BYTES ? key : undefined
  }
  const found = () => (finding ??= findKey().catch(() => undefined))
  const key = async () => (await found()) ?? refuse('This computer has no store for secrets.')

  return {
    canEncrypt: async () => (await found()) !== undefined,
    async encrypt(text) {
      const nonce = randomBytes(NONCE_BYTES)
      const cipher = createCipheriv(CIPHER, await key(), nonce)
      return Buffer.concat([nonce, cipher.update(text, 'utf8'), cipher.final(), cipher.getAuthTag()])
    },
    async decrypt(bytes) {
      const decipher = createDecipheriv(CIPHER, await key(), bytes.subarray(0, NONCE_BYTES), {
        authTagLength: TAG_BYTES,
      })
      decipher.setAuthTag(bytes.subarray(-TAG_BYTES))
      return Buffer.concat([decipher.update(bytes.subarray(NONCE_BYTES, -TAG_BYTES)), decipher.final()]).toString()
    },
  }
}

function unlessMissing(isMissing: (failure: { code?: unknown; complaint?: string }) => boolean) {
  return (failure: Error & { code?: unknown }) => (isMissing(failure) ? undefined : Promise.reject(failure))
}

// The key is always passed on standard input, since every user can read a process's arguments.

const linuxRing: KeyRing = {
  read: () =>
    run('secret-tool', ['lookup', 'application', SERVICE]).catch(
      unlessMissing(({ code, complaint }) => code === 1 && !complaint),
    ),
  keep: (key) => run('secret-tool', ['store', '--label=Folvane Penmark', 'application', SERVICE], key),
}

const macRing: KeyRing = {
  read: () =>
    run('security', ['find-generic-password', '-s', SERVICE, '-w']).catch(unlessMissing(({ code }) => code === 44)),
  keep: (key) => run('security', ['-i'], `add-generic-password -s ${SERVICE} -a ${SERVICE} -w ${key}\n`),
}

/** Windows has no key ring, but encrypts a text (DPAPI) so that only this user can decrypt it. */
function windowsRing(file: string): KeyRing {
  const protect = 'ConvertTo-SecureString $text -AsPlainText -Force | ConvertFrom-SecureString'
  const unprotect = "[Net.NetworkCredential]::new('', (ConvertTo-SecureString $text.Trim())).Password"
  return {
    read: () =>
      readFile(file, 'utf8').then(
        (text) => runPowerShell(unprotect, text),
        unlessMissing(({ code }) => code === 'ENOENT'),
      ),
    keep: async (key) => writeFile(file, await runPowerShell(protect, key), { flag: 'wx' }),
  }
}
