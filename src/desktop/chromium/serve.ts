// Intercepts every request of a page. Anything not served below fails, so pages have no network.

import { readFileSync } from 'node:fs'
import { readFile, stat } from 'node:fs/promises'
import { extname, join } from 'node:path'
import type { Protocol } from 'devtools-protocol'
import { LARGEST_RESOURCE, type Resource, type SchemeHandler } from '../port'
import { detourOf } from './addresses'
import type { Session } from './pipe'

/** What a scheme may answer. A worker's script is requested as "Other". */
const DATA_REQUESTS = ['Image', 'Font', 'Fetch', 'XHR']

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.wasm': 'application/wasm',
  '.pdf': 'application/pdf',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.avif': 'image/avif',
  '.bmp': 'image/bmp',
  '.svg': 'image/svg+xml',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.otf': 'font/otf',
}

export interface Site {
  outFolder: string
  /** The built pages' files are served under this origin. */
  origin: string
  /** Whether a frame may go to this address. */
  mayShow(address: string): boolean | Promise<boolean>
  /** Documents of any origin may load these files. */
  anyOrigin?: boolean
  /** Completes a document before it is served. */
  fillIn?(html: string): string
  schemes?: Record<string, SchemeHandler>
}

export function serveRequests(session: Session, site: Site): void {
  session.on('Fetch.requestPaused', async (paused) => {
    const { requestId } = paused
    try {
      const resource = await resourceFor(paused, site)
      if (resource) await session.ask('Fetch.fulfillRequest', { requestId, ...(await responseOf(resource, site)) })
      // An aborted navigation leaves the document where it is; any other failure would show an error page.
      else session.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    } catch {
      session.tell('Fetch.failRequest', { requestId, errorReason: 'Failed' })
    }
  })
  session.tell('Fetch.enable', {})
}

async function resourceFor({ request, resourceType }: Protocol.Fetch.RequestPausedEvent, site: Site) {
  const detoured = Object.keys(site.schemes ?? {}).find((scheme) => request.url.startsWith(detourOf(scheme)))
  const address = detoured ? request.url.replace(detourOf(detoured), `${detoured}://`) : request.url
  const { origin, protocol, pathname } = new URL(address)
  if (resourceType === 'Document' ? await site.mayShow(address) : origin === site.origin)
    return builtFile(pathname, site)
  // Through `detourOf` a book's file has the page's origin, so the content policy alone would let it run.
  if (!DATA_REQUESTS.includes(resourceType)) return undefined
  return site.schemes?.[protocol.slice(0, -1)]?.(address)
}

function builtFile(pathname: string, { outFolder, fillIn }: Site): Resource {
  const names = decodeURIComponent(pathname).split(/[/\\]/)
  if (names.includes('..')) return { status: 403 }
  // Read synchronously: the files are small, and each event-loop turn would delay the window's opening.
  const built = readFileSync(join(outFolder, 'pages', ...names))
  const body = fillIn && pathname.endsWith('.html') ? Buffer.from(fillIn(built.toString())) : built
  return { status: 200, type: typeOf(pathname), body }
}

async function responseOf(resource: Resource, { anyOrigin }: Site) {
  const { status, type, body = new Uint8Array() } = 'file' in resource ? await readResource(resource.file) : resource
  const responseHeaders = [
    { name: 'Content-Type', value: type ?? 'application/octet-stream' },
    // The same address is another picture once another book is open.
    { name: 'Cache-Control', value: 'no-store' },
    ...(anyOrigin ? [{ name: 'Access-Control-Allow-Origin', value: '*' }] : []),
  ]
  if (body.length > LARGEST_RESOURCE) return { responseCode: 413, responseHeaders, body: '' }
  // The types know only the protocol's JSON form, which has bytes in base64.
  return { responseCode: status, responseHeaders, body: body as unknown as string }
}

async function readResource(file: string): Promise<Exclude<Resource, { file: string }>> {
  const found = await stat(file)
  if (!found.isFile()) return { status: 404 }
  if (found.size > LARGEST_RESOURCE) return { status: 413 }
  return { status: 200, type: typeOf(file), body: await readFile(file) }
}

function typeOf(file: string): string | undefined {
  return TYPES[extname(file).toLowerCase()]
}
