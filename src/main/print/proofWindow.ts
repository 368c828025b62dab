import type { Resource, ShellWindow } from '../../desktop/port'
import type { ProofChannels } from '../../shared/channels/proofWindow'
import { errorText, Refusal } from '../../shared/errors'
import { bleedCutVars } from '../../shared/print/figures'
import type { PrintJob } from '../../shared/print/job'
import { PROOF_SCHEME, type Proof, type ProofStage } from '../../shared/print/proof'
import { makeChannels } from '../channels'
import type { Host } from '../host'
import type { LaidOutBook } from './layout'

/** The one window that shows the finished PDF. A newer job ends the older one. */
export interface ProofWindow {
  isOpen(): boolean
  open(job: PrintJob): Promise<void>
  /** Does nothing unless the window is open, and leaves the focus where it is. */
  refresh(job: PrintJob): Promise<void>
  close(): void
}

type Layer = (job: PrintJob, signal: AbortSignal) => Promise<LaidOutBook>

const DESK = '#1c1b18'

/** One life of the window, from its opening until it is closed. */
function openProof(host: Host, layOut: Layer, onEnd: () => void) {
  let window: ShellWindow | undefined
  let ended = false
  let latest = new AbortController()
  let jobs = 0
  let proof: Proof | undefined
  let pdf: Uint8Array | undefined

  function close(): void {
    if (ended) return
    ended = true
    latest.abort(new Refusal('The proof was closed.'))
    onEnd()
    window?.close()
  }

  function handOverToPublish(): void {
    const main = host.window.get()
    if (!main) return
    host.showWindow(main)
    host.window.send('menu', 'publish-print')
    close()
  }

  /** Byte ranges of an earlier job's file are refused, since their offsets do not fit this one. */
  function piece(address: string): Resource {
    const [job, begin, end] = /\/(\d+)\/(\d+)-(\d+)$/.exec(address)?.slice(1).map(Number) ?? []
    return pdf && job === jobs ? { status: 200, body: pdf.subarray(begin, end) } : { status: 404 }
  }

  const tell = () => proof && window?.send('print-job', proof)
  const { on, dispatch } = makeChannels<ProofChannels>()
  on('print-ready', tell)
  on('print-exit', close)
  on('print-publish', handOverToPublish)

  const loaded = host.shell
    .openWindow({
      page: 'proof',
      title: 'Print Proof',
      size: { width: 1300, height: 900 },
      background: { light: DESK, dark: DESK },
      schemes: { [PROOF_SCHEME]: piece },
      ...dispatch,
      onClosed: close,
    })
    .then((opened) => {
      window = opened
      return ended ? opened.close() : opened.load()
    })

  async function bringForward(title: string): Promise<void> {
    await loaded.catch((failure) => {
      if (ended) return
      close()
      throw failure
    })
    if (!window || ended) return
    window.setTitle(`Print Proof · ${title}`)
    host.showWindow(window)
  }

  async function show(job: PrintJob, refresh: boolean): Promise<void> {
    latest.abort(new Refusal('A newer proof took its place.'))
    latest = new AbortController()
    const { signal } = latest
    const address = `/${PROOF_SCHEME}/pdf/${++jobs}`
    const { pageSetup, language, noPublish } = job
    const about = { pageSetup, language, noPublish, refresh, cutVars: bleedCutVars(pageSetup, language, job.printer) }
    const reach = (stage: ProofStage, bytes?: Uint8Array) => {
      if (signal.aborted) return
      proof = { ...about, ...stage }
      pdf = bytes
      tell()
    }
    reach({ stage: 'laying-out' })
    try {
      const { pdf: bytes, ...layout } = await layOut(job, signal)
      reach({ stage: 'ready', layout, file: { address, bytes: bytes.length } }, bytes)
    } catch (failure) {
      reach({ stage: 'failed', error: errorText(failure) })
    }
  }

  return { bringForward, show, close }
}

export function makeProofWindow(host: Host, layOut: Layer): ProofWindow {
  let live: ReturnType<typeof openProof> | undefined

  return {
    isOpen: () => live !== undefined,
    async open(job) {
      live ??= openProof(host, layOut, () => {
        live = undefined
      })
      // The book is laid out while the window opens.
      await Promise.all([live.show(job, false), live.bringForward(job.title)])
    },
    refresh: async (job) => live?.show(job, true),
    close: () => live?.close(),
  }
}
