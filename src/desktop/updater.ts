// What a shell offers when it runs from a signed macOS bundle and has an update client. Nothing in here ends the
// process: only `Shell.quit` does, which lets every page save first.

export type UpdateReport =
  | { kind: 'checking' }
  | { kind: 'none' }
  | { kind: 'available'; version: string }
  | { kind: 'progress'; percent: number }
  | { kind: 'error'; failure: unknown }
  /** From the system's own updater, once it has checked the download's signature. */
  | { kind: 'downloaded' }

export type UpdateLog = Record<'info' | 'warn' | 'error', (message: unknown) => void>

export interface UpdateClientOptions {
  feed: string
  /** For every request that the client makes. */
  headers: Record<string, string>
  log: UpdateLog
  onReport(report: UpdateReport): void
}

/**
 * Downloads a newer version as soon as it finds one, never an older one, and installs it when the process ends. Only a
 * bundle with the running bundle's signer is installed.
 */
export interface UpdateClient {
  /** Resolves when the feed has answered. */
  check(): Promise<void>
}

export interface Updater {
  readonly executable: string
  readonly resourcesFolder: string
  /** Nothing of the client runs before this. */
  loadClient(options: UpdateClientOptions): Promise<UpdateClient>
  /** What to run after this process has ended and the update is installed. Undefined cancels that. */
  runAfterQuit(executable: string | undefined): void
  /** The computer has woken from sleep. */
  onWake(follower: () => void): void

  canWrite(folder: string): Promise<boolean>
  /** Moves the running bundle into /Applications. False when that needs a password and the user gives none. */
  moveToApplications(): Promise<boolean>
  /** As `/usr/bin/ditto` does, with the links and attributes that the bundle's signature covers. */
  copyBundle(bundle: string, destination: string): Promise<void>
}
