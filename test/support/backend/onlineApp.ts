import { once } from 'node:events'
import { readFileSync, writeFileSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { delimiter, join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { onTestFinished } from 'vitest'
import { buildWithSettings } from '../builtApp'
import { type LaunchOptions, launchApp } from '../launchApp'
import { tempFolder } from '../tempFolder'
import type { StubBackend } from './stubBackend'

/** The real window with accounts on, talking to a stub. It has a key ring of its own, which outlasts a restart. */
export async function onlineApp(backend: StubBackend, options: LaunchOptions = {}) {
  const local = await serve(backend)
  // A build takes only an address of the hosted service, so the way there is changed instead.
  const detour = `{
    const direct = fetch
    globalThis.fetch = (address, request) => direct(String(address).replace('${backend.url}', '${local}'), request)
  }`
  const outFolder = await buildWithSettings(backend.buildSettings, detour)
  const tools = systemTools()
  const app = await launchApp({
    ...options,
    outFolder,
    env: { PATH: tools + delimiter + process.env.PATH, ...options.env },
  })

  async function signIn(email: string): Promise<void> {
    await app.page.getByLabel('Show me around').uncheck()
    await app.page.locator('[autocomplete="email"]').focus()
    await app.frame.keyboard.type(`${email}\n`)
    await app.page.locator('[autocomplete="one-time-code"]:focus').waitFor()
    await app.frame.keyboard.type(`${backend.auth.codes.get(email)}\n`)
    await app.page.getByRole('dialog').waitFor({ state: 'detached' })
  }
  const openedAddresses = () => readFileSync(join(tools, 'opened'), 'utf8').split('\n').filter(Boolean)
  return Object.assign(app, { signIn, openedAddresses })
}

async function serve(backend: StubBackend): Promise<string> {
  async function pass(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { method, url, headers } = request
    const body = method === 'GET' ? undefined : await buffer(request)
    const answer = await backend.fetch(backend.url + url, { method, headers: headers as Record<string, string>, body })
    response.writeHead(answer.status, Object.fromEntries(answer.headers)).end(Buffer.from(await answer.arrayBuffer()))
  }

  const server = createServer((request, response) => pass(request, response).catch(() => response.destroy()))
  onTestFinished(() => server.close().closeAllConnections())
  await once(server.listen(0, '127.0.0.1'), 'listening')
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

/** A folder with stand-ins for the key ring and the browser on Linux and macOS, so that no test touches the user's own. */
function systemTools(): string {
  const folder = tempFolder({ opened: '' })
  const opener = `echo "$1" >> '${join(folder, 'opened')}'`
  const key = `'${join(folder, 'key')}'`
  const scripts = {
    'xdg-open': opener,
    open: opener,
    'secret-tool': `if [ "$1" = store ]; then cat > ${key}; else cat ${key} 2> /dev/null; fi`,
    security: `if [ "$1" = -i ]; then sed 's/.* //' > ${key}; else cat ${key} || exit 44; fi`,
  }
  for (const [name, script] of Object.entries(scripts))
    writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
  return folder
}
