import { state } from '#core/state'
import { wholeTime } from '#rules/asks/reminder-asks'
import { escapePattern } from '#rules/phrases'

/** Where and how a reminder is to come. It stands beside the thing in a message, and is no part of it. */
export interface HowItComes {
  /** It is read aloud. */
  aloud?: true
  /** The name of a chat that is there. */
  chat?: string
}

const loud = 'out loud|aloud|laut|en voz alta|à voix haute|à haute voix|ad alta voce|em voz alta'
/** "…, and read it out loud", "… und lies es mir vor" */
const readIt = [
  `(?:,|,? and) (?:please )?(?:read|say|speak) (?:it|that|this) (?:out to me|out|to me|(?:to me )?(?:${loud}))`,
  `,? and (?:please )?(?:have|get) (?:it|that|this) (?:read|said|spoken)(?: out| to me)?(?: (?:${loud}))?`,
  `,? und (?:lass|lasse) (?:es|das|sie)(?: mir)?(?: laut)? vorlesen`,
  `(?:,|,? und) (?:bitte )?(?:lies|sag|sprich)(?: es| das| sie)?(?: mir)?(?: bitte)? (?:laut vor|laut|vor)`,
  '(?:,|,? und) (?:es |das )?(?:mir )?(?:bitte )?(?:laut )?vorlesen',
  `,? y (?:léemelo|léelo|dímelo|dilo)(?: (?:${loud}))?`,
  `,? et (?:lis|dis)-le(?:-moi)?(?: (?:${loud}))?`,
  `,? e (?:leggimelo|leggilo|dimmelo|dillo)(?: (?:${loud}))?`,
  `,? e (?:leia|lê|fala|fale|diga)(?: isso)? (?:${loud}|para mim)`,
  '[，,]?(?:并|然后|再)?(?:大声)?[读念](?:出来|给我听)',
].join('|')
const behind = new RegExp(
  `(?:${readIt}|,\\s*(?:(?:said|read|spoken) )?(?:${loud}|spoken|gesprochen))(?:,? (?:please|bitte))?(?=[.!]*$)`,
  'iu',
)
const ahead = new RegExp(`^(?:${loud})(?=[\\s,])`, 'iu')
/** "Say it out loud when it's time for my pills": the reminder itself, and not what it is for */
const sayIt = new RegExp(
  `^(?:please |bitte )?(?:(?:say|speak|read) (?:it|that|this)|(?:sag|lies|sprich) (?:es|das)(?: mir)?|dímelo|dilo|dis-le(?:-moi)?|dimmelo|dillo|diga(?:-me)?(?: isso)?) (?:${loud})(?=[\\s,])`,
  'iu',
)
/** "Set a spoken reminder for six" */
const spokenOne =
  /(?<!\p{L})(?:spoken reminder|voice reminder|gesprochene erinnerung|recordatorio (?:hablado|de voz)|rappel (?:vocal|parlé)|promemoria (?:vocale|parlato)|lembrete (?:falado|de voz))(?!\p{L})|语音提醒/iu
export const asksAloud = (clause: string): boolean => sayIt.test(clause.trim()) || spokenOne.test(clause)

const last = new RegExp(`\\s(?:${loud})[.!]*$`, 'iu')
/** "Tomorrow at nine out loud to call Ann" */
const within = new RegExp(`\\s(?:${loud})(?=\\s(?:to|about|an|ans|daran|de|que|di|da)\\s)`, 'iu')
/** "Read the story aloud" is the thing itself. */
const isSpoken =
  /(?<!\p{L})(?:read|say|sing|speak|practi[sc]e|recite|\p{L}*les(?:en|e|t)|sing\p{L}*|sag\p{L}*|sprech\p{L}*|üben|le(?:er|a|e)|cantar|lire|dire|chanter|leggere|cantare|ler)(?!\p{L})/iu

const aChat = 'chat|conversation|gespräch|unterhaltung|conversación|discussion|conversazione|conversa'
const inside =
  '(?:^|,?\\s)(?:and )?(?:in|into|im|in der|in den|in meine[mnr]|en|dans|nella|no|na) (?:the |my |el |le |la )?'
const isInChat = new RegExp(`(?<!\\p{L})(?:${aChat})(?!\\p{L})`, 'iu')

/** "In the chat Garden", "in my Garden chat", "im Garden-Chat" */
const inChatCalled = (title: string) =>
  new RegExp(
    `${inside}(?:(?:${aChat})(?: (?:called|named|namens))? ["“„«]?(${title})["”“»]?|["“„«]?(${title})["”“»]?[\\s-](?:${aChat}))(?![\\p{L}\\p{N}])`,
    'iu',
  )

/** "Ask in the Garden chat about the keys" is the thing itself: only at the edge, behind the time, or before "and read it aloud", it tells where. */
const isBeside = ({ 0: { length }, 2: named, index }: RegExpExecArray, what: string): boolean =>
  !named ||
  index === 0 ||
  wholeTime(what.slice(0, index).trim()) !== null ||
  (!isDoneThere.test(what.slice(0, index)) && !/[\p{L}\p{N}]/u.test(what.slice(index + length).replace(behind, '')))

/** "To post in the Garden chat" */
const isDoneThere =
  /(?<!\p{L})(?:post|write|ask|answer|reply|talk|look|schreib\p{L}*|antwort\p{L}*|frag\p{L}*|schau\p{L}*|escrib\p{L}*|pregunt\p{L}*|écri\p{L}*|répond\p{L}*|demand\p{L}*|scriv\p{L}*|chied\p{L}*|escrev\p{L}*|pergunt\p{L}*)$/iu

/** What is said of a reminder, without how it is to come. */
export function howItComes(what: string): { rest: string; how: HowItComes } {
  // There may be thousands of chats, and hardly any message names one.
  const chats = isInChat.test(what) ? Object.values(state.chats) : []
  const titles = chats.flatMap(({ title }) => title?.trim() || [])
  const chat = titles
    .sort((one, other) => other.length - one.length)
    .map((title) => inChatCalled(escapePattern(title)).exec(what))
    .find((place) => place && isBeside(place, what))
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
