import { run } from './run.mjs'
import { setUp } from './setUp.mjs'

await setUp()
process.exitCode = run('npx', ['vitest', 'run', '--project=bench', '--reporter=dot', ...process.argv.slice(2)]) ? 0 : 1
