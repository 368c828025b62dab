import type { Writable } from 'node:stream'
import { errorCode } from '../../core/files/errorCode'

/** Logging to a terminal that has gone away is no failure. Every other one is raised again. */
export function ignoreBrokenPipe(stream: Writable): void {
  stream.on('error', (failure) => {
    if (errorCode(failure) !== 'EPIPE') throw failure
  })
}
