import type { Source } from '#chats/messages/message-fields'
import { RELAY65 } from '#relay/deployment'

/** The address where it leads to the web, else null: one with a script in it runs when it is pressed. */
export function safeHref(address: unknown): string | null {
  if (typeof address !== 'string' || !URL.canParse(address)) return null
  return /^https?:$/.test(new URL(address).protocol) ? address.trim() : null
}

const ownPlace = /^vexora:\/\/(?:[a-z-]+|connect\?service=[a-z\d-]+)$/i

/** The server, which shows shared chats, is nowhere itself. */
const here = () => globalThis.location?.href ?? 'https://nowhere.invalid/'

/**
 * Where a link leads, written as the browser reads it: "//evil.example" and "https:evil.example" lead there as well, and would
 * be taken for a place of this site. Null where it leads nowhere.
 */
export function destinationOf(written: string): string | null {
  const address = written.replaceAll('&amp;', '&')
  if (ownPlace.test(address) || /^(?:#|mailto:)/i.test(address)) return address
  if (!/^(?:https?:|\/)/i.test(address) || !URL.canParse(address, here())) return null
  const url = new URL(address, here())
  if (!/^https?:$/.test(url.protocol)) return null
  // "https://bank.example@evil.example" leads to the second one.
  if (url.username || url.password) return Object.assign(url, { username: '', password: '' }).href
  if (/^https?:\/\/[^\s\\]/i.test(address)) return address
  if (url.origin !== new URL(here()).origin) return url.href
  return url.pathname.startsWith('//') ? null : url.pathname + url.search + url.hash
}

/** Without a leading "www."; empty for what is no address. */
export function hostOf(address: string): string {
  return URL.canParse(address) ? new URL(address).hostname.replace(/^www\./, '') : ''
}

export interface KnownAddresses {
  sources?: readonly Source[] | undefined
  /** Found by the image search. */
  pictures?: readonly { url?: string }[] | undefined
}

/** Chosen by a press; they stay visible until the page is left. */
const chosen = new Set<string>()

/**
 * A web page that a model has read can make it write an address with words of the chat in it. Loading such a picture
 * would hand them on, so only those load by themselves that reach nobody new.
 */
export function loadsByItself(address: string, { sources = [], pictures = [] }: KnownAddresses): boolean {
  if (isHere(address) || chosen.has(address)) return true
  if (sources.some(({ url, isWritten }) => url === address && !isWritten)) return true
  return pictures.some(({ url }) => url === address)
}

/** The page itself loads nothing from anywhere else: the relay fetches it. */
export function isHere(address: string): boolean {
  if (/^(?:data:image\/|blob:)/i.test(address)) return true
  const origin = originOf(address)
  return origin === location.origin || origin === originOf(RELAY65)
}

function originOf(address: string): string | null {
  return URL.canParse(address, location.href) ? new URL(address, location.href).origin : null
}

export function choosePicture(address: string): void {
  chosen.add(address)
}
