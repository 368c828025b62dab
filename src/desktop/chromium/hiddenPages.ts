// Hidden pages live in a second, headless browser: in the first one each would open a visible window.

import { mkdtempSync } from 'node:fs'
import { rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { makeQueue } from '../../shared/queue'
import type { HiddenPage, PageOptions, Picture, Pictures, Size } from '../port'
import { PAGE_ORIGIN, pageAddress } from './addresses'
import { type Browser, launchBrowser } from './browser'
import type { PictureCalls } from './calls'
import { openLine } from './line'
import { serving } from './peer'
import type { Session } from './pipe'
import { type PassingProfile, passingProfile } from './profile'
import { injectedScript } from './scripts'
import { serveRequests } from './serve'

const FLAGS = ['--headless', '--disable-gpu', '--no-startup-window']
/** Larger pieces take the browser three times as long in all. */
const PDF_PIECE = 1 << 18
const BLANK_PAGE = 'data:text/html,'
const IDLE_PAGE_MS = 2000

interface OpenPage extends HiddenPage {
  /** The page finds it in its only file input. */
  giveFile(file: string): Promise<void>
}

export interface HiddenPages {
  open(options: PageOptions): Promise<HiddenPage>
  /** A failure to start is reported by the next attempt to open a page. */
  startEarly(): void
  readonly pictures: Pictures
  close(): Promise<void>
}

/** The browser starts at first use, and again when it has died. */
export function hiddenPages(outFolder: string): HiddenPages {
  const inTurn = makeQueue()
  let running: { browser: Browser; profile: PassingProfile } | undefined
  /** Pages on which no picture is at the moment. */
  const idlePages: OpenPage[] = []
  let idleTimer: NodeJS.Timeout | undefined

  async function stop() {
    idlePages.splice(0)
    await running?.browser.close()
    running?.profile.remove()
    running = undefined
  }

  async function start(): Promise<Session> {
    if (!running || running.browser.session.ended.aborted) {
      await stop()
      const profile = passingProfile()
      running = { profile, browser: await launchBrowser(profile.folder, FLAGS) }
    }
    return running.browser.session
  }

  async function openAt(url: string, scripts: string[], schemes?: PageOptions['schemes']): Promise<OpenPage> {
    const root = await inTurn(start)
    const { targetId } = await root.ask('Target.createTarget', { url: 'about:blank', newWindow: true })
    const close = async () => void (await root.ask('Target.closeTarget', { targetId }).catch(() => {}))
    try {
      const session = root.child((await root.ask('Target.attachToTarget', { targetId, flatten: true })).sessionId)
      const line = openLine(session, { name: 'toShell', frameId: targetId }, serving({}))
      serveRequests(session, { outFolder, origin: PAGE_ORIGIN, mayShow: (address) => address === url, schemes })
      for (const source of scripts) session.tell('Page.addScriptToEvaluateOnNewDocument', { source })
      await session.ask('Page.enable')
      await navigate(session, url)
      return {
        call: (name, ...args) => line.request(name, args) as never,
        printToPdf: () => printToPdf(session),
        captureJpeg: (size, quality) => captureJpeg(session, size, quality),
        giveFile: (file: string) => giveFile(session, file),
        close,
      }
    } catch (failure) {
      await close()
      throw failure
    }
  }

  async function closeIdlePages() {
    await Promise.all(idlePages.splice(0).map((page) => page.close()))
  }

  /**
   * The picture goes there as a file, because a large photo would take seconds over the pipe. The page is used again: to
   * open one takes longer than most pictures.
   */
  async function onPicturePage<T>(name: keyof PictureCalls, picture: Picture, ...args: unknown[]): Promise<T> {
    clearTimeout(idleTimer)
    // A browser that has died takes its pages along.
    await inTurn(start)
    const scripts = [injectedScript(outFolder, 'hidden'), injectedScript(outFolder, 'pictures')]
    const page = idlePages.pop() ?? (await openAt(BLANK_PAGE, scripts))
    const work = async (file: string) => {
      await page.giveFile(file)
      return page.call<T>(name, ...args)
    }
    try {
      const answer = await (typeof picture === 'string' ? work(picture) : asFile(picture, work))
      idlePages.push(page)
      return answer
    } catch (failure) {
      await page.close()
      throw failure
    } finally {
      clearTimeout(idleTimer)
      idleTimer = setTimeout(closeIdlePages, IDLE_PAGE_MS).unref()
    }
  }

  return {
    open: ({ page, schemes }) => openAt(pageAddress(page), [injectedScript(outFolder, 'hidden')], schemes),
    startEarly: () => void inTurn(start).catch(() => {}),
    pictures: {
      size: (picture) => onPicturePage('pictureSize', picture),
      toJpeg: async (picture, to) => Buffer.from(await onPicturePage<string>('pictureToJpeg', picture, to), 'base64'),
    },
    close: () => inTurn(stop),
  }
}

async function asFile<T>(bytes: Uint8Array, work: (file: string) => Promise<T>): Promise<T> {
  const folder = mkdtempSync(join(tmpdir(), 'picture-'))
  try {
    const file = join(folder, 'picture')
    await writeFile(file, bytes)
    return await work(file)
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

async function navigate(session: Session, url: string): Promise<void> {
  const { errorText } = await session.ask('Page.navigate', { url })
  if (errorText) throw new Error(`A page of the application could not be loaded (${errorText}).`)
  await session.ask('Runtime.evaluate', {
    expression: `document.readyState === 'complete' || new Promise(loaded => addEventListener('load', loaded))`,
    awaitPromise: true,
  })
}

async function giveFile(session: Session, file: string): Promise<void> {
  const expression = `
    document.body.replaceChildren(Object.assign(document.createElement('input'), { type: 'file' })), document.body.firstChild`
  const { objectId } = (await session.ask('Runtime.evaluate', { expression })).result
  await session.ask('DOM.setFileInputFiles', { files: [file], objectId })
}

/** The browser writes the PDF to a temporary file, and does not tell when that fails. */
const PDF_LOST = 'the disk may be full'

async function printToPdf(session: Session): Promise<Uint8Array> {
  const { stream: handle = '' } = await session.ask('Page.printToPDF', {
    preferCSSPageSize: true,
    printBackground: true,
    generateTaggedPDF: false,
    transferMode: 'ReturnAsStream',
  })
  const pieces: Buffer[] = []
  for (let ended = false; !ended; ) {
    const { data, base64Encoded, eof } = await session
      .ask('IO.read', { handle, size: PDF_PIECE })
      .catch((failure) => Promise.reject(failure.message === 'Read failed' ? new Error(PDF_LOST) : failure))
    pieces.push(Buffer.from(data, base64Encoded ? 'base64' : 'utf8'))
    ended = eof
  }
  session.tell('IO.close', { handle })
  // Not a Buffer, whose `slice` shares memory and which the PDF reader refuses.
  const pdf = new Uint8Array(pieces.reduce((sum, { length }) => sum + length, 0))
  let end = 0
  for (const piece of pieces) {
    pdf.set(piece, end)
    end += piece.length
  }
  return pdf
}

async function captureJpeg(session: Session, { width, height }: Size, quality: number): Promise<Uint8Array> {
  // With any other scale factor the picture is a few pixels off its size.
  await session.ask('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor: 1, mobile: false })
  const { data } = await session.ask('Page.captureScreenshot', { format: 'jpeg', quality })
  return Buffer.from(data, 'base64')
}
