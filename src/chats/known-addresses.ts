import { holdsOthersWords, withoutPasted } from '#chats/others-words'
import type { Chat, Message } from '#core/records'
import { urlsSaid } from '#rules/asks/address-said'
import { extractUrls } from '#rules/pages/urls'
import { isFrontPage, isOneOf, isStore, plainAddress, type Reach, sitesIn } from '#rules/safety/reach'

/** What a chat knows of the web. An address that is made up can carry words of the chat to whoever owns it. */
export interface KnownAddresses {
  /** Sites that the user has named, and whose own words nobody has read here: they can't have asked for anything. */
  sites: string[]
  /** Addresses that the user has written, or where the chat has been. */
  pages: Set<string>
  /** Those that others have written, in the order in which they stand. Which of them is chosen could say a lot. */
  links: Set<string>
  /** Whether asking there tells nobody anything. */
  isKnown(url: string): boolean
}

export function knownAddresses(messages: readonly Message[], read: readonly string[] = []): KnownAddresses {
  const visited = messages.flatMap(visitedFor).filter((url) => URL.canParse(url))
  const said = messages.filter(isSaid)
  const pages = new Set([...visited, ...said.map(withoutPasted).flatMap(urlsSaid)].map(plainAddress))
  const writers = writersIn(messages)
  const sites = ownWordsIn(said)
    .flatMap(sitesIn)
    .filter((site) => !visited.some((url) => isOneOf(new URL(url).hostname, [site])))
    .filter((site) => !writers.includes(site))
  const shown = messages.flatMap(({ outsideText, content, pasted = [], quotedLinks = [] }) => [
    ...(outsideText ? [content] : []),
    ...pasted,
    ...quotedLinks,
  ])
  const links = new Set([...read, ...shown].flatMap(extractUrls).map(plainAddress))
  const isKnown = (url: string) => {
    const address = plainAddress(url)
    const host = address.split(/[/?:]/, 1)[0]!
    return pages.has(address) || isFrontPage(address) || isStore(host) || isOneOf(host, sites)
  }
  return { sites, pages, links, isKnown }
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
  const { sites, pages } = knownAddresses(chat.messages)
  return { hosts: sites, addresses: [...pages] }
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
  const visited = chat.messages.flatMap(visitedFor).filter((url) => URL.canParse(url))
  const been = visited.map((url) => new URL(url).hostname).filter((host) => !isOneOf(host, strange))
  // "Amazon" means amazon.co.uk.
  const nameOf = (host: string) =>
    host
      .split('.')
      .slice(0, -1)
      .findLast((part) => part.length > 2) ?? host
  return hosts.filter((host) => !isOneOf(host, [...sites, ...been]) && !own.includes(nameOf(host.toLowerCase())))
}

/** Written by the user, if only for a routine, and not by a model in the user's name. */
const isSaid = ({ role, origin107 }: Message) => role === 'user' && origin107 !== 'proactive'

const visitedFor = ({ sources = [], browse91, lvTask }: Message) => [
  ...sources.flatMap(({ url, isWritten }) => (isWritten ? [] : url)),
  browse91?.url ?? '',
  lvTask?.url ?? '',
]

/** Takes out of a model's wish each address that nobody but the model has named. */
export function withoutMadeUp(value: unknown, { messages }: Chat): unknown {
  const { isKnown, links } = knownAddresses(messages)
  const mayStay = (url: string) => isKnown(url) || links.has(plainAddress(url))
  const cleaned = (one: unknown): unknown => {
    if (typeof one === 'string') {
      if (!/\s/.test(one) && sitesIn(one).length === 1 && !mayStay(one)) return ''
      return extractUrls(one).reduce((text, url) => (mayStay(url) ? text : text.replaceAll(url, '').trim()), one)
    }
    if (Array.isArray(one)) return one.map(cleaned)
    if (typeof one !== 'object' || one === null) return one
    return Object.fromEntries(Object.entries(one).map(([name, part]) => [name, cleaned(part)]))
  }
  return cleaned(value)
}
