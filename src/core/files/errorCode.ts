export function errorCode(failure: unknown): string | undefined {
  return (failure as NodeJS.ErrnoException | undefined)?.code
}

/** Only "not found" means that nothing is there. A file that can't be read just now still holds someone's work. */
export async function ifThere<T>(reading: Promise<T>): Promise<T | undefined> {
  try {
    return await reading
  } catch (failure) {
    if (errorCode(failure) === 'ENOENT') return undefined
    throw failure
  }
}

export function isDiskFull(failure: unknown): boolean {
  return ['ENOSPC', 'EDQUOT'].includes(errorCode(failure) ?? '')
}
