/** A failure that is meant for the author's eyes: its message is a whole sentence. */
export class Refusal extends Error {
  override name = 'Refusal'
}

export function refuse(sentence: string): never {
  throw new Refusal(sentence)
}

const DISK_FULL = 'The disk is full.'
const NOT_ALLOWED = 'The app is not allowed to use that file or folder.'

/** What the file system's common codes mean to an author. */
const FILE_TROUBLES: Record<string, string> = {
  ENOSPC: DISK_FULL,
  EDQUOT: DISK_FULL,
  EACCES: NOT_ALLOWED,
  EPERM: NOT_ALLOWED,
  EROFS: 'The disk can be read, but not written to.',
  EBUSY: 'Another program is using the file.',
  ENOENT: 'A file or folder is no longer there.',
  ENOTDIR: 'A file stands where a folder should be.',
  EISDIR: 'A folder stands where a file should be.',
  EEXIST: 'Something else already has that name.',
  ENAMETOOLONG: 'The name is too long for this disk.',
  EIO: 'The disk did not answer as it should.',
}

/**
 * What to show for a failure. The file system's own words stay behind the plain ones, since they name the file.
 * Only this text crosses the bridge, so it is not explained a second time.
 */
export function errorText(failure: unknown): string {
  if (!(failure instanceof Error)) return String(failure)
  const plain = 'code' in failure && FILE_TROUBLES[String(failure.code)]
  return plain ? `${plain} (${failure.message})` : failure.message
}
