import type { Resource } from '../../desktop/port'
import { PROOF_SCHEME, type ProofFile } from '../../shared/print/proof'

/** Serves one PDF at a time to a window's page, in the byte ranges that `openPdf` asks for. */
export function pdfPieces() {
  let pdf: Uint8Array | undefined
  let version = 0

  /** Ranges of an earlier file are refused, since their offsets do not fit this one. */
  function piece(address: string): Resource {
    const [asked, begin, end] = /\/(\d+)\/(\d+)-(\d+)$/.exec(address)?.slice(1).map(Number) ?? []
    return pdf && asked === version ? { status: 200, body: pdf.subarray(begin, end) } : { status: 404 }
  }

  function withdraw(): void {
    pdf = undefined
    version++
  }

  function serve(bytes: Uint8Array): ProofFile {
    if (pdf) withdraw()
    pdf = bytes
    return { address: `/${PROOF_SCHEME}/pdf/${version}`, bytes: bytes.length }
  }

  return { schemes: { [PROOF_SCHEME]: piece }, serve, withdraw }
}
