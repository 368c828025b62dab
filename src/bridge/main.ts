/*
 * Gives the page its frozen `api`: calls over the shell's transport, and a flag from the shell's
 * arguments.
 */
import { makeApiWithBooks } from '../shared/channels/api'
import { type Api, MAIN_CHANNELS, MANAGES_FLAG } from '../shared/channels/mainWindow'

const api: Api = {
  ...makeApiWithBooks(MAIN_CHANNELS, shell.transport),
  managesHouses: shell.arguments.includes(MANAGES_FLAG),
}

Object.defineProperty(globalThis, 'api', { value: Object.freeze(api) })
