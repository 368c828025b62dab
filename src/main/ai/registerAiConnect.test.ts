/*
 * Takes the connector's entry into and out of Claude Desktop's settings through the same calls the
 * window makes, on real files in temporary folders. Each confirmation is answered from
 * `shell.boxAnswers`, so an answer has to be pushed before the call that asks. The checks cover
 * what surrounds the entry as well: the other servers, the order of keys, file modes, a symbolic
 * link and the backup. The last test needs no host, and gives the command line to a real `sh`.
 */
import { execFileSync } from 'node:child_process'
import { chmodSync, lstatSync, readdirSync, readFileSync, statSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { type FileTree, tempFolder } from '../../../test/support/tempFolder'
import { testHost } from '../../../test/support/testHost'
import { claudeCodeLine } from '../../shared/ai/connectorSetup'

/**
 * The variable points the settings path into the temporary folder, whose `config.json` may be a
 * file, a link or a folder, depending on the tree passed in.
 */
async function withConfig(files: FileTree) {
  const folder = tempFolder(files)
  const { api, shell } = await testHost({ variables: { MRVA_CLAUDE_CONFIG: join(folder, 'config.json') } })
  return {
    api,
    folder,
    read: (name: string) => readFileSync(join(folder, name), 'utf8'),
    add(answer = 'Add to Claude Desktop') {
      shell.boxAnswers.push(answer)
      return api.aiConnectClaude()
    },
    remove() {
      shell.boxAnswers.push('Take It Out')
      return api.aiConnectRemove()
    },
  }
}

test('where the AI app is not installed, adding makes its folder and a file with the one entry', async () => {
  // A packaged build on the staging server gets the name `folvane-beta`, which the entry below
  // must carry.
  const { api, shell, home, dataFolder } = await testHost({
    build: { packaged: true, env: { MRVA_SERVER: 'staging' } },
  })
  expect(await api.aiConnectStatus()).toMatchObject({ claudeFound: false, added: 'no', books: 0 })
  shell.boxAnswers.push('Add to Claude Desktop')
  expect(await api.aiConnectClaude()).toMatchObject({ claudeFound: true, added: 'yes' })
  const folder = join(home, '.config/Claude')
  // The one name in the folder also shows that no backup is made where there was no file to copy.
  expect(readdirSync(folder)).toEqual(['claude_desktop_config.json'])
  const entry = { command: process.execPath, args: [expect.any(String)], env: { FOLVANE_DATA_DIR: dataFolder } }
  expect(JSON.parse(readFileSync(join(folder, 'claude_desktop_config.json'), 'utf8'))).toEqual({
    mcpServers: { 'folvane-beta': entry },
  })
})

test('only our entry changes, in its place; the file stays private and linked, and is backed up', async () => {
  const others = { mail: { env: { KEY: 'secret' } }, maps: {} }
  // The host here is not packaged, so `folvane-dev` is its own name. It stands between two others
  // to show whether its place is kept.
  const servers = { mail: others.mail, 'folvane-dev': { command: 'older' }, maps: others.maps }
  const before = JSON.stringify({ theme: 'dark', mcpServers: servers, last: 1 })
  const { api, folder, read, add, remove } = await withConfig({ 'dotfiles/real.json': before })
  chmodSync(join(folder, 'dotfiles/real.json'), 0o600)
  symlinkSync('dotfiles/real.json', join(folder, 'config.json'))
  // An entry of our name with another command is neither `yes` nor `no`.
  expect((await api.aiConnectStatus()).added).toBe('other')
  expect(await add('Cancel')).toBeNull()
  expect(read('config.json')).toBe(before)

  expect((await add())?.added).toBe('yes')
  // Compared as lists of keys, since `toEqual` on the objects themselves would overlook a changed
  // order.
  expect(Object.keys(JSON.parse(read('dotfiles/real.json')).mcpServers)).toEqual(Object.keys(servers))
  const backup = readdirSync(folder).find((name) => name.startsWith('config.json.folvane-backup-'))!
  expect(read(backup)).toBe(before)
  // The mask leaves only the permission bits, as `mode` holds the file type too.
  for (const name of ['config.json', backup]) expect(statSync(join(folder, name)).mode & 0o777).toBe(0o600)
  expect(lstatSync(join(folder, 'config.json')).isSymbolicLink()).toBe(true)

  expect((await remove())?.added).toBe('no')
  // Compared as text, so the indentation and the newline at the end count too.
  expect(read('config.json')).toBe(`${JSON.stringify({ theme: 'dark', mcpServers: others, last: 1 }, null, 2)}\n`)
})

// In the last row the file `unreadable` makes `config.json` a folder.
test.each([
  ['config.json', '[]', 'not in the form it should be'],
  ['config.json', '{ "mcpServers": {', 'not in the form it should be'],
  ['config.json', '{ "mcpServers": null }', 'a form Folvane does not know'],
  ['config.json/unreadable', '', 'not an ordinary file'],
])('%s with %j stays untouched', async (name, text, says) => {
  const { api, folder, read, add } = await withConfig({ [name]: text })
  // The status answers `no` even for a file it can make nothing of; only adding rejects.
  expect((await api.aiConnectStatus()).added).toBe('no')
  await expect(add()).rejects.toThrow(says)
  expect([readdirSync(folder), read(name)]).toEqual([['config.json'], text])
})

test('a shell reads the command line back word for word', () => {
  const setup = { name: 'folvane', command: '/My Apps/node', args: ['/out/c.cjs'], env: { DIR: "/Ann's $HOME (dev)" } }
  const line = claudeCodeLine(setup)
  expect(line).toMatch(/^claude mcp add folvane -e '.* \/out\/c\.cjs$/)
  // `printf` repeats its format for each argument, so every word the shell sees gets a line. The
  // first five, `claude mcp add folvane -e`, are cut off. Without quotes `/My Apps/node` would
  // come out as two words and `$HOME` would be replaced.
  const words = execFileSync('sh', ['-c', `printf '%s\\n' ${line}`], { encoding: 'utf8' })
  expect(words.trim().split('\n').slice(5)).toEqual(["DIR=/Ann's $HOME (dev)", '--', '/My Apps/node', '/out/c.cjs'])
})
