import { holdsOthersWords, withoutPasted } from '#chats/others-words'
import type { Chat, Message } from '#core/records'
import { nameOfSite } from '#rules/pages/known-sites'
import { normalizeUrl } from '#rules/pages/urls'
import { escapePattern } from '#rules/phrases'
import {
  addressesIn,
  addressesWithin,
  isForAll,
  isFrontPage,
  isNamedBy,
  isOneOf,
  isWorkOfReference,
  plainAddress,
  type Reach,
  sitesIn,
} from '#rules/safety/reach'

/** What a chat knows of the web. An address that is made up can carry words of the chat to whoever owns it. */
export interface KnownAddresses {
  /**
   * Sites that the user has named before anybody else did, and whose own words nobody has read here: they can't have asked for anything.
   */
  sites: string[]
  /**
   * Those of them where a model may put an address together. Anybody can have a corner at wordpress.com, so whoever has once spoken of it
   * opens nothing there: only whoever wants something of it now does.
   */
  open: string[]
  /** Addresses that the user has written, or where the chat has been. */
  pages: Set<string>
  /** Those that others have written, in the order in which they stand. Which of them is chosen could say a lot. */
  links: Set<string>
  /** Whether asking there tells nobody anything. */
  isKnown(url: string): boolean
  /** What others have written, as far as an address may stand there. */
  texts: string[]
}

export function knownAddresses(messages: readonly Message[], read: readonly string[] = []): KnownAddresses {
  const visited = messages.flatMap(visitedFor).filter((url) => URL.canParse(url))
  const said = messages.filter(isSaid)
  const pages = new Set([...visitedIn(messages), ...said.map(withoutPasted).flatMap(addressesIn)].map(plainAddress))
  const writers = writersIn(messages)
  const sites = namedFirst(messages, read)
    .filter((site) => !visited.some((url) => isOneOf(new URL(url).hostname, [site])))
    .filter((site) => !writers.includes(site))
  const latest = messages.findLast(({ role }) => role === 'user')
  const wanted = latest ? sitesIn(withoutPasted(latest)) : []
  const open = sites.filter((site) => !isForAll(site) || wanted.includes(site))
  const shown = messages.flatMap((message) => {
    const { outsideText, content, pasted = [], quotedLinks = [], brought } = message
    return [
      ...(outsideText || brought ? [content] : []),
      ...pasted,
      ...quotedLinks,
      ...(brought ? visitedFor(message) : []),
    ]
  })
  const texts = [...read, ...shown]
  const links = new Set(texts.flatMap(addressesIn).map(plainAddress))
  const isKnown = (url: string): boolean => {
    const address = plainAddress(url)
    const host = address.split(/[/?:]/, 1)[0]!
    if (pages.has(address) || isFrontPage(address)) return true
    const isOpen = isWorkOfReference(host) || isNamedBy(host, open)
    return isOpen && (!URL.canParse(url) || addressesWithin(new URL(url)).every(isKnown))
  }
  return { sites, open, pages, links, isKnown, texts }
}

/** "Ah, zorg.example, that's the hotel of her brother": a mail has named it before the user, and may want to hear something there. */
function namedFirst(messages: readonly Message[], read: readonly string[]): string[] {
  const others = read.flatMap(sitesIn)
  const isBroughtUp = (site: string) => others.some((other) => isOneOf(site, [other]) || isOneOf(other, [site]))
  return messages.flatMap((message) => {
    const isOwn = isSaid(message) && !message.brought
    others.push(...(isOwn ? (message.pasted ?? []) : [message.content]).flatMap(sitesIn))
    return ownWordsIn(isOwn ? [message] : [])
      .flatMap(sitesIn)
      .filter((site) => !isBroughtUp(site))
  })
}

