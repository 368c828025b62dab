import { errorCode } from './errorCode'

/** Whether a process of this computer has that id. After a restart it may be another than the one that is meant. */
export function isRunning(pid: number): boolean {
  try {
    return pid > 0 && process.kill(pid, 0)
  } catch (failure) {
    return errorCode(failure) === 'EPERM'
  }
}
