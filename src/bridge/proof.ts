/*
 * Gives the page a frozen `printApi` over the shell's transport.
 */
import { makeApi } from '../shared/channels/api'
import { PROOF_CHANNELS } from '../shared/channels/proofWindow'

Object.defineProperty(globalThis, 'printApi', { value: Object.freeze(makeApi(PROOF_CHANNELS, shell.transport)) })
