/** A service that can't be connected, and why. */
export interface InfoTile {
  name: string
  /**
   * The full sentence shown to the user. In some entries "Follow-on:" ends it with what would open
   * a way later.
   */
  desc: string
  colour: string
  /**
   * The first letter of the name as its owner writes it, so vidIQ has "v" and easyJet "e". It is
   * typed by hand, so a changed name needs a look here as well.
   */
  letter: string
}

/**
 * Puts the name in front of a fixed sentence: noInterface('Grab') gives "Grab has no public API —
 * Vexora cannot connect to it yet." An entry with a reason of its own writes out its desc instead.
 */
const noInterface = (name: string) => `${name} has no public API — Vexora cannot connect to it yet.`
/**
 * For services that do have an API, but not for somebody who merely has an account. The text says
 * so at once, so that nobody goes looking for a key.
 */
const partnersOnly = (name: string) =>
  `${name} only opens its API to signed partners — there is no key to paste here. Follow-on: a partner account.`

/**
 * The keys are ids of tiles: catalogue.test.ts expects a tile in the catalogue for each of them.
 * That test also spreads this table and infoTiles115 into one object, where a key used in both
 * would count once.
 */
export const infoTiles113: Readonly<Record<string, InfoTile>> = {
  replit: {
    name: 'Replit',
    desc: 'Replit has no public API for creating, running or publishing apps — only an Enterprise Admin API. Follow-on: an MCP bridge.',
    colour: '#F26207',
    letter: 'R',
  },
  vidiq: {
    name: 'vidIQ',
    desc: 'vidIQ has no public API for channel or video data — its only API-key surface is an MCP server, and it needs the Max plan. Follow-on: an MCP bridge.',
    colour: '#D91F2D',
    letter: 'v',
  },
}

export const infoTiles115: Readonly<Record<string, InfoTile>> = {
  poppy: {
    name: 'Poppy',
    desc: 'Poppy works through its own browser, not through an API Vexora can call. Follow-on: none.',
    colour: '#7C3AED',
    letter: 'P',
  },
  carrefour: { name: 'Carrefour', desc: noInterface('Carrefour'), colour: '#004E9E', letter: 'C' },
  cultbeauty: { name: 'CULT BEAUTY', desc: noInterface('CULT BEAUTY'), colour: '#000000', letter: 'C' },
  debenhams: { name: 'Debenhams', desc: noInterface('Debenhams'), colour: '#000000', letter: 'D' },
  gopuff: { name: 'Gopuff', desc: noInterface('Gopuff'), colour: '#00A9E0', letter: 'G' },
  grab: { name: 'Grab', desc: noInterface('Grab'), colour: '#00B14F', letter: 'G' },
  instacart: {
    name: 'Instacart',
    desc: 'Instacart has no product search, price or order API — only shopping-list links, and production keys need a demo review. Follow-on: an MCP bridge.',
    colour: '#43B02A',
    letter: 'I',
  },
  lookfantastic: { name: 'LOOKFANTASTIC', desc: noInterface('LOOKFANTASTIC'), colour: '#000000', letter: 'L' },
  myprotein: { name: 'MYPROTEIN', desc: noInterface('MYPROTEIN'), colour: '#0047BB', letter: 'M' },
  pcexpress: { name: 'PC Express', desc: noInterface('PC Express'), colour: '#E31837', letter: 'P' },
  rappi: { name: 'Rappi', desc: noInterface('Rappi'), colour: '#FF441F', letter: 'R' },
  shopback: {
    name: 'ShopBack',
    desc: 'ShopBack only opens its shopping tools to assistants over MCP, not over a REST API Vexora can call. Follow-on: an MCP bridge.',
    colour: '#F53D2D',
    letter: 'S',
  },
  walmart: {
    name: 'Walmart',
    desc: 'Walmart has no public API for shopping as a customer — its APIs are for sellers and approved partners only.',
    colour: '#0071CE',
    letter: 'W',
  },
  agoda: { name: 'Agoda', desc: partnersOnly('Agoda'), colour: '#5392F9', letter: 'A' },
  despegar: { name: 'Despegar', desc: noInterface('Despegar'), colour: '#7A1FA2', letter: 'D' },
  easyjet: { name: 'easyJet', desc: noInterface('easyJet'), colour: '#FF6600', letter: 'e' },
  expedia: { name: 'Expedia', desc: partnersOnly('Expedia'), colour: '#101C3B', letter: 'E' },
  justpark: { name: 'JustPark', desc: noInterface('JustPark'), colour: '#00C389', letter: 'J' },
  kavak: { name: 'Kavak', desc: noInterface('Kavak'), colour: '#1F8A4C', letter: 'K' },
  opentable: { name: 'OpenTable', desc: partnersOnly('OpenTable'), colour: '#DA3743', letter: 'O' },
  ryanair: { name: 'Ryanair', desc: noInterface('Ryanair'), colour: '#073590', letter: 'R' },
  zocdoc: { name: 'Zocdoc', desc: noInterface('Zocdoc'), colour: '#FFD400', letter: 'Z' },
}

/** Their secret would stand in each address that is asked for, where logs and other servers see it. They have no tile. */
const secretsInAddress = [
  { name: 'OpenWeather', called: /^open ?weather(?: ?map)?$/i, secret: 'key' },
  { name: 'Telegram', called: /^telegram(?: (?:bot|messenger|account))?$/i, secret: 'token' },
]

/**
 * Gives the entry whose pattern fits the whole name, or undefined. Spaces around the name are
 * trimmed and case doesn't matter, so " open weather map " finds OpenWeather, while "Telegram
 * Desktop" finds nothing. The patterns carry no g flag, which would make test() remember its
 * position from one call to the next.
 */
export const unsafeService = (named: string): { name: string; secret: string } | undefined =>
  secretsInAddress.find(({ called }) => called.test(named.trim()))
