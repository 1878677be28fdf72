import { knownAddresses } from '#chats/known-addresses'
import { holdsOthersWords, withoutPasted } from '#chats/others-words'
import { isPrivateTalk } from '#chats/private-talk'
import { keptFor } from '#memory/records-for-question'
import { actsWhenOpened, speaksOfLink } from '#rules/pages/acting-links'
import { extractUrls } from '#rules/pages/urls'
import { plainAddress, type Reach } from '#rules/safety/reach'
import type { AnsweringTurn } from '#talk/turn-record'
import { findPersonalData, type Span } from '#tools/guard/personal-data'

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

/** `read` is what the model had before it from outside when it made the call. */
export function reachOf(turn: AnsweringTurn, read: string): TurnReach {
  const { chat, toolContext, fileContext, answer, text } = turn
  if (!read && !holdsOthersWords(chat)) return free
  const { sites, pages, links, isKnown } = knownAddresses(
    [...chat.messages, answer],
    [toolContext, fileContext, ...keptFor(text)],
  )
  const isPrivate = isPrivateTalk(chat)
  const most = isPrivate ? mostLinks.private : mostLinks.usual
  turn.followed ??= []
  const { followed } = turn

  const mayAct = speaksOfLink(withoutPasted({ content: text, pasted: turn.message?.pasted }))
  const inOrder = [...links]
  /** One after the other, as they stand, they say nothing. */
  const isNext = (address: string) => followed.includes(inOrder[inOrder.indexOf(address) - 1] ?? '')
  const mayRead = (url: string) => {
    const address = plainAddress(url)
    if (isKnown(url) || followed.includes(address)) return true
    // Whoever only asks what a mail wants must not have confirmed it by that.
    if (!links.has(address) || (!mayAct && actsWhenOpened(url))) return false
    const isOfSite = (other: string) => siteOf(other) === siteOf(address)
    if (!isNext(address) && followed.filter((other) => isOfSite(other) && !isNext(other)).length >= most) return false
    followed.push(address)
    return true
  }
  return {
    mayRead,
    maySearch(words) {
      if (!extractUrls(words).every(mayRead)) return false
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

/** "a.b.example/x" belongs to "b.example". */
const siteOf = (address: string) => address.split(/[/?]/, 1)[0]!.split('.').slice(-2).join('.')
