import { resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { refuse } from '../../shared/errors'
import { isWhole } from '../../shared/values'

/** What a development build takes from its command line. Other arguments are ignored. */
export function developmentOptions(args: string[]): { screenshot?: string; debugPort?: number } {
  const options = { screenshot: { type: 'string' }, 'debug-port': { type: 'string' } } as const
  const { screenshot, 'debug-port': port } = parseArgs({ args, options, strict: false }).values
  if (typeof screenshot === 'boolean' || screenshot === '') refuse('Name the file to write: --screenshot window.png')
  if (typeof port === 'boolean' || (port !== undefined && !isWhole(Number(port), 1, 65_535)))
    refuse('Name a port from 1 to 65535: --debug-port 9222')
  return { screenshot: screenshot && resolve(screenshot), debugPort: port ? Number(port) : undefined }
}
