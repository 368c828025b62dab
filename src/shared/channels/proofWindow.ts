import type { SavePdfResult } from '../print/homePrint'
import type { Proof } from '../print/proof'
import type { ApiOf } from './api'
import { event, message, request } from './kinds'

/** Every channel between the proof window's page and the main process. */
export const PROOF_CHANNELS = {
  requests: {
    printSavePdf: request<() => SavePdfResult>(),
  },
  messages: {
    printPublish: message<() => void>(),
    printKindleView: message<() => void>(),
    printNow: message<() => void>(),
    /** Lays the same job out once more, after a failure. */
    printAgain: message<() => void>(),
    printExit: message<() => void>(),
    /** The page listens now, and is to be told how things stand. */
    printReady: message<() => void>(),
  },
  events: {
    onPrintJob: event<Proof>(),
  },
}

export type ProofChannels = typeof PROOF_CHANNELS
export type PrintApi = ApiOf<ProofChannels>
