import { symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { OUT_FOLDER } from './builtApp'
import { tempFolder } from './tempFolder'
import { type TestHost, testHost } from './testHost'

/** A `testHost` that starts the built workers, as the application does. */
export function hostWithWorkers(): Promise<TestHost> {
  const home = tempFolder()
  symlinkSync(OUT_FOLDER, join(home, 'out'))
  return testHost({ home })
}
