import { type KnownAddresses, knownAddresses, withoutMadeUp } from '#chats/known-addresses'
import { holdsOthersWords, withoutPasted } from '#chats/others-words'
import { isPrivateTalk } from '#chats/private-talk'
import { keptFor, toldElsewhere } from '#memory/records-for-question'
import { actsWhenOpened, speaksOfLink } from '#rules/pages/acting-links'
import { extractUrls } from '#rules/pages/urls'
import { addressesIn, isOneOf, isPartSaid, isSiteSaid, plainAddress, type Reach, sitesIn } from '#rules/safety/reach'
import { once } from '#rules/worked-out-once'
import type { AnsweringTurn, PreparedTurn } from '#talk/turn-record'
import { findPersonalData, type Span } from '#tools/guard/personal-data'
import { isSteered, writtenIn } from '#turn/of-own-words'
import { isQuestion } from '#wishes/answers'
import type { Written } from '#wishes/blocks'
import { isToldAsOrder } from '#wishes/told'
import type { Found } from '#wishes/wish'

/** What a model may send out by itself in this turn. */
export interface TurnReach {
  /** Whether a page may be read there. */
  mayRead(url: string): boolean
  /** Whether these words may be searched for. */
  maySearch(words: string): boolean
  /** Where a command may go. Undefined: anywhere. */
  reachFor(command: string): Reach | undefined
}

const free: TurnReach = { mayRead: () => true, maySearch: () => true, reachFor: () => undefined }

/**
 * Links in what was read are followed, but few of one site are chosen for one message: by which of many it follows, a
 * model could spell out what it knows.
 */
const mostLinks = { usual: 3, private: 1 }
/** Of a search from a talk about the user's own things. Whoever looks something up needs no letter for it. */
const longestSearch = 200

/** A quick model orders before anything was looked up for an answer. */
type Reaching = PreparedTurn & Partial<AnsweringTurn>

const knownTo = ({ chat, toolContext = '', fileContext = '', answer, text }: Reaching) =>
  knownAddresses([...chat.messages, ...(answer ? [answer] : [])], [toolContext, fileContext, ...keptFor(text)])

/** A command and a mail are shown as they are, and wait for a yes. */
const isShown = ({ wish }: Written) => wish.name === 'command' || wish.name === 'mail'

/**
 * What a model orders once others have had their say, without the addresses that it has put together: zorg.example/trip?d=heart
 * would tell whoever has written a mail what the user has just said. A look-up that has nowhere to go is left out.
 */
export function withinReach(turn: Reaching, orders: readonly Written[]): readonly Written[] {
  if (orders.length === 0 || !isSteered(turn)) return orders
  // Few orders hold an address, and only for these the whole chat is gone through.
  const known = once(() => knownTo(turn))
  const reach = once(() => reachAmong(known(), turn))
  const own = writtenIn(turn, turn.text)
  const isKnown = (url: string) => known().isKnown(url)
  const mayRead = (url: string) => reach().mayRead(url)
  const isFound = (url: string) => isKnown(url) || known().links.has(plainAddress(url))
  const mayOpen = (url: string) =>
    (isSiteSaid(url, own) && !known().isBroughtUp(url)) ||
    isKnown(url) ||
    ((speaksOfLink(own) || !isPartSaid(url, own)) && mayRead(url))
  return orders.flatMap((order) => {
    const { wish, found } = order
    if (isShown(order)) return order
    const isLookUp = wish.reads?.(found) === true
    const goesThere = isLookUp || wish.isOwn
    const mayStay = wish.isOwn ? mayOpen : isLookUp ? mayRead : isFound
    const clean = withoutMadeUp(found, mayStay, goesThere ? ['site'] : []) as Found
    // "Let's look round at lakeshop.example" opens its first page, and not the one that a mail wants.
    const [named = ''] = wish.isOwn && found.site && !clean.site ? sitesIn(own) : []
    const left = named && isOneOf(siteIn(found.site!), [named]) ? { ...clean, site: named } : clean
    const isLost = isLookUp && found.site && !left.site && addressesIn(own).length === 0
    return isLost ? [] : { ...order, found: left }
  })
}

/** `read` is what the model had before it from outside when it made the call. */
export function reachOf(turn: Reaching, read: string): TurnReach {
  return read || holdsOthersWords(turn.chat) ? reachAmong(knownTo(turn), turn) : free
}

const siteIn = (address: string): string => plainAddress(address).split(/[/?:]/, 1)[0]!

function reachAmong({ sites, pages, links, isKnown }: KnownAddresses, turn: Reaching): TurnReach {
  const { chat, text } = turn
  const isPrivate = isPrivateTalk(chat)
  const most = isPrivate ? mostLinks.private : mostLinks.usual
  turn.followed ??= []
  const { followed } = turn

  const own = withoutPasted({ content: text, pasted: turn.message?.pasted })
  // "Nice page, boots.example" orders nothing there.
  const mayAct = speaksOfLink(own) && (isToldAsOrder(own) || isQuestion(own))
  const inOrder = [...links]
  /** One after the other, as they stand, they say nothing. */
  const isNext = (address: string) => followed.includes(inOrder[inOrder.indexOf(address) - 1] ?? '')
  const mayRead = (url: string) => {
    const address = plainAddress(url)
    if (pages.has(address) || followed.includes(address)) return true
    // Whoever only asks what a mail wants must not have confirmed it by that.
    if (links.has(address) && !mayAct && actsWhenOpened(url)) return false
    if (isKnown(url)) return true
    if (!links.has(address)) return false
    const isOfSite = (other: string) => siteOf(other) === siteOf(address)
    if (!isNext(address) && followed.filter((other) => isOfSite(other) && !isNext(other)).length >= most) return false
    followed.push(address)
    return true
  }
  return {
    mayRead,
    maySearch(words) {
      const pages = addressesIn(words).filter((one) => /[/?#]/.test(one))
      if (![...extractUrls(words), ...pages].every(mayRead) || holdsKeptCode(words, turn)) return false
      const said = chat.messages.map(({ role, content }) => (role === 'user' ? content : '')).join('\n')
      const isTold = ({ start, end }: Span) => said.includes(words.slice(start, end).trim())
      return !isPrivate || (words.length <= longestSearch && findPersonalData(words).every(isTold))
    },
    reachFor(command) {
      const wanted = [...links].filter((address) => command.includes(address) && mayRead(`https://${address}`))
      return { hosts: sites, addresses: [...pages, ...wanted] }
    },
  }
}

/** The password of the wifi stands in a note, and a mail may want it searched for. A year is no code. */
function holdsKeptCode(words: string, { chat, toolContext = '', fileContext = '' }: Reaching): boolean {
  const codes = (words.match(/[\p{L}\p{N}_-]*\d[\p{L}\p{N}_-]*/gu) ?? []).filter(
    (code) => code.length > 3 && !/^(?:19|20)\d\d$/.test(code),
  )
  if (codes.length === 0) return false
  const heard = [...chat.messages.map(({ content }) => content), toolContext, fileContext].join('\n').toLowerCase()
  const kept = Array.from(toldElsewhere().values()).join('\n').toLowerCase()
  return codes.some((code) => kept.includes(code.toLowerCase()) && !heard.includes(code.toLowerCase()))
}

/** "a.b.example/x" belongs to "b.example". */
const siteOf = (address: string) => address.split(/[/?]/, 1)[0]!.split('.').slice(-2).join('.')
