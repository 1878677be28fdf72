import { existsSync, mkdirSync, readFileSync, readlinkSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { hostname } from 'node:os'
import { delimiter, join } from 'node:path'
import type { BrowserContext } from 'playwright-core'
import { messageOf, safely } from '#rules/text'
import { validateZone } from '#rules/time/valid-zone'
import type { Way } from '../outside/way-out'
import { watchSecrets } from './as-whom/keep-secrets'
import { keepPassages } from './as-whom/passages'
import { fewerFeatures } from './features'
import { type LinkDone, openLinksDone } from './gate/what-was-done'
import { openRefusals, type Refused } from './gate/what-was-refused'
import { netOf, watchNet } from './hold/all-requests'
import { openSocketsOut } from './hold/sockets-out'
import { Refusal } from './refusal'
import { openApart } from './seen/apart'

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome']
const usualPlaces = [
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  'C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe',
]

const install = 'Install Chromium or Chrome on the computer that runs Vexora, or name one with CHROME_PATH'

/** Its path, or a sentence for people that says why there is none. */
export function findChromium(chosen: string): { path: string } | { trouble: string } {
  if (chosen === 'off') return { trouble: 'The browser is switched off on this server.' }
  if (chosen)
    return existsSync(chosen) ? { path: chosen } : { trouble: `There is no browser at ${chosen}. ${install}.` }
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean)
  const places = names.flatMap((name) => folders.map((folder) => join(folder, name)))
  const path = [...places, ...usualPlaces].find((place) => existsSync(place))
  return path ? { path } : { trouble: `Pages can't be opened yet: there is no browser for them. ${install}.` }
}

export interface Wanted {
  path: string
  /** Keeps cookies and all that belongs to a profile. */
  folder: string
  downloads: string
  /** The port of the only way out, but for sockets. */
  way: number
  /** How these go out. */
  socketWay: Way
  language: string
  density: 1 | 2
  /** Of the user. Without one, that of the server. */
  zone: string
}

export const usualSize = { width: 1280, height: 800 }

const asSeen = (language: string, density: 1 | 2) => ({
  viewport: usualSize,
  // The film has as many pixels as the browser believes its screen to have.
  deviceScaleFactor: density,
  locale: language || 'en-US',
  // Camera, place and notifications: each is refused at once, since nobody would see the question.
  permissions: [],
})

/** What a browser needs of the server's surroundings. The rest may hold keys. */
const passedOn = /^(?:PATH|HOME|USER|LOGNAME|LANG|LC_\w+|TZ|TMPDIR|TEMP|TMP|SystemRoot|APPDATA|LOCALAPPDATA|XDG_\w+)$/

const flags = [
  fewerFeatures,
  // Names are looked up by the way out alone, and calls between browsers would go past it.
  '--host-resolver-rules=MAP * ~NOTFOUND , EXCLUDE 127.0.0.1',
  '--webrtc-ip-handling-policy=disable_non_proxied_udp',
  '--disable-quic',
  '--disable-background-networking',
  '--disable-component-update',
  // Even so it would ask its maker for parts that a page could use, and what the fields of each form are for.
  '--component-updater=url-source=http://127.0.0.1:9/',
  '--autofill-server-url=http://127.0.0.1:9/',
  // And who is signed in with it, again and again.
  '--gaia-url=http://127.0.0.1:9/',
  '--disable-sync',
  '--allow-browser-signin=false',
  '--no-first-run',
  // A page that takes more than this for its scripts is broken.
  '--js-flags=--max-old-space-size=1024',
  '--disk-cache-size=100000000',
]

/** It ends with this process, however that ends. */
export async function launchChromium({
  path,
  folder,
  downloads,
  way,
  socketWay,
  language,
  density,
  zone,
}: Wanted): Promise<BrowserContext> {
  const { chromium } = await import('playwright-core')
  await openApart()
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  dropStaleLock(folder)
  prefer(join(folder, 'Default'))
  const own = Object.entries(process.env).filter(([name]) => passedOn.test(name))
  const sockets = await openSocketsOut(socketWay)
  try {
    const context = await chromium.launchPersistentContext(folder, {
      ...asSeen(language, density),
      executablePath: path,
      args: [...flags, ...waysOut(way, sockets.port), `--force-device-scale-factor=${density}`],
      // Windows that nobody has clicked for stay away, as in any browser.
      ignoreDefaultArgs: ['--disable-popup-blocking'],
      // Chromium has none for root.
      chromiumSandbox: process.getuid?.() !== 0,
      env: { ...(Object.fromEntries(own) as Record<string, string>), ...(validateZone(zone).ok && { TZ: zone }) },
      downloadsPath: downloads,
      timeout: 30_000,
      handleSIGINT: false,
      handleSIGTERM: false,
      handleSIGHUP: false,
    })
    await context.addInitScript(drawLists)
    context.on('close', sockets.close)
    const refused = listIn<Refused>(folder, 'refused.json')
    const done = listIn<LinkDone>(folder, 'done.json')
    const lists = [openRefusals(refused.known, refused.write), openLinksDone(done.known, done.write)] as const
    await watchNet(context, ...lists, sockets)
    await watchSecrets(context)
    const passed = listIn<[host: string, isBeside: boolean]>(folder, 'passages.json')
    await keepPassages(context, passed.known, passed.write).catch(() => undefined)
    return context
  } catch (error) {
    sockets.close()
    const lines = messageOf(error).split('\n')
    console.error(`${path} doesn't start:`, lines.filter((line) => !line.includes('<launching>')).join('\n'))
    throw new Refusal('NO_BROWSER', cureFor(error))
  }
}