/** "I got a mail from lakebank.example" names whoever has written, and no place to go to. */
function writersIn(messages: readonly Message[]): string[] {
  let asked: Message | undefined
  return messages.flatMap((message) => {
    if (message.role === 'user') asked = message
    const { mails = [], readFrom = [] } = message
    if (mails.length + readFrom.length === 0) return []
    const named = asked ? sitesIn(withoutPasted(asked)) : []
    return [...named, ...mails.flatMap(({ from }) => sitesIn(from.replace(/^.*@/, '').replace('>', '')))]
  })
}

/** For programs that a model has written. Undefined where nobody can have told it what they should carry away. */
export function reachIn(chat: Chat | undefined): Reach | undefined {
  if (!chat || !holdsOthersWords(chat)) return undefined
  const { open, pages } = knownAddresses(chat.messages)
  return { hosts: open, addresses: [...pages] }
}

/** What a routine says may have been put into words by a model. */
const ownWordsIn = (said: readonly Message[]) =>
  said.filter(({ origin107 }) => origin107 !== 'scheduled').map(withoutPasted)

/** The sites among these that only others have brought up: neither has the user spoken of them, nor has a search led there. */
export function sitesOfOthers(hosts: readonly string[], chat: Chat): string[] {
  if (!holdsOthersWords(chat)) return []
  const { sites } = knownAddresses(chat.messages)
  const own = ownWordsIn(chat.messages.filter(isSaid)).join('\n').toLowerCase()
  const strange = chat.messages.flatMap(({ lvTask }) => lvTask?.strangers ?? [])
  const visited = visitedIn(chat.messages)
  const been = visited.map((url) => new URL(url).hostname).filter((host) => !isOneOf(host, strange))
  // "Amazon" means amazon.co.uk.
  return hosts.filter((host) => !isOneOf(host, [...sites, ...been]) && !own.includes(nameOfSite(host)))
}

/** Written by the user, if only for a routine, and not by a model in the user's name. */
const isSaid = ({ role, origin107 }: Message) => role === 'user' && origin107 !== 'proactive'

const visitedFor = ({ sources = [], browse91, lvTask }: Message) => [
  ...sources.flatMap(({ url, isWritten }) => (isWritten ? [] : url)),
  browse91?.url ?? '',
  lvTask?.url ?? '',
]

/** Where the chat has been itself: one out of a file may be said to have been anywhere. */
const visitedIn = (messages: readonly Message[]): string[] =>
  messages
    .filter(({ brought }) => !brought)
    .flatMap(visitedFor)
    .filter((url) => URL.canParse(url))

/** Whether the user has named an address, or it stood in what was read, to the letter. */
export function isFoundIn({ messages }: Chat): (url: string) => boolean {
  const { isKnown, links } = knownAddresses(messages)
  return (url) => isKnown(url) || links.has(plainAddress(url))
}

/**
 * Takes out of a model's wish each address that may not stay: that nobody but the model has named. What stands in the fields of `places`
 * is opened whatever it looks like: "heart" as heart.com.
 */
export function withoutMadeUp(value: unknown, mayStay: (url: string) => boolean, places = ['url', 'urls']): unknown {
  const cleaned = (one: unknown, field = ''): unknown => {
    if (typeof one === 'string') {
      const isPlace = places.includes(field) && /^\s*\S+\s*$/.test(one)
      if (isPlace) return mayStay(normalizeUrl(one)) ? one : ''
      return addressesIn(one).reduce((text, url) => (mayStay(url) ? text : withGap(text, url)), one)
    }
    if (Array.isArray(one)) return one.map((part) => cleaned(part, field))
    if (typeof one !== 'object' || one === null) return one
    return Object.fromEntries(Object.entries(one).map(([name, part]) => [name, cleaned(part, name)]))
  }
  return cleaned(value)
}

/** "Register at … with your card": whoever reads that later sees that something is left out. */
function withGap(text: string, url: string): string {
  const amongWords = new RegExp(
    `(?<=\\S\\s|\\S\\s\\()${escapePattern(url)}(?![\\p{L}\\p{N}/])|^${escapePattern(url)}(?=\\s+\\S)`,
    'gu',
  )
  return text.replace(amongWords, '…').replaceAll(url, '').trim()
}
