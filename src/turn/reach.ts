import { holdsOthersWords } from '#chats/others-words'
import { isPrivateTalk } from '#chats/private-talk'
import type { Message } from '#core/records'
import { extractUrls } from '#rules/pages/urls'
import { isOneOf, plainAddress, type Reach, sitesIn } from '#rules/safety/reach'
import type { AnsweringTurn } from '#talk/context'

/** Where a model may go by itself in this turn. */
export interface TurnReach {
  mayRead(url: string): boolean
  reachFor(command: string): Reach | undefined
}

/**
 * Links in what was read are followed, but few of one site for one message: by which of many it follows, a model could
 * spell out what it knows.
 */
const mostLinks = { usual: 3, private: 1 }

/** `read` is what the model had before it from outside when it made the call. */
export function reachOf(turn: AnsweringTurn, read: string): TurnReach {
  const { chat, toolContext, fileContext, answer, beside } = turn
  if (!read && !holdsOthersWords(chat)) return { mayRead: () => true, reachFor: () => undefined }
  const messages = [...chat.messages, answer]
  const pages = [...messages.flatMap(pagesOf), beside?.url ?? ''].filter((url) => URL.canParse(url))
  const said = messages.filter(isSaid).map(ownWords)
  const known = new Set([...pages, ...said.flatMap(extractUrls)].map(plainAddress))
  // A site whose words the model has read could tell it what to bring along.
  const hosts = said.flatMap(sitesIn).filter((site) => !pages.some((page) => isOneOf(new URL(page).hostname, [site])))
  const shown = messages.flatMap(({ outsideText, content, pasted = [] }) => [outsideText ? content : '', ...pasted])
  const links = new Set([toolContext, fileContext, ...shown].flatMap(extractUrls).map(plainAddress))
  const most = isPrivateTalk(chat) ? mostLinks.private : mostLinks.usual
  turn.followed ??= []
  const { followed } = turn

  const mayRead = (url: string) => {
    const address = plainAddress(url)
    const site = siteOf(address)
    if (known.has(address) || followed.includes(address) || isOneOf(address.split(/[/?:]/, 1)[0]!, hosts)) return true
    if (!links.has(address) || followed.filter((other) => siteOf(other) === site).length >= most) return false
    followed.push(address)
    return true
  }
  return {
    mayRead,
    reachFor(command) {
      const wanted = [...links].filter((address) => command.includes(address) && mayRead(`https://${address}`))
      return { hosts, addresses: [...known, ...wanted] }
    },
  }
}

/** Written by the user, if only for a routine, and not by a model in the user's name. */
const isSaid = ({ role, origin107 }: Message) => role === 'user' && origin107 !== 'proactive'

/** What was pasted among them may be a stranger's. */
const ownWords = ({ content, pasted = [] }: Message) => pasted.reduce((text, part) => text.replace(part, ' '), content)

const pagesOf = ({ sources = [], browse91, lvTask }: Message) => [
  ...sources.flatMap(({ url, isWritten }) => (isWritten ? [] : url)),
  browse91?.url ?? '',
  lvTask?.url ?? '',
]

/** "a.b.example/x" belongs to "b.example". */
const siteOf = (address: string) => address.split(/[/?]/, 1)[0]!.split('.').slice(-2).join('.')