/**
 * In the same browser, without anything that lies in its profile, and behind the same gate. With the last of its pages all is gone that it
 * has kept.
 */
export async function openForNobody(own: BrowserContext, language: string, density: 1 | 2): Promise<BrowserContext> {
  const context = await own.browser()!.newContext(asSeen(language, density))
  try {
    await context.addInitScript(drawLists)
    await netOf(own).cover(context)
    await watchSecrets(context)
    return context
  } catch (error) {
    await context.close().catch(() => undefined)
    throw error
  }
}

/** Chromium takes the one for all else for sockets. Addresses of this computer go out like any other, and are refused there. */
const waysOut = (way: number, socketWay: number) => [
  `--proxy-server=http=127.0.0.1:${way};https=127.0.0.1:${way};socks=http://127.0.0.1:${socketWay}`,
  '--proxy-bypass-list=<-loopback>',
]

/** It lies beside the cookies. Half a file would leave out what is missing in it. */
function listIn<One>(folder: string, name: string): { known: One[]; write(all: readonly One[]): void } {
  const file = join(folder, name)
  let text = safely(() => readFileSync(file, 'utf8'), '[]')
  const write = (all: readonly One[]) => {
    const news = JSON.stringify(all)
    if (news === text) return
    writeFileSync(`${file}.new`, news)
    renameSync(`${file}.new`, file)
    text = news
  }
  return { known: safely(() => JSON.parse(text), []), write: (all) => safely(() => write(all), undefined) }
}

/**
 * Chromium opens the list of a field in a window of its own, which no picture shows. So it draws it in the page. A window that
 * a page has opened keeps what was done to it while it was empty, but gets another document, without a style. What a page has made by kits
 * has styles of its own, and may change them until somebody comes to the list.
 */
function drawLists(): void {
  const lists = 'select:not([multiple], [size]), ::picker(select)'
  const drawn = new WeakMap<Node, CSSStyleSheet>()
  const drawIn = (root: Document | ShadowRoot) => {
    const known = drawn.get(root)
    if (known && root.adoptedStyleSheets.includes(known)) return
    const sheet = new CSSStyleSheet()
    sheet.replaceSync(`${lists} { appearance: base-select !important }`)
    drawn.set(root, sheet)
    root.adoptedStyleSheets.push(sheet)
  }
  const draw = () => drawIn(document)
  draw()
  addEventListener('DOMContentLoaded', draw)
  const reach = (event: Event) => {
    const [first] = event.composedPath()
    const root = first instanceof HTMLSelectElement && first.getRootNode()
    if (root instanceof ShadowRoot) drawIn(root)
  }
  for (const name of ['pointerover', 'focusin']) addEventListener(name, reach, { capture: true })
}

/**
 * Two things are switched off, as people can do it. What a page has the browser fetch before anybody goes there passes no gate. And a site of which a page
 * only shows a frame or a picture would learn who looks at it.
 */
function prefer(folder: string): void {
  const file = join(folder, 'Preferences')
  const known = safely(() => JSON.parse(readFileSync(file, 'utf8')), {})
  mkdirSync(folder, { recursive: true })
  const net = { ...known.net, network_prediction_options: 2 }
  writeFileSync(file, JSON.stringify({ ...known, net, profile: { ...known.profile, cookie_controls_mode: 1 } }))
}

/** A container that is made anew has another name, and Chromium then takes its own former self for another computer. */
function dropStaleLock(folder: string): void {
  const lock = join(folder, 'SingletonLock')
  const owner = safely(() => readlinkSync(lock), '')
  const [, host = '', id = ''] = /^(.*)-(\d+)$/.exec(owner) ?? []
  if (owner && (host !== hostname() || !safely(() => process.kill(Number(id), 0), false))) rmSync(lock, { force: true })
}

/** What whoever runs the server could do about a browser that doesn't start. */
function cureFor(error: unknown): string {
  if (/sandbox/i.test(messageOf(error))) {
    return "The browser can't protect this computer from the pages it opens, so it doesn't start. On Ubuntu, install Chromium or Chrome as a package, not as a bare folder."
  }
  if (/shared librar|cannot open shared object/i.test(messageOf(error))) {
    return 'The browser lacks parts of the system. Install it as a package, which brings them along.'
  }
  return "The browser of this server doesn't start. The server's log says why."
}
