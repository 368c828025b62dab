import { errorCode } from './errorCode'

/** Whether a local process has this id. After a restart the id may have been reused. */
export function isRunning(pid: number): boolean {
  try {
    return pid > 0 && process.kill(pid, 0)
  } catch (failure) {
    return errorCode(failure) === 'EPERM'
  }
}
