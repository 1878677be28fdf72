import { networkInterfaces } from 'node:os'
import { resolve } from 'node:path'
import { isPrivateHost } from '#rules/pages/addresses'
import { type Clients, readClients } from './connectors/providers'
import type { Environment } from './environment'
import { readServices, type Services } from './outside/services'
import { openAiMaker, readMaker } from './pictures/maker'
import type { Server } from './relay/models/chosen-server'
import { readListener } from './relay/models/listener'
import { address, type Leg, readLegs } from './relay/models/model-addresses'
import { type Providers, readProviders } from './relay/models/providers'
import { readSpeechServer, type SpeechServer } from './voice/speech-server'

/** Everything that whoever runs Vexora can set. Names are those of the environment and of `.env`. */
export interface Settings {
  host: string
  port: number
  dataDir: string
  /** What pages show to be let in, where several servers must know the same. Empty: one of this server's own. */
  token: string
  /** Where the page finds the relay and the live-view worker. Paths stand for this very server. */
  relay: string
  liveView: string
  /** The public address of the page, empty while it is the one that the browser has opened. */
  origin: string
  /**
   * Another name of this server, for pages that users have built; nothing else is given there. With a star, each page has
   * one of its own. Empty: none.
   */
  pages: string
  nodes: Nodes
  /** Public services that the page asks by itself. They get the user's words, so none is there unless it is named. */
  services: Record<string, string>
  legs: Leg[]
  providers: Providers
  /** What turns speech into text. */
  listener: Server | null
  /** What makes pictures and videos, unless the user connects something on the page. */
  makers: Record<'image' | 'video', Server | null>
  /** What turns text into speech, instead of the voice that comes along. */
  speech: SpeechServer | null
  /** The folder of the model that looks at pictures in the browser. */
  visionModel: string
  /** The folder of the one that hears there. */
  hearingModel: string
  /** What answers are looked up with. */
  outside: Services
  /** Accounts are signed into at a provider that this server plays itself. */
  testSignIn: boolean
  /** With which users are sent to the providers of their accounts, by provider. */
  clients: Clients
  commands: CommandMode
  /** The Chromium that opens pages beside the chats. Empty: the one on the path. `off`: none. */
  chrome: string
  /** Where the user has browser sessions of their own, and the key to them. */
  hostedBrowser: { url: string; key: string } | null
  /** The search that plain words are given to, in `q`. */
  webSearch: string
  /** Our own servers by their names: no command gets through to them. */
  closedHosts: string[]
}

/** Commands run in a sandbox, or without one where whoever runs Vexora wants that. */
export type CommandMode = 'sandbox' | 'host' | 'off'

/** The servers beside the relay that the page may use. Without any, the relay itself keeps the backup of the chats. */
export interface Nodes {
  nodes: string[]
  exec: boolean
  historySync: boolean
}

export function readSettings(environment: Environment): Settings {
  const text = (name: string, otherwise = '') => environment[name]?.trim() || otherwise
  const isOn = (name: string, otherwise = '') => /^(1|true|yes|on)$/i.test(text(name, otherwise))
  const nodes = text('NODES')
    .split(/[\s,]+/)
    .filter(Boolean)
    .map(base)
  const legs = readLegs(environment)
  const listener = readListener(environment, legs)
  const speech = readSpeechServer(environment)
  const providers = readProviders(environment)
  const makers = {
    image: readMaker(environment, 'image') ?? openAiMaker(providers, text('IMAGE_MODEL')),
    video: readMaker(environment, 'video'),
  }
  const own = [
    text('APP_ORIGIN'),
    text('PAGES_URL'),
    text('RELAY_URL'),
    text('LIVE_VIEW_URL'),
    ...nodes,
    ...[...legs, listener, speech, makers.image, makers.video].map((one) => one?.url ?? ''),
  ]
  return {
    host: text('HOST', '127.0.0.1').replace(/^\[(.*)\]$/, '$1'),
    port: port(text('PORT', '8080')),
    dataDir: resolve(text('DATA_DIR', 'data')),
    token: token(text('CLIENT_TOKEN')),
    relay: base(text('RELAY_URL', '/relay')),
    liveView: base(text('LIVE_VIEW_URL', '/live-view')),
    origin: origin('APP_ORIGIN', text('APP_ORIGIN')),
    pages: origin('PAGES_URL', text('PAGES_URL')),
    nodes: {
      nodes,
      exec: isOn('NODES_EXEC'),
      historySync: isOn('NODES_HISTORY', nodes.length === 0 ? 'on' : ''),
    },
    services: Object.fromEntries(
      ['ostrel', 'curious', 'prexzy', 'broken', 'whatsapp', 'icons', 'api']
        .map((name) => [name, base(text(`${name.toUpperCase()}_URL`))])
        .filter(([, address]) => address),
    ),
    legs,
    providers,
    listener,
    speech,
    makers,
    visionModel: text('VISION_MODEL_URL') && address('VISION_MODEL_URL', text('VISION_MODEL_URL')),
    hearingModel: text('HEARING_MODEL_URL') && address('HEARING_MODEL_URL', text('HEARING_MODEL_URL')),
    outside: readServices(environment),
    testSignIn: isOn('TEST_SIGN_IN'),
    clients: readClients(environment),
    // Whoever opens a public page could run programs on this machine, so somebody has to want that.
    commands: commandMode(text('COMMANDS', isPublic(text('APP_ORIGIN')) ? 'off' : 'sandbox')),
    chrome: text('CHROME_PATH'),
    hostedBrowser: text('BROWSERBASE_KEY')
      ? {
          url: address('BROWSERBASE_URL', text('BROWSERBASE_URL', 'https://api.browserbase.com')),
          key: text('BROWSERBASE_KEY'),
        }
      : null,
    webSearch: base(text('WEB_SEARCH_URL', 'https://duckduckgo.com')),
    closedHosts: own.filter((address) => URL.canParse(address)).map((address) => new URL(address).hostname),
  }
}

/** What to open in a browser: this machine's own name for the server first, then those that other devices know. */
export function namesOf(host: string, networks = networkInterfaces()): string[] {
  if (!['0.0.0.0', '::'].includes(host)) return [host.includes(':') ? `[${host}]` : host]
  const addresses = Object.values(networks).flatMap((found) => found ?? [])
  return [
    'localhost',
    ...addresses.filter(({ family, internal }) => family === 'IPv4' && !internal).map(({ address }) => address),
  ]
}

function port(text: string): number {
  const number = Number(text)
  if (Number.isInteger(number) && number >= 0 && number <= 65_535) return number
  throw new Error(`PORT has to be a number from 0 to 65535, not "${text}"`)
}

function token(text: string): string {
  if (/^([0-9a-f]{24})?$/.test(text)) return text
  throw new Error('CLIENT_TOKEN has to be 24 digits and letters from a to f, as in the file client-token')
}

function isPublic(address: string): boolean {
  return URL.canParse(address) && !isPrivateHost(new URL(address).hostname)
}

function commandMode(text: string): CommandMode {
  if (text === 'sandbox' || text === 'host' || text === 'off') return text
  throw new Error(`COMMANDS has to be sandbox, host or off, not "${text}"`)
}

function base(address: string): string {
  return address.replace(/\/+$/, '')
}

function origin(name: string, address: string): string {
  if (!address) return ''
  if (URL.canParse(address) && /^https?:/i.test(address)) return new URL(address).origin
  throw new Error(`${name} has to be a whole address such as https://vexora.example, not "${address}"`)
}
