import { type ChildProcess, spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { type Browser, type BrowserContext, type BrowserContextOptions, chromium, type Page } from 'playwright-core'
import { test as base, inject, type TestAPI } from 'vitest'
import { placeOf } from '../../server/commands/place'
import { fewerProcesses, inOneBrowser } from './fewer-processes'
import { type ScriptedModels, startModels } from './model-server'
import { type OutsideWorld, startOutsideWorld } from './outside-world'
import { giveBack, usedPage } from './used-page'

declare module 'vitest' {
  interface ProvidedContext {
    /** The folder with the build under test. */
    build: string
    /** The browser that users have, and the one that most journeys take. */
    chromium: string
    shell: string
  }
}

/** The running app, on a port and with data of its own. */
export interface RunningApp {
  address: string
  dataDir: string
  /** Ends the server as a power cut would. */
  kill(): Promise<void>
  /** From now on it accepts what comes and says nothing, until it is killed. */
  freeze(): void
  /** Starts it again at the same address with the same data. */
  restart(): Promise<void>
  /** The last lines that it has printed since its start. */
  told(): string
}

export interface Journey {
  /** Further settings of the server, by their names in `.env`: `test.override({ settings: { NODES: '…' } })`. */
  settings: Record<string, string>
  /**
   * Whether pages keep a copy of the app for the time without a connection. To make it takes the processor longer than
   * most journeys, so they go without, as over plain http: `test.override({ keepsCopy: true })`.
   */
  keepsCopy: boolean
  /**
   * Whether things glide to their places, which has to be drawn anew in each moment. Most journeys go through the pages of
   * people who asked their device for less of it: `test.override({ moves: true })`.
   */
  moves: boolean
  /** Most journeys go without the windows around pages. Notifications and dictation need the whole `chromium`. */
  kind: 'shell' | 'chromium'
  models: ScriptedModels
  app: RunningApp
  /** For an error in the browser's console that a test brings about on purpose: `expectError(/404/)`. */
  expectError: (text: RegExp) => void
  /** Opens a browser of somebody else, with nothing in it. Addresses may begin with "/". */
  newDevice: (options?: BrowserContextOptions) => Promise<Page>
  /**
   * A page on a desktop. It's empty until the test goes somewhere, and nothing is left of those whom it has served before, but
   * for what its process keeps in memory: who counts that takes a `newDevice`.
   */
  page: Page
}

/**
 * For `expectError`, where a server is killed or the network goes: a request can break off in a dozen ways, and which one
 * it is depends on the moment.
 */
export const noConnection = /net::ERR_(?!BLOCKED)/

/** In milliseconds. What a page does in seconds takes a busy machine many, but what comes with the next minute is late. */
export const patience = 50_000

export const desktop: BrowserContextOptions = { viewport: { width: 1440, height: 900 } }
export const phone: BrowserContextOptions = {
  viewport: { width: 390, height: 844 },
  deviceScaleFactor: 2,
  isMobile: true,
  hasTouch: true,
}

/** The page goes on as on a phone, with its size and with fingers. A page that begins there takes a `newDevice`. */
export async function goesOnPhone(page: Page): Promise<void> {
  const device = await page.context().newCDPSession(page)
  await device.send('Emulation.setTouchEmulationEnabled', { enabled: true })
  await page.setViewportSize(phone.viewport!)
}

/** What the microphone hears from the moment it is opened. A test writes it with `say` (speech.ts). */
export const microphoneFile: string = join(tmpdir(), `vexora-microphone-${process.pid}.wav`)

const flags = [
  fewerProcesses,
  '--use-fake-device-for-media-stream',
  `--use-file-for-fake-audio-capture=${microphoneFile}%noloop`,
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-quic',
  '--no-first-run',
]

interface Inner extends Journey {
  browser: Browser
  /** Answers in place of the real web, which may be there or not. Tests that are about it have a `world` of their own. */
  elsewhere: OutsideWorld
  errors: { found: string[]; expected: RegExp[]; told: RunningApp['told'] }
}

/** What journeys that need something else override. */
export const usual: Pick<Journey, 'settings' | 'keepsCopy' | 'moves'> & { kind: ['shell', { scope: 'file' }] } = {
  kind: ['shell', { scope: 'file' }],
  settings: {},
  keepsCopy: false,
  // What is measured moves as for most users.
  moves: Boolean(process.env.MEASURE),
}

let opened: { kind: Journey['kind']; browser: Browser } | undefined

/** One for all journeys of a process, with which it ends. What each has stored goes with its context. */
async function browserOf(kind: Journey['kind']): Promise<Browser> {
  if (opened?.kind === kind && opened.browser.isConnected()) return opened.browser
  await opened?.browser.close()
  const env = { ...process.env, FONTCONFIG_FILE: join(import.meta.dirname, 'fonts/fonts.conf') }
  const args = kind === 'shell' ? [...flags, ...inOneBrowser] : flags
  opened = { kind, browser: await chromium.launch({ executablePath: inject(kind), args, env }) }
  return opened.browser
}

/** `test('…', async ({ page, models }) => …)` starts what it names, and fails on any error that a page reports. */
export const test: TestAPI<Journey> = base.extend<Inner>({
  ...usual,
  // It comes first and ends last: what it throws keeps whatever comes after it from being tidied up.
  errors: [
    // biome-ignore lint/correctness/noEmptyPattern: Vitest reads from here what a fixture needs.
    async ({}, use) => {
      const errors: Inner['errors'] = { found: [], expected: [], told: () => '' }
      await use(errors)
      const unexpected = errors.found.filter((error) => !errors.expected.some((pattern) => pattern.test(error)))
      if (unexpected.length === 0) return
      throw new Error(`The page reported errors:\n${unexpected.join('\n')}\nThe server has said:\n${errors.told()}`)
    },
    { auto: true },
  ],
  browser: [async ({ kind }, use) => use(await browserOf(kind)), { scope: 'file' }],
  elsewhere: [
    // biome-ignore lint/correctness/noEmptyPattern: as above
    async ({}, use) => {
      const world = await startOutsideWorld()
      await use(world)
      await world.close()
    },
    { scope: 'worker' },
  ],
  // biome-ignore lint/correctness/noEmptyPattern: as above
  models: async ({}, use) => {
    const models = await startModels()
    await use(models)
    await models.close()
  },
  app: async ({ elsewhere, errors, models, settings }, use) => {
    const app = await startApp({ ...elsewhere.settings, MODEL_URL: models.url, ...settings }, usualPort)
    errors.told = app.told
    usualPort = new URL(app.address).port
    await use(app)
    await app.kill()
    await remove(placeOf(app.dataDir))
    await remove(app.dataDir)
  },
  expectError: ({ errors }, use) => use((text) => void errors.expected.push(text)),
  newDevice: async ({ app, browser, errors, keepsCopy, moves, task }, use) => {
    const contexts: BrowserContext[] = []
    await use(async (options) => {
      const context = await browser.newContext({ ...usualDevice(app, moves), ...options })
      contexts.push(context)
      await watch(context, errors, keepsCopy)
      return context.newPage()
    })
    for (const [device, context] of contexts.entries()) {
      if (task.result?.errors?.length) await keepPicture(context, `${task.name} ${device + 1}`)
      await context.close()
    }
  },
  page: async ({ app, browser, errors, keepsCopy, moves, newDevice, task }, use) => {
    // What is measured, and who keeps a copy, begins with nothing.
    if (keepsCopy || process.env.MEASURE) return use(await newDevice())
    const page = await usedPage(browser, usualDevice(app, moves))
    waitForStart(page)
    await watch(page.context(), errors, false)
    await use(page)
    const hasFailed = Boolean(task.result?.errors?.length)
    if (hasFailed) await keepPicture(page.context(), task.name)
    await (hasFailed ? page.context().close() : giveBack(page))
  },
})

function usualDevice({ address }: RunningApp, moves: boolean): BrowserContextOptions {
  return { ...desktop, baseURL: address, reducedMotion: moves ? 'no-preference' : 'reduce' }
}

async function watch(context: BrowserContext, errors: Inner['errors'], keepsCopy: boolean): Promise<void> {
  if (!keepsCopy) await context.addInitScript(() => Reflect.deleteProperty(Navigator.prototype, 'serviceWorker'))
  context.setDefaultTimeout(patience)
  context.on('page', waitForStart)
  context.on('weberror', (error) => errors.found.push(error.error().stack || String(error.error())))
  context.on('console', (line) => {
    if (line.type() === 'error') errors.found.push(`${line.text()} (${line.location().url})`)
  })
}

/** Nobody can write before the app has started. On a busy machine that is a while after the page has loaded. */
function waitForStart(page: Page): void {
  const { goto, reload } = page
  const started = () => page.locator('#splash:not(.ready)').waitFor({ state: 'detached' })
  page.goto = async (...where) => {
    const response = await goto.apply(page, where)
    await started()
    return response
  }
  page.reload = async (...how) => {
    const response = await reload.apply(page, how)
    await started()
    return response
  }
}

/** A browser that ends with its server still writes for a moment. */
async function remove(folder: string): Promise<void> {
  for (let times = 1; ; times += 1) {
    try {
      return rmSync(folder, { recursive: true, force: true })
    } catch (error) {
      if (times > 50) throw error
      await new Promise((goOn) => setTimeout(goOn, 100))
    }
  }
}

/** What each page looked like when its test failed. Temporary files would be gone before anybody looks. */
async function keepPicture(context: BrowserContext, name: string): Promise<void> {
  const path = resolve('dist/failures', name.replace(/[^\w]+/g, '-'))
  const pictures = context.pages().map(async (page, tab) => {
    await page.screenshot({ path: `${path}-${tab + 1}.png`, timeout: 5000 })
    console.log(`The page at that moment: ${path}-${tab + 1}.png`)
  })
  await Promise.allSettled(pictures)
}

/**
 * A server that is started again needs the port that it had. Of those from 32768 on, the system may have given it to somebody
 * else meanwhile. Each process begins elsewhere below them.
 */
let nextPort = 20_000 + (process.pid % 60) * 100

/** While a server is down, no other journey may take its port: whoever listens so far above it has both. */
const toClaim = 6000

/** Where the app of each journey of this process is, one after another. A page that has served one knows it there. */
let usualPort: string | undefined

/** For as long as this process lives. Says whether nobody else had it. */
async function claim(port: number): Promise<boolean> {
  const claimed = createServer().unref()
  return new Promise((resolve) => {
    claimed.once('error', () => resolve(false))
    claimed.listen(port + toClaim, '127.0.0.1', () => resolve(true))
  })
}

/** The built server, as `npm start` runs it. `settings` have their names in `.env`. */
export async function startApp(settings: Record<string, string> = {}, claimed?: string): Promise<RunningApp> {
  const dataDir = mkdtempSync(join(tmpdir(), 'vexora-'))
  let said = ''
  // One whose test broke off may still be there.
  const first = (claimed && (await launch(claimed).catch(() => null))) || (await launchAnywhere())
  const { address } = first
  let { server } = first
  const { port } = new URL(address)

  async function launchAnywhere(): ReturnType<typeof launch> {
    for (let tries = 1; ; tries += 1) {
      nextPort += 1
      if (!(await claim(nextPort))) continue
      try {
        return await launch(String(nextPort))
      } catch (error) {
        if (tries > 20 || !/is taken/.test(String(error))) throw error
      }
    }
  }

  function launch(port: string): Promise<{ server: ChildProcess; address: string }> {
    // In a folder without `.env`, so that tests don't depend on the settings of whoever runs them. The windows around the pages
    // that the server opens take a third of their processor time, so only journeys about them have these.
    const server = spawn(process.execPath, [join(inject('build'), 'server/main.js')], {
      cwd: dataDir,
      env: {
        // Where a journey tidies up after it. What it leaves elsewhere, each later server has to look through and remove.
        ...{ PATH: process.env.PATH, TMPDIR: tmpdir() },
        ...{ CHROME_PATH: inject('shell'), PORT: port, DATA_DIR: dataDir, ...settings },
      },
      stdio: ['ignore', 'pipe', 'pipe'],
    })
    return new Promise((ready, failed) => {
      said = ''
      const hear = (part: Buffer) => {
        said += part
        const address = /ready: (http:\S+)/.exec(said)?.[1]
        if (address) ready({ server, address })
      }
      server.stdout.on('data', hear)
      server.stderr.on('data', (part) => {
        process.stderr.write(part)
        hear(part)
      })
      // By then all that it has said is here.
      server.on('close', () => failed(new Error(`The server didn't start:\n${said}`)))
    })
  }

  const kill = async () => {
    if (server.exitCode !== null || server.signalCode !== null) return
    const gone = new Promise((resolve) => server.once('exit', resolve))
    server.kill('SIGKILL')
    await gone
  }

  return {
    address,
    dataDir,
    kill,
    freeze: () => void server.kill('SIGSTOP'),
    async restart() {
      await kill()
      server = (await launch(port)).server
    },
    told: () => said.trim().split('\n').slice(-20).join('\n'),
  }
}
