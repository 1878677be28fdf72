import { defineConfig } from 'vitest/config'
import { useQuickFolder } from './scripts/quick-folder.mjs'

// `npm run bench` goes through the same app, one measure after another.
const isMeasuring = Boolean(process.env.MEASURE)
// What is measured waits for the disk, as it does for users.
if (!isMeasuring) useQuickFolder()

// Journeys through the running app in a real browser. Everything else is tested beside its code. `npm test` runs both at once.
export default defineConfig({
  test: {
    name: 'journeys',
    include: [isMeasuring ? 'tests/**/*.measure.ts' : 'tests/**/*.test.ts'],
    globalSetup: ['scripts/journeys-setup.mjs'],
    environment: 'node',
    pool: 'forks',
    // A process and a browser serve many files: starting them takes as long as a short journey.
    isolate: isMeasuring,
    setupFiles: [
      'tests/support/build.ts',
      'tests/support/sqlite.ts',
      'tests/support/quick-stacks.ts',
      'tests/support/as-usual.ts',
    ],
    ...(isMeasuring && { maxWorkers: 1 }),
    // Each step has a limit of its own. On a machine that is busy with other things, all of them take their time.
    testTimeout: 300_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 50_000 } },
  },
})
