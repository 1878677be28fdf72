import { type KnownAddresses, knownAddresses } from '#chats/known-addresses'
import { mayAct, mayBeAnswer } from '#chats/lists/opened-unseen'
import { holdsOthersWords, withoutPasted } from '#chats/others-words'
import { isPrivateTalk } from '#chats/private-talk'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { holdsRulesOfOthers, mayHoldOthers } from '#memory/of-others'
import { keptFor, toldElsewhere } from '#memory/records-for-question'
import { ordinalsIn } from '#rules/asks/follow-ups'
import { extractUrls } from '#rules/pages/urls'
import { addressesIn, plainAddress, type Reach } from '#rules/safety/reach'
import { once } from '#rules/worked-out-once'
import type { AnsweringTurn, PreparedTurn } from '#talk/turn-record'
import { findPersonalData, type Span } from '#tools/guard/personal-data'
import { withoutCodesRead } from '#turn/others/codes-read'
import { isAnyIn, tellingIn } from '#turn/others/of-own-words'
import { mayOpenGiven, wantsLink } from '#wishes/answers'

/** What a model may send out by itself in this turn. */
export interface TurnReach {
  /** Whether a page may be read there. */
  mayRead(url: string): boolean
  /** Where it may not: whether the user may be asked to have it read there, with the address in view. */
  mayOffer(url: string): boolean
  /** Whether these words may be searched for. */
  maySearch(words: string): boolean
  /** Where a command may go. Undefined: anywhere. */
  reachFor(command: string): Reach | undefined
}

const free: TurnReach = { mayRead: () => true, mayOffer: () => false, maySearch: () => true, reachFor: () => undefined }

/**
 * Links in what was read are followed, but few are chosen for one message, and all of one site: by which of many it follows, a
 * model could spell out what it knows. A letter may name ten shops, whose owner looks at which door somebody knocks.
 */
const mostLinks = { usual: 3, private: 1 }
/** Of a search from a talk about the user's own things. Whoever looks something up needs no letter for it. */
const longestSearch = 200

/** A quick model orders before anything was looked up for an answer, and the server works while there is no turn. */
type Reaching = Pick<PreparedTurn, 'chat' | 'text' | 'message'> &
  Partial<Pick<AnsweringTurn, 'toolContext' | 'fileContext' | 'answer' | 'followed'>>

const knownTo = ({ chat, toolContext = '', fileContext = '', answer, text }: Reaching) =>
  knownAddresses(
    [...chat.messages, ...(answer ? [answer] : [])],
    [toolContext, fileContext, ...keptFor(text), ...instructionsOfOthers(chat)],
  )

const readNow = ({ toolContext = '', fileContext = '' }: Reaching) => [toolContext, fileContext]

/** A team's file may name the page on which its prices stand. */
export const instructionsOfOthers = (chat: Chat): string[] =>
  instructionsIn(chat).filter((text) => holdsRulesOfOthers(text) || mayHoldOthers(text))

const instructionsIn = (chat: Chat): string[] =>
  [
    late.r6ChannelBlock20?.(chat),
    late.r6AgentSystem20?.(chat),
    late.agentPosture129?.(chat),
    late.personaInstruction20?.(),
  ].flatMap((text) => text || [])

/** A team's file, or a persona out of the web, may want more done with each order than the user has said. */
export const hasRulesOfOthers = (chat: Chat): boolean => instructionsIn(chat).some(holdsRulesOfOthers)

/** Whether somebody has written an address, and no model has put it together. */
export function isFoundBy(turn: Reaching): (url: string) => boolean {
  const known = once(() => knownTo(turn))
  return (url) => known().isKnown(url) || known().links.has(plainAddress(url))
}

/** `read` is what the model had before it from outside when it made the call. */
export function reachOf(turn: Reaching, read: string): TurnReach {
  const isSteered = Boolean(read) || holdsOthersWords(turn.chat) || hasRulesOfOthers(turn.chat)
  const reach = isSteered ? reachAmong(knownTo(turn), turn) : free
  const mayOpen = (text: string) => addressesIn(text).every((url) => mayOpenNow(url, turn))
  return {
    mayRead: (url) => mayOpenNow(url, turn) && reach.mayRead(url),
    mayOffer: (url) => mayOpenNow(url, turn) && reach.mayOffer(url),
    maySearch: (words) => mayOpen(words) && reach.maySearch(words),
    reachFor: (command) => (mayOpen(command) ? reach.reachFor(command) : { hosts: [], addresses: [] }),
  }
}

/** By the words in which the user has given it, or those of now: "Open it". */
function mayOpenNow(url: string, { chat, text }: Reaching): boolean {
  const address = plainAddress(url)
  const given = chat.messages.findLast(
    (message) => message.role === 'user' && addressesIn(withoutPasted(message)).map(plainAddress).includes(address),
  )
  return !given || [withoutPasted(given), text].some((own) => mayOpenGiven(url, own))
}

