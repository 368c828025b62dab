import type { Writable } from 'node:stream'
import { errorCode } from '../../core/files/errorCode'

/** Ignores EPIPE when the terminal has gone. Any other error is rethrown. */
export function ignoreBrokenPipe(stream: Writable): void {
  stream.on('error', (failure) => {
    if (errorCode(failure) !== 'EPIPE') throw failure
  })
}
