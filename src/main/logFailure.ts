/** For work that nobody waits for, so that there is nobody to tell. */
export function logFailure(failure: unknown): void {
  console.error(failure)
}
