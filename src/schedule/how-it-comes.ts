import { state } from '#core/state'
import { begs } from '#rules/asks/politeness'
import { wholeTime } from '#rules/asks/reminder-asks'
import { escapePattern } from '#rules/phrases'
import { saying, sayingOf, signsOf } from '#wishes/patterns'

/** Where and how a reminder is to come. It stands beside the thing in a message, and is no part of it. */
export interface HowItComes {
  /** It is read aloud. */
  aloud?: true
  /** What the user calls the chat. */
  chat?: string
}

const loudly = sayingOf('loudly')
/** "…, and read it out loud", "… und lies es mir vor", "…, spoken please" */
const behind = new RegExp(
  `(?:${sayingOf('andReadIt')}|${signsOf('andReadIt')}|,\\s*(?:${sayingOf('loudly', 'spoken')}))(?:,? ${begs})?(?=[.!]*$)`,
  'iu',
)
const ahead = new RegExp(`^(?:${loudly})(?=[\\s,])`, 'iu')
/** "Say it out loud when it's time for my pills": the reminder itself, and not what it is for */
const sayIt = new RegExp(`^(?:${sayingOf('sayIt')})(?=[\\s,])`, 'iu')
/** "Set a spoken reminder for six" */
const spokenOne = saying('spokenReminder')
export const asksAloud = (clause: string): boolean => sayIt.test(clause.trim()) || spokenOne.test(clause)

const last = new RegExp(`\\s(?:${loudly})[.!]*$`, 'iu')
/** "Tomorrow at nine out loud to call Ann" */
const within = new RegExp(`\\s(?:${loudly})(?=\\s(?:${sayingOf('toDo')})\\s)`, 'iu')
/** "Read the story aloud" is the thing itself. */
const isSpoken = saying('speaks')

const aChat = sayingOf('chat')
const isInChat = saying('chat')

/** "In the chat Garden", "in my Garden chat", "im Garden-Chat" */
const inChatCalled = (title: string) =>
  new RegExp(
    `(?:^|,?\\s)(?:${sayingOf('inMy')})(?:(?:${aChat})(?: (?:${sayingOf('called')}))? ["“„«]?(${title})["”“»]?|["“„«]?(${title})["”“»]?[\\s-](?:${aChat}))(?![\\p{L}\\p{N}])`,
    'iu',
  )

/** "…, in the chat Holiday": there may be a “Holiday plans”, or none, and then the user is asked. */
const inSomeChat = new RegExp(
  `,\\s*(?:${sayingOf('inMy')})(?:${aChat}) (?:(?:${sayingOf('called')}) )?["“„«]?([^\\s,.!?"“”„«»][^,.!?"“”„«»]{1,58})["”“»]?(?=[.!]*$)`,
  'iu',
)
const isTitle = /^[\p{Lu}\p{Script=Han}]/u

/** "Ask in the Garden chat about the keys" is the thing itself: only at the edge, behind the time, or before "and read it aloud", it tells where. */
const isBeside = ({ 0: { length }, 2: named, index }: RegExpExecArray, what: string): boolean =>
  !named ||
  index === 0 ||
  wholeTime(what.slice(0, index).trim()) !== null ||
  (!isDoneThere.test(what.slice(0, index)) && !/[\p{L}\p{N}]/u.test(what.slice(index + length).replace(behind, '')))

/** "To post in the Garden chat" */
const isDoneThere = new RegExp(`(?<!\\p{L})(?:${sayingOf('doneThere')})$`, 'iu')
const speaksThere = saying('doneThere')

/** What is said of a reminder, without how it is to come. */
export function howItComes(what: string): { rest: string; how: HowItComes } {
  // There may be thousands of chats, and hardly any message names one.
  const chats = isInChat.test(what) ? Object.values(state.chats) : []
  const titles = chats.flatMap(({ title }) => title?.trim() || [])
  const named = titles
    .sort((one, other) => other.length - one.length)
    .map((title) => inChatCalled(escapePattern(title)).exec(what))
    .find((place) => place && isBeside(place, what))
  const some = named || !isInChat.test(what) ? null : inSomeChat.exec(what)
  // "Post the photos, in the chat Family" is done there, wherever that is.
  const isPlace = some && isTitle.test(some[1]!) && !speaksThere.test(what.slice(0, some.index))
  const chat = named ?? (isPlace ? some : null)
  const placed = chat ? `${what.slice(0, chat.index)}${what.slice(chat.index + chat[0].length)}` : what
  const found =
    behind.exec(placed) ??
    ahead.exec(placed) ??
    (isSpoken.test(placed) ? null : (within.exec(placed) ?? last.exec(placed)))
  const rest = found ? `${placed.slice(0, found.index)}${placed.slice(found.index + found[0].length)}` : placed
  return {
    rest: rest.trim(),
    how: { ...(found && { aloud: true as const }), ...(chat && { chat: (chat[1] ?? chat[2])! }) },
  }
}
