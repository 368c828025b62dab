/*
 * Exercises the trash, the secret store and the openers on Linux against real temporary folders.
 * Shell scripts placed first on PATH stand in for `secret-tool`, `dbus-send` and `xdg-open`, and
 * XDG_DATA_HOME steers where the trash lies. Both are environment stubs, undone after each test so
 * that none reaches the next.
 */
import {
  chmodSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { basename, delimiter, join } from 'node:path'
import { afterEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder'
import { platform } from '../paths'
import { openAddress, showInFolder } from './open'
import { systemSecrets } from './secrets'
import { trash } from './trash'

afterEach(() => vi.unstubAllEnvs())

/** Puts these scripts before the system's programs. Each may keep a file at "$0.kept". */
function withPrograms(scripts: Record<string, string>): (name: string) => string {
  const folder = tempFolder(
    Object.fromEntries(Object.entries(scripts).map(([name, text]) => [name, `#!/bin/sh\n${text}`])),
  )
  // Without the executable bit the script could not be started by its name.
  for (const name of Object.keys(scripts)) chmodSync(join(folder, name), 0o755)
  // The old PATH stays behind the folder, since the scripts themselves need programs such as
  // `cat`.
  vi.stubEnv('PATH', folder + delimiter + process.env.PATH)
  return (name) => readFileSync(join(folder, `${name}.kept`), 'utf8')
}

describe.runIf(platform === 'linux')('on Linux', () => {
  test('the trash keeps both of two namesakes, says where they were, and takes a link rather than its target', async () => {
    const home = tempFolder({ 'a/Tide 1.md': 'first', 'b/Tide 1.md': 'second', 'Book/book.json': '{}' })
    vi.stubEnv('XDG_DATA_HOME', home)
    symlinkSync(join(home, 'Book'), join(home, 'link'))
    for (const path of ['a/Tide 1.md', 'b/Tide 1.md', 'link']) await trash(join(home, path))
    await expect(trash(join(home, 'gone.md'))).rejects.toThrow('“gone.md” could not be moved to the Trash.')

    const read = (file: string) => readFileSync(join(home, 'Trash', file), 'utf8')
    expect([read('files/Tide 1.md'), read('files/Tide 1.2.md')]).toEqual(['first', 'second'])
    expect(read('info/Tide 1.2.md.trashinfo')).toContain(`\nPath=${home}/b/Tide%201.md\n`)
    // Three notes for four calls: the failed move of “gone.md” has removed the note that reserved
    // its name.
    expect(readdirSync(join(home, 'Trash/info'))).toHaveLength(3)
    expect(['a/Tide 1.md', 'Book/book.json'].map((path) => existsSync(join(home, path)))).toEqual([false, true])
  })

  test('the trash takes names as long as the disk does, and notes the whole name', async () => {
    // 84 characters of 3 bytes and “.md” make 255 bytes, the usual limit for a name, so
    // “.trashinfo” fits only after the name is cut.
    const name = `${'潮'.repeat(84)}.md`
    const home = tempFolder({ [`a/${name}`]: 'first', [`b/${name}`]: 'second' })
    vi.stubEnv('XDG_DATA_HOME', home)
    for (const folder of ['a', 'b']) await trash(join(home, folder, name))
    const notes = readdirSync(join(home, 'Trash/info')).map((note) =>
      readFileSync(join(home, 'Trash/info', note), 'utf8'),
    )
    expect(notes.map((note) => note.includes(`/${encodeURIComponent(name)}\n`))).toEqual([true, true])
  })

  test.runIf(existsSync('/dev/shm'))(
    'the trash of another disk says where a file was on that disk, which may get another place',
    async () => {
      const folder = mkdtempSync('/dev/shm/penmark-')
      const can = `/dev/shm/.Trash-${process.getuid?.()}`
      // The random folder name keeps this one unique in a trash that outlives the test, so no
      // number is added to it.
      const name = `${basename(folder)}.md`
      const files = [folder, join(can, 'files', name), join(can, 'info', `${name}.trashinfo`)]
      // Registered before the move, so that a failing expectation still cleans up. The trash
      // folder itself stays.
      onTestFinished(() => {
        for (const file of files) rmSync(file, { recursive: true })
      })
      writeFileSync(join(folder, name), '')
      await trash(join(folder, name))
      expect(readFileSync(join(can, 'info', `${name}.trashinfo`), 'utf8')).toContain(
        `\nPath=${basename(folder)}/${name}\n`,
      )
    },
  )

  test('a secret is read back in a later run, and not once it was tampered with', async () => {
    // Before anything is stored, `cat` fails silently with code 1, which counts as “no key yet”
    // and lets one be made.
    withPrograms({ 'secret-tool': 'if [ "$1" = store ]; then cat > "$0.kept"; else cat "$0.kept" 2>/dev/null; fi' })
    const sealed = await systemSecrets('').encrypt('the session')
    expect(Buffer.from(sealed).includes('session')).toBe(false)
    // A new store has no key in memory, so it must get it from the ring, as a later run would.
    expect(await systemSecrets('').decrypt(sealed)).toBe('the session')
    // The nonce takes bytes 0 to 11, so byte 14 is ciphertext, and the tag no longer matches.
    sealed[14]! ^= 1
    await expect(systemSecrets('').decrypt(sealed)).rejects.toThrow()
  })

  test('a key ring that cannot be read encrypts nothing, and its key is not replaced', async () => {
    // Also code 1, but with a complaint, which tells a locked ring from an empty one.
    const kept = withPrograms({ 'secret-tool': 'echo "$1" >> "$0.kept"; echo locked >&2; exit 1' })
    const secrets = systemSecrets('')
    expect(await secrets.canEncrypt()).toBe(false)
    await expect(secrets.encrypt('the session')).rejects.toThrow('no store for secrets')
    // One lookup serves both calls, as its outcome is remembered, and no “store” follows.
    expect(kept('secret-tool')).toBe('lookup\n')
  })

  test('without a file manager the folder is opened, and an opener that gives up is a failure', async () => {
    const folder = tempFolder({ 'Book.pdf': '' })
    const kept = withPrograms({ 'dbus-send': 'exit 1', 'xdg-open': 'echo "$1" > "$0.kept"; test -d "$1"' })
    await showInFolder(join(folder, 'Book.pdf'))
    expect(kept('xdg-open')).toBe(`${folder}\n`)
    await expect(openAddress('https://example.com')).rejects.toThrow('No program')
  })
})
