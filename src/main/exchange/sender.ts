// What an account sends to somebody. When the application or the account's use ends before it has arrived, the account's
// next use says so.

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
      const epoch = host.account.accountEpoch()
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
          // Without a window nobody hears of it before the next start, nor under another account before this one is back.
          if (host.window.get() && host.account.accountEpoch() === epoch) await forget()
          else own.delete(id)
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
        const message = `${what} was still on its way when Folvane was closed or the account was changed.`
        const detail = 'It may not have arrived. Please send it again: what has arrived does not go twice.'
        await host.shell.showBox({ kind: 'warning', message, detail, buttons: ['OK'] }, host.window.get())
      }
    },
  }
}
