// What an account sends to somebody. When the application ends before it has arrived, the next start says so.

import { randomUUID } from 'node:crypto'
import { isRunning } from '../../core/files/fileLock'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import { type Exchange, inExchange } from './exchange'
import { knownFolders } from './knownFolders'

export interface Sender {
  /** `what` names it for the user, such as "“Tides”". */
  send<T>(what: string, work: (exchange: Exchange) => Promise<T>): Promise<T>
  tellBrokenOff(): Promise<void>
}

export function makeSender(host: Host): Sender {
  const own = new Set<string>()
  /** Another copy of the application may share the data folder. */
  const isBrokenOff = (id: string, pid: number) => !own.has(id) && (pid === process.pid || !isRunning(pid))

  return {
    send(what, work) {
      const id = randomUUID()
      own.add(id)
      const sent = inExchange(host, async (exchange) => {
        const { known } = exchange
        const forget = () => known.forget('sending', [id]).catch(logFailure)
        await known.remember('sending', id, { what, pid: process.pid }).catch(logFailure)
        try {
          const result = await work(exchange)
          await forget()
          return result
        } catch (failure) {
          // Without a window nobody hears of it before the next start.
          if (host.window.get()) await forget()
          throw failure
        }
      })
      return host.onItsWay(what, sent)
    },

    async tellBrokenOff() {
      const known = knownFolders(host)
      const left = Object.entries((await known.read()).sending).filter(([id, { pid }]) => isBrokenOff(id, pid))
      for (const [id, { what }] of left) {
        own.add(id)
        await known.forget('sending', [id])
        const message = `${what} was still on its way when Folvane was closed.`
        const detail = 'It may not have arrived. Please send it again: what has arrived does not go twice.'
        await host.shell.showBox({ kind: 'warning', message, detail, buttons: ['OK'] }, host.window.get())
      }
    },
  }
}
