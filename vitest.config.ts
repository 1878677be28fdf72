import { readdirSync, readFileSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { defineConfig, type Plugin } from 'vitest/config'
import { BaseSequencer, type TestSpecification } from 'vitest/node'
import { useQuickFolder } from './scripts/quick-folder.mjs'

useQuickFolder()

// Calendars and mails of the tests have fixed hours, wherever their reader is.
process.env.TZ = 'UTC'

// Rules and the server run as plain Node.js; everything else gets a page.
const rules = ['{src,operations}/rules/**/*.test.ts', 'src/rooms.test.ts', 'scripts/**/*.test.ts']
// These hear a real relay, which runs beside the page.
const relay = ['{src,operations}/**/*.relay.test.ts']

// These open pages in a real browser, which is installed where there is none.
const browser = ['server/live-view/**/*.test.ts']

// Tests of the server start one of their own each time, so their files share one ground, apart from those that put something else
// in a module's place: it may be loaded already, or stay for others.
const replacing = readdirSync('server', { recursive: true, encoding: 'utf8' })
  .filter(
    (file) => file.endsWith('.test.ts') && /\bvi\.(mock|doMock|stubEnv)\(/.test(readFileSync(`server/${file}`, 'utf8')),
  )
  .map((file) => `server/${file}`)

// These limits are for what hangs. A machine that does other things besides may take ten times as long as one that doesn't.
const testTimeout = 120_000
const patience = 'tests/support/patience.ts'
const sqlite = 'tests/support/sqlite.ts'
const quickStacks = 'tests/support/quick-stacks.ts'
const expect = { poll: { timeout: 60_000 } }

// The app's own work in such a browser.
const tasks = ['src/**/*.browser.test.ts']

/**
 * First what needs neither SQLite, which a fresh clone is still compiling, nor the build; last the shortest files, so that no
 * process works on alone at the end.
 */
const order = [
  'page',
  'journeys',
  'page and browser',
  'live view',
  'page and relay',
  'server with others',
  'server',
  'rules',
]

class InOrder extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const place = ({ project }: TestSpecification) => order.indexOf(project.name)
    return (await super.sort(files)).sort((one, other) => place(one) - place(other))
  }
}

// A page is thousands of objects that soon go. With more room for them, a process tidies up less often. And since each file
// brings its functions anew, few of them run often enough to be worth their optimising: it begins a good deal later.
const forPages = ['--max-semi-space-size=64', '--min-semi-space-size=64', '--interrupt-budget=528000']

// One process serves many of these files, each with modules and a page of its own: starting jsdom takes longer than most.
const manyPages = {
  pool: 'vmForks',
  execArgv: [...forPages, `--import=${import.meta.dirname}/scripts/kept-modules.mjs`],
} as const

const page = {
  environment: 'jsdom',
  environmentOptions: { jsdom: { url: 'http://localhost/' } },
  setupFiles: [patience, 'tests/support/page-setup.ts'],
  restoreMocks: true,
  execArgv: forPages,
  testTimeout,
  hookTimeout: testTimeout,
  expect,
} as const

const server = {
  environment: 'node',
  include: ['server/**/*.test.ts'],
  setupFiles: [patience, sqlite],
  testTimeout,
  expect,
} as const

// Such a module holds the names of files that may come and go, and Vitest leaves it out of its cache only where it is written without a type.
const listsFiles: Plugin = {
  name: 'lists-files-anew',
  configureVitest({ experimental_defineCacheKeyGenerator: keyFor }) {
    keyFor(({ sourceCode }) => (sourceCode.includes('import.meta.glob<') ? false : undefined))
  },
}

export default defineConfig({
  test: {
    // A browser beside each keeps all processors busy: more only take turns. A single one would run the files of a project in one page,
    // where the mocks of one meet the next.
    maxWorkers: Math.max(2, availableParallelism()),
    sequence: { sequencer: InOrder },
    // The projects share most of their modules, and each would compile them anew in the one process that all wait for.
    experimental: { fsModuleCache: true },
    projects: [
      'vitest.journeys.config.ts',
      // Rules keep nothing that could outlive a test, so their files share one ground, which takes half the time.
      { test: { name: 'rules', environment: 'node', include: rules, isolate: false, testTimeout } },
      { test: { ...server, name: 'server', exclude: [...browser, ...replacing], isolate: false } },
      { test: { ...server, name: 'server with others', include: replacing, exclude: browser } },
      {
        test: {
          name: 'live view',
          environment: 'node',
          include: browser,
          // Each file starts an app of its own, as those of the server do.
          isolate: false,
          globalSetup: ['scripts/browser-setup.mjs'],
          setupFiles: [patience, quickStacks, sqlite],
          expect,
          testTimeout,
          hookTimeout: testTimeout,
        },
      },
      {
        test: {
          ...page,
          ...manyPages,
          name: 'page',
          include: ['{src,operations}/**/*.test.ts'],
          exclude: [...rules, ...relay, ...tasks],
        },
      },
      {
        test: {
          ...page,
          ...manyPages,
          name: 'page and relay',
          include: relay,
          setupFiles: [patience, 'tests/support/page-beside-relay.ts', 'tests/support/page-setup.ts'],
        },
      },
      {
        test: {
          ...page,
          name: 'page and browser',
          include: tasks,
          globalSetup: ['scripts/browser-setup.mjs'],
          setupFiles: [...page.setupFiles, quickStacks],
        },
      },
    ].map((project) => (typeof project === 'string' ? project : { ...project, plugins: [listsFiles] })),
  },
})
