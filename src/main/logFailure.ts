/** For background work, which has no caller to report to. */
export function logFailure(failure: unknown): void {
  console.error(failure)
}
