import { availableParallelism } from 'node:os'
import { defineConfig } from 'vitest/config'

/** The orders' log of an unpackaged build, and the backend client, which takes several hosts for tabs of one browser. */
const EXPECTED_LOG = /^\[(print|checkout|review-pay)\] |GoTrueClient/

export default defineConfig({
  test: {
    onConsoleLog: (log) => !EXPECTED_LOG.test(log),
    projects: [
      {
        test: {
          name: 'node',
          include: ['src/**/*.test.ts', 'test/**/*.test.ts'],
          exclude: ['src/renderer/**', 'src/desktop/chromium/page/**', 'test/journeys/**'],
          setupFiles: ['test/support/patience.ts'],
          testTimeout: 120_000,
          expect: { poll: { timeout: 40_000 } },
        },
      },
      {
        test: {
          name: 'page',
          include: ['src/renderer/**/*.test.{ts,tsx}', 'src/desktop/chromium/page/**/*.test.ts'],
          environment: 'jsdom',
          setupFiles: ['test/support/patience.ts', 'test/support/pageSetup.ts'],
          testTimeout: 120_000,
          expect: { poll: { timeout: 40_000 } },
        },
      },
      {
        test: {
          name: 'journeys',
          include: ['test/journeys/**/*.test.ts'],
          setupFiles: ['test/support/patience.ts'],
          testTimeout: 120_000,
          expect: { poll: { timeout: 30_000 } },
          // Each journey is a whole browser; they run after the rest so that their clocks are not starved.
          maxWorkers: Math.max(1, Math.floor(availableParallelism() / 2)),
          sequence: { groupOrder: 1 },
        },
      },
      {
        test: {
          name: 'bench',
          include: ['bench/**/*.bench.ts'],
          testTimeout: 600_000,
          maxWorkers: 1,
          sequence: { groupOrder: 2 },
        },
      },
    ],
  },
})