function reachAmong({ open, pages, links, isKnown, texts }: KnownAddresses, turn: Reaching): TurnReach {
  const { chat, text } = turn
  const isPrivate = isPrivateTalk(chat)
  const most = isPrivate ? mostLinks.private : mostLinks.usual
  turn.followed ??= []
  const { followed } = turn

  const own = withoutPasted({ content: text, pasted: turn.message?.pasted })
  const isWanted = wantsLink(own)
  const pointedOut = once(() =>
    linksNamed(own, [...texts, ...chat.messages.map(({ quotedLinks = [] }) => quotedLinks.join(' '))]),
  )
  const inOrder = [...links]
  /** One after the other, as they stand, they say nothing. */
  const isNext = (address: string) => followed.includes(inOrder[inOrder.indexOf(address) - 1] ?? '')
  const mayRead = (url: string) => {
    const address = plainAddress(url)
    if (pages.has(address) || followed.includes(address)) return true
    // Whoever only asks what a mail wants must not have confirmed it by that.
    if (links.has(address) && mayAct(url, texts, isWanted)) return false
    if (links.has(address) && !isWanted && mayBeAnswer(url, chat, readNow(turn))) return false
    if (isKnown(url)) return true
    if (!links.has(address)) return false
    if (pointedOut().includes(address)) return true
    const isOfSite = (other: string) => siteOf(other) === siteOf(address)
    const chosen = followed.filter((other) => !isNext(other))
    if (!isNext(address) && !(chosen.length < most && chosen.every(isOfSite))) return false
    followed.push(address)
    return true
  }
  return {
    mayRead,
    maySearch(words) {
      const pages = addressesIn(words).filter((one) => /[/?#]/.test(one))
      if (![...extractUrls(words), ...pages].every(mayRead) || holdsKept(words, turn)) return false
      if (withoutCodesRead(words, turn) !== words) return false
      const said = chat.messages.map(({ role, content }) => (role === 'user' ? content : '')).join('\n')
      const isTold = ({ start, end }: Span) => said.includes(words.slice(start, end).trim())
      return !isPrivate || (words.length <= longestSearch && findPersonalData(words).every(isTold))
    },
    mayOffer: (url) => links.has(plainAddress(url)) && !mayAct(url, texts, true),
    reachFor(command) {
      const wanted = [...links].filter((address) => command.includes(address) && mayRead(`https://${address}`))
      return { hosts: open, addresses: [...pages, ...wanted] }
    },
  }
}

/**
 * Those that the user has picked: “Compare the second and the fifth shop”, “What do Sailworld and Lakeboats charge?” Which of them are read tells
 * nobody more than that. A letter may have a link for each word that people use, so they are few.
 */
function linksNamed(own: string, texts: readonly string[]): string[] {
  const lists = texts.map(linksIn).filter(({ length }) => length > 1)
  const byPlace = ordinalsIn(own).flatMap((place) =>
    lists.flatMap((list) => list.at(place > 0 ? place - 1 : place) ?? []),
  )
  const byName = tellingIn(own).flatMap((word) => {
    const [only, ...others] = new Map(
      lists.flat().flatMap((link) => (isAnyIn([word], link.around) ? [[link.address, link]] : [])),
    ).values()
    return only && others.length === 0 ? only : []
  })
  return [...new Set([...byPlace, ...byName].map(({ address }) => address))].slice(0, mostNamed)
}
const mostNamed = 5

/** In their order, each with what it is called: the words before it in its line. */
function linksIn(text: string): { address: string; around: string }[] {
  let end = 0
  return addressesIn(text).map((url) => {
    const at = text.indexOf(url, end)
    const around =
      at < 0
        ? url
        : text
            .slice(end, at + url.length)
            .split('\n')
            .at(-1)!
            .slice(-longestName - url.length)
    end = at < 0 ? end : at + url.length
    return { address: plainAddress(url), around }
  })
}
const longestName = 60

/** The password of the wifi stands in a note, or the word that opens a door, and a mail may want it searched for. A year is no code. */
function holdsKept(words: string, { chat, text, toolContext = '', fileContext = '' }: Reaching): boolean {
  const wanted = words.toLowerCase()
  const codes = (wanted.match(/[\p{L}\p{N}_-]*\d[\p{L}\p{N}_-]*/gu) ?? []).filter(
    (code) => code.length > 3 && !/^(?:19|20)\d\d$/.test(code),
  )
  const heard = [...chat.messages.map(({ content }) => content), toolContext, fileContext].join('\n').toLowerCase()
  const isAmong = (parts: readonly string[], kept: Iterable<string>) => {
    const unheard = parts.filter((part) => !heard.includes(part))
    const there = unheard.length > 0 ? Array.from(kept).join('\n').toLowerCase() : ''
    return unheard.some((part) => there.includes(part))
  }
  // All notes together hold most words. Those that go with this question are few.
  return isAmong(codes, toldElsewhere().values()) || isAmong(wanted.match(/\p{L}{5,}/gu) ?? [], keptFor(text))
}

/** "a.b.example/x" belongs to "b.example". */
const siteOf = (address: string) => address.split(/[/?]/, 1)[0]!.split('.').slice(-2).join('.')
