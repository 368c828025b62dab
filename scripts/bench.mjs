/*
 * Sets up, then runs the benchmarks alone; their failure fails the command.
 */
import { vitest } from './run.mjs'
import { setUp } from './setUp.mjs'

await setUp()
process.exitCode = vitest('--project=bench', '--reporter=dot') ? 0 : 1
