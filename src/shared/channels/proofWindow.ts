import type { SavePdfResult } from '../print/homePrint'
import type { Proof } from '../print/proof'
import type { ApiOf } from './api'
import { event, message, request } from './kinds'

/** Every channel between the proof window's page and the main process. */
export const PROOF_CHANNELS = {
  requests: {
    'print-save-pdf': request<() => SavePdfResult>(),
  },
  messages: {
    'print-publish': message<() => void>(),
    'print-kindle-view': message<() => void>(),
    'print-now': message<() => void>(),
    'print-exit': message<() => void>(),
    /** The page listens now, and is to be told how things stand. */
    'print-ready': message<() => void>(),
  },
  events: {
    'print-job': event<Proof>(),
  },
}

export type ProofChannels = typeof PROOF_CHANNELS
export type PrintApi = ApiOf<ProofChannels>
