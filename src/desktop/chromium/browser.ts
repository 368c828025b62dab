import { type ChildProcess, spawn } from 'node:child_process'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { refuse } from '../../shared/errors'
import type { ThemeSource } from '../port'
import { findBrowser } from './findBrowser'
import { openPipe, type Session } from './pipe'

/** Running heads and page numbers are margin boxes, which came with this version. */
const OLDEST_VERSION = 131
/** For the first answer, which may take many seconds on a cold disk. */
const START_WAIT = 60_000
const CLOSE_WAIT = 5000

const FEATURES_OFF = [
  'Translate',
  'MediaRouter',
  'BackForwardCache',
  'OverscrollHistoryNavigation',
  'AutofillServerCommunication',
  // Otherwise every window loads the omnibox popup's pages, which costs two seconds of CPU time.
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  'WebUIOmniboxFullPopup',
  'PreloadTopChromeWebUI',
]

const FEATURES_ON = [
  // A process for each window's page: drawing a proof must not hold up typing.
  'DisableProcessReuse',
  // The network has nothing to do here, yet the first page would wait for its process to start.
  'NetworkServiceInProcess2',
]

const FLAGS = [
  // No name resolves, so neither the browser's own services nor a page's sockets reach anything.
  '--host-resolver-rules=MAP * ~NOTFOUND',
  '--no-proxy-server',
  // WebRTC sends UDP without asking the resolver.
  '--webrtc-ip-handling-policy=disable_non_proxied_udp',
  // Suppresses the infobar that warns of unsupported flags.
  '--test-type',
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--deny-permission-prompts',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-component-extensions-with-background-pages',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-sync',
  '--disable-breakpad',
  '--disable-pinch',
  `--disable-features=${FEATURES_OFF.join(',')}`,
  `--enable-features=${FEATURES_ON.join(',')}`,
  '--site-per-process',
  // Autosave runs on a timer, which must fire while the window is covered too.
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
  // The profile holds no password, so the user's key ring is not to be asked for.
  '--password-store=basic',
  '--use-mock-keychain',
]

export interface Browser {
  readonly session: Session
  /** Resolves when the process exits: to true if it crashed or was killed by someone else. */
  readonly died: Promise<boolean>
  /** Resolves when the process has written its profile and exited. */
  close(): Promise<void>
}

export function browserFlags(profile: string): string[] {
  // The browser's sandbox refuses to run as root.
  return [...FLAGS, ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []), `--user-data-dir=${profile}`]
}

export function browserEnvironment(profile: string, theme: ThemeSource = 'system'): NodeJS.ProcessEnv {
  return {
    ...process.env,
    // Crash dumps hold the text of open pages. Whatever the profile, they would go to the folder of the user's browser.
    BREAKPAD_DUMP_LOCATION: join(profile, 'Crash Reports'),
    // On Linux a window shows GTK's ground until its page has painted. `--force-dark-mode` would reach the pages too.
    ...(theme !== 'system' && { GTK_THEME: theme === 'dark' ? 'Adwaita:dark' : 'Adwaita' }),
  }
}

export async function launchBrowser(profile: string, flags: string[], theme?: ThemeSource): Promise<Browser> {
  const program = findBrowser()
  const child = spawn(program, [...browserFlags(profile), '--remote-debugging-pipe=cbor', ...flags], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    env: browserEnvironment(profile, theme),
    // Ctrl+C in the terminal must not kill the browser before the page has saved. It exits when the pipe closes.
    detached: true,
  })
  const exited = new Promise<void>((resolve) => child.on('exit', () => resolve()).on('error', () => resolve()))
  const session = openPipe(child.stdio[3] as Writable, child.stdio[4] as Readable)
  const died = exited.then(() => child.exitCode !== 0 && !child.killed)
  const browser = { session, died, close: () => closeBrowser(child, session, exited) }

  const tooLong = setTimeout(() => giveUp(child), START_WAIT)
  const { product } = await session
    .ask('Browser.getVersion')
    .catch(() => refuse(`The browser ${program} did not start: check that it runs, or name another one in CHROMIUM.`))
    .finally(() => clearTimeout(tooLong))
  const version = Number(/\/(\d+)/.exec(product)?.[1])
  if (version < OLDEST_VERSION) {
    await browser.close()
    refuse(`The browser ${program} is version ${version}: update it to version ${OLDEST_VERSION} or later.`)
  }
  // Granting one permission denies all the others.
  session.tell('Browser.grantPermissions', { permissions: ['clipboardSanitizedWrite'] })
  return browser
}

/** The program may be a script, whose browser would keep the pipe open. */
function giveUp(child: ChildProcess): void {
  child.kill('SIGKILL')
  for (const stream of child.stdio) stream?.destroy()
}

async function closeBrowser(child: ChildProcess, session: Session, exited: Promise<void>): Promise<void> {
  session.tell('Browser.close')
  const timer = setTimeout(() => child.kill('SIGKILL'), CLOSE_WAIT)
  await exited
  clearTimeout(timer)
}
