import { PROOF_CHANNELS } from '../../shared/channels/proofWindow'
import { errorText, Refusal, refuse } from '../../shared/errors'
import { REVIEW_COPY_NO_OUTPUT } from '../../shared/exchange/reviewCopy'
import { bleedCutVars } from '../../shared/print/figures'
import type { SavePdfResult } from '../../shared/print/homePrint'
import type { Layout, PrintJob } from '../../shared/print/job'
import type { Proof, ProofStage } from '../../shared/print/proof'
import type { MenuCommand } from '../../shared/shell/menu'
import { makeChannels, sendEvent } from '../channels'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import { saveDraft } from './homePrint'
import { openPdfWindow } from './pdfWindow'

/** A window that shows a finished PDF: the book's proof, or the sheets for a printer at home. A newer job ends the older one. */
interface ProofWindow<Job> {
  isOpen(): boolean
  open(job: Job): Promise<void>
  /** Does nothing unless the window is open, and leaves the focus where it is. */
  refresh(job: Job): Promise<void>
  /** Carries out the menu's Print… when it was chosen in this window, and returns whether it was. */
  printFrom(window: object): boolean
  close(): void
}

type Layer<Job> = (job: Job, signal: AbortSignal) => Promise<{ pdf: Uint8Array; layout: Layout; stats: string }>

function openProof<Job extends PrintJob>(host: Host, layOut: Layer<Job>, onEnd: () => void) {
  let latest = new AbortController()
  let proof: Proof | undefined
  let pdf: Uint8Array | undefined
  let shownJob: Job | undefined

  /** False without a main window. */
  function handOver(command: MenuCommand): boolean {
    const main = host.window.get()
    if (!main) return false
    host.showWindow(main)
    host.window.send('onMenu', command)
    return true
  }

  async function printNow(): Promise<void> {
    if (!(await host.outputOff()) && pdf && shownJob?.local) await view.window?.printPdf(pdf, shownJob.local.paper)
  }

  function printFrom(from: object): boolean {
    if (from !== view.window) return false
    // A proof is not printed as it is. The main window comes forward, or its Print dialog would open unseen.
    if (shownJob?.local) printNow().catch(logFailure)
    else handOver('print')
    return true
  }

  async function savePdf(): Promise<SavePdfResult> {
    if (await host.outputOff()) refuse(REVIEW_COPY_NO_OUTPUT)
    if (!pdf || !view.window || !shownJob?.local) return { ok: false, error: 'Nothing to save.' }
    return saveDraft(host, { ...shownJob, local: shownJob.local }, pdf, view.window)
  }

  const tell = () => proof && sendEvent(view.window, PROOF_CHANNELS, 'onPrintJob', proof)
  const { on, handle, assertAllHandled, dispatch } = makeChannels(PROOF_CHANNELS)
  on('printReady', tell)
  on('printAgain', () => {
    if (!shownJob) return
    void show(shownJob, false)
    // The cause may have been on a page that the author has mended since. The new job takes this one's place.
    if (!shownJob.local) host.window.send('onMenu', 'proof')
  })
  on('printExit', () => view.close())
  on('printPublish', () => handOver('publish-print') && view.close())
  on('printKindleView', () => handOver('kindle-proof'))
  on('printNow', () => printNow().catch(logFailure))
  handle('printSavePdf', savePdf)
  assertAllHandled()

  const view = openPdfWindow(
    host,
    { page: 'proof', title: 'Print Proof', size: { width: 1300, height: 900 }, prints: true, ...dispatch },
    () => {
      latest.abort(new Refusal('The proof was closed.'))
      onEnd()
    },
  )

  const bringForward = ({ title, local }: Job) =>
    view.bringForward(local ? `Print · ${local.what}` : `Print Proof · ${title}`)

  async function show(job: Job, refresh: boolean): Promise<void> {
    latest.abort(new Refusal('A newer proof took its place.'))
    latest = new AbortController()
    const { signal } = latest
    view.withdraw()
    const { pageSetup, language, noPublish, local } = job
    const cutVars = local ? null : bleedCutVars(pageSetup, language, job.pod)
    const about = { pageSetup, language, noPublish, local, refresh, cutVars }
    shownJob = job
    const reach = (stage: ProofStage, bytes?: Uint8Array) => {
      if (signal.aborted) return
      proof = { ...about, ...stage }
      pdf = bytes
      tell()
    }
    reach({ stage: 'laying-out' })
    try {
      const { pdf: bytes, ...laidOut } = await layOut(job, signal)
      if (!signal.aborted) reach({ stage: 'ready', ...laidOut, file: view.serve(bytes) }, bytes)
    } catch (failure) {
      reach({ stage: 'failed', error: errorText(failure) })
    }
  }

  return { bringForward, show, printFrom, close: view.close }
}

export function makeProofWindow<Job extends PrintJob>(host: Host, layOut: Layer<Job>): ProofWindow<Job> {
  let live: ReturnType<typeof openProof<Job>> | undefined

  return {
    isOpen: () => live !== undefined,
    async open(job) {
      live ??= openProof(host, layOut, () => {
        live = undefined
      })
      // The book is laid out while the window opens.
      await Promise.all([live.show(job, false), live.bringForward(job)])
    },
    refresh: async (job) => live?.show(job, true),
    printFrom: (window) => live?.printFrom(window) ?? false,
    close: () => live?.close(),
  }
}
