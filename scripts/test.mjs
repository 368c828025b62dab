/*
 * Runs the type check and the linter beside the tests and reports them in one count. Two failed
 * tests and a failed type check make "3 failed".
 */
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { ROOT, runInBackground, vitest } from './run.mjs'
import { setUp } from './setUp.mjs'

const RESULTS = join(ROOT, 'test-results/results.json')

function runTests() {
  // Results left from an earlier run would otherwise be counted if this one wrote none.
  rmSync(RESULTS, { force: true })
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${RESULTS}`]
  const ok = vitest('--project=!bench', ...reporters)
  const results = existsSync(RESULTS) ? JSON.parse(readFileSync(RESULTS, 'utf8')) : {}
  const { numPassedTests = 0, numFailedTests = 0, numPendingTests = 0 } = results
  // A file that doesn't load, or an error outside any test, fails the run without failing a test.
  return { passed: numPassedTests, failed: ok ? 0 : Math.max(numFailedTests, 1), skipped: numPendingTests }
}

await setUp()
const checks = [
  runInBackground('npx', ['tsc', '-b']),
  runInBackground('npx', ['biome', 'check', '--error-on-warnings']),
]
/**
 * Blocks this process until the tests end, while the checks go on in theirs.
 */
const tests = runTests()
const failed = tests.failed + (await Promise.all(checks)).filter((ok) => !ok).length

console.log(`${tests.passed} passed, ${failed} failed${tests.skipped > 0 ? `, ${tests.skipped} skipped` : ''}`)
// A run in which no test passed fails too.
process.exitCode = failed > 0 || tests.passed === 0 ? 1 : 0
