import { isPrivateHost } from '#rules/pages/addresses'
import { safely, textOf } from '#rules/text'

/** What may be opened in the browser beside the chat, and what only looks like it. */

/** "example.com", "müller.de/kontakt": two names or more, and no port. Letters of other scripts belong to a sentence. */
const dottedName = /^[\p{Script=Latin}\d_-]+(?:\.[\p{Script=Latin}\d_-]+)+(?:\/\S*)?$/u
/** "3.14" and "2.0.1" are numbers. Only four of them are an address. */
const plainNumber = /^\d+(?:\.\d+){1,2}$/
const ownMachines =
  /^(?:localhost\b|(?:127|10)(?:\.\d+){3}|192\.168(?:\.\d+){2}|172\.(?:1[6-9]|2\d|3[01])(?:\.\d+){2})/i

/** A page of the web, and no empty tab. */
export function lvIsRealUrl102(address: unknown): address is string {
  return typeof address === 'string' && /^https?:\/\//i.test(address)
}

/** The whole name, "www." included: tasks are compared by it. Empty when there is none. */
export function lvHost102(address: string): string {
  return safely(() => new URL(address).hostname, '')
}

/** Also true for no host at all. */
export function lvIsPrivateHost102(host: string): boolean {
  return !host.trim() || isPrivateHost(host)
}

/** The full address that somebody has typed, empty when it is none that may be opened. */
export function lvNormUrl102(typed: string | null | undefined): string {
  const text = textOf(typed).trim()
  if (!lvIsRealUrl102(text) && !isHost(text)) return ''
  const url = safely(() => new URL(lvIsRealUrl102(text) ? text : `https://${text}`), null)
  return url && !lvIsPrivateHost102(url.hostname) ? url.href : ''
}

/** Whether a text is nothing but an address, be it one that may not be opened. Then it is no search. */
export function isAddressLike(text: string): boolean {
  const bare = text.trim().replace(/^https?:\/\//i, '')
  return !/\s/.test(bare) && (ownMachines.test(bare) || isHost(bare) || bare !== text.trim())
}

/** Whether some word of a text looks like an address. */
export function lvHostShaped143(text: string): boolean {
  const words = wordsOf(text, /[\s,;]+/, /["')\].,;:!?]+$/).map((word) => word.replace(/^https?:\/\//i, ''))
  return words.some((word) => ownMachines.test(word) || isHost(word))
}

/** "example,com" means "example.com". Empty when no word is such a slip. */
export function lvCommaDomain143(text: string): string {
  return (
    wordsOf(text, /[\s;]+/, /["')\].;:!?]+$/)
      .filter((word) => /^[\w-]+,[a-z][\w-]*(?:\.[\w-]+)*$/i.test(word))
      .map((word) => word.replace(',', '.'))
      .find((domain) => !lvIsPrivateHost102(domain)) ?? ''
  )
}

const money = /bank|credit|broker|trading|invest|securit(?:y|ies)|wealth/

/** Saved logins are never filled in there. The last name of a host, as in "first.bank", says nothing. */
export function lvBankHost13(hostOrAddress: string): boolean {
  const host = hostOrAddress.includes('://') ? lvHost102(hostOrAddress) : hostOrAddress
  return host
    .toLowerCase()
    .split('.')
    .slice(0, -1)
    .some((name) => money.test(name))
}

/** A part of the same page has no address of its own, but many apps keep theirs behind the #. */
export const placeOf = (url: string): string => url.replace(/#(?![/!]).*$/, '')

/** Two addresses of one page become the same: without its part after "#", the usual port and the last slash. */
export function normalizeBrowserUrl20(address: string): string {
  const url = safely(() => new URL(address), null)
  if (!url) return textOf(address).replace(/#.*$/s, '').replace(/\/+$/, '')
  return `${url.protocol}//${url.host}${url.pathname.replace(/\/+$/, '') || '/'}${url.search}`
}

export const isSamePage = (one = '', other = ''): boolean => normalizeBrowserUrl20(one) === normalizeBrowserUrl20(other)

function isHost(text: string): boolean {
  return dottedName.test(text) && !plainNumber.test(text)
}

function wordsOf(text: string, between: RegExp, ending: RegExp): string[] {
  return textOf(text)
    .split(between)
    .map((word) => word.replace(/^["'([]+/, '').replace(ending, ''))
}
