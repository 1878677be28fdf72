import type { Chat } from '#core/records'
import { state } from '#core/state'
import { formerForQuestion85 } from '#memory/recall'
import { factTokens, plain, shared } from '#memory/words'
import { messageText103 } from '#rules/language/words'
import { anyOf } from '#rules/phrases'

type Conversation = Pick<Chat, 'messages'>

/** "Tell me what you know about Mars" asks for nothing that is stored. */
const aboutMe = new RegExp(
  [
    anyOf(
      `what do you know about me, what do you remember about me, what have you remembered about me, was weißt du über mich, was weisst du über mich,
      was weißt du alles über mich, was weißt du von mir, was hast du dir über mich gemerkt, was hast du über mich gespeichert, qué sabes de mí,
      qué sabes sobre mí, qué recuerdas de mí, que sais-tu de moi, que sais-tu sur moi, qu'est-ce que tu sais de moi, qu'est-ce que tu sais sur moi,
      cosa sai di me, o que você sabe sobre mim, o que sabes sobre mim`,
    ).source,
    '你(?:都)?(?:知道|记得)(?:关于)?我(?:的)?(?:什么|哪些)|关于我你(?:都)?知道什么|你对我(?:了解|知道)多少',
    `${
      anyOf("tell me what you know, tell me what you remember, what's in your memory, what is in your memory").source
    }(?=\\s+about\\s+me(?!\\w)|\\s*(?:[.,;:!?]|$))`,
  ].join('|'),
  'i',
)

/** Asks for everything that is stored about the user. */
export function knowAboutMe76(text: string): boolean {
  return aboutMe.test(plain(text))
}

const chats = /(?<!\w)(?:previous|earlier|prior|past|another|other)\s+(?:chat|conversation)s?(?!\w)/i
const memory = anyOf(
  `do you remember, did i tell, did i mention, did i say, what did i, stored in your memory, stored in my memory,
  in your memory, in my memory, in your notes, in my notes, what's my name, what is my name, secret name,
  secret middle name, middle name of`,
  'i',
)

/** Asks for something that was said before. */
export function memoryShape80(text: string): boolean {
  return [chats, memory, aboutMe].some((shape) => shape.test(plain(text)))
}

const forbidden = new RegExp(
  `${anyOf("do not, don't, dont, never").source}\\s+${
    anyOf(`search, browse, google, look it up, look this up, look that up, look them up, use the web, use the internet`)
      .source
  }`,
  'i',
)
const without = anyOf(
  `no search, no searching, no web search, no web searching, no online search, no online searching,
  without searching, without googling, without the web, without looking it up, without looking this up,
  without looking that up, from memory, from your memory, using memory, using your memory, from own knowledge,
  from your own knowledge, using own knowledge, using your own knowledge`,
  'i',
)
const sum = /[+*×÷=]|plus|minus|times|divided by|multiplied by/i
const changing = anyOf('price, news, latest, today, weather, rate, score', 'i')
const asks = /\?|^(?:what|who|which|when|where)(?!\w)/i
const current = anyOf('latest, today, current, news, price, weather, score, now', 'i')

/** The answer is known, forbidden to look for, or stands in the chat: nothing has to be searched for. */
export function noRetrieval81(message: string, chat: Conversation | null): boolean {
  const text = plain(message)
  if (forbidden.test(text) || without.test(text) || memoryShape80(text)) return true
  if (text.length <= 90 && /\d/.test(text) && sum.test(text) && !changing.test(text)) return true
  return asks.test(text) && !current.test(text) && wasDiscussed(text, chat)
}

const noResearch = anyOf(
  `do not search, do not browse, do not use the web, don't search, dont search, no web search, without searching,
  without the web`,
  'i',
)

export function researchBypass80(text: string): boolean {
  return memoryShape80(text) || noResearch.test(plain(text))
}

/** "Which other chat apps are good?" and "Do you remember Titanic?" are no questions about the user. */
const ofUser = anyOf("i, i'm, i've, my, mine, me, we, us, our, secret", 'i')
/** "What did I do wrong?" wants a judgement of what stands in the chat. */
const judged = anyOf('right, wrong, correct, correctly, properly, miss, break, forget, deserve', 'i')
/** A question of nothing but these, such as "What did I just say?", is about the chat itself. */
const asking = new Set(['did', 'remember', 'tell', 'mention', 'ask', 'asked', 'first', 'last', 'before', 'earlier'])

const asksForOne = /\?|^(?:what|who|which)(?!\w)|(?<!\w)what (?:was|is) the name(?!\w)/i

/**
 * True when a question about something said before has its answer nowhere the app can see: not among the facts that
 * the turn recalled, not in the long-term memory, not among former values, not in the chat.
 */
export function memoryUnknown80(question: string, chat: Conversation | null, recalled: readonly string[]): boolean {
  const text = plain(question)
  if (!text || text.length > 400 || !memoryShape80(text) || !asksForOne.test(text) || recalled.length > 0) return false
  if (!ofUser.test(text) || judged.test(text)) return false
  const asked = factTokens(text)
  const telling = [...asked].filter((word) => !asking.has(word))
  if (telling.length === 0 || (telling.length === 1 && hasToldOfUser(chat))) return false
  const { identity, preferences, relationships, notes } = state.longTerm
  const known = factTokens([identity, preferences, relationships, notes].join(' '))
  if (shared(asked, known) >= (asked.size >= 3 ? 2 : 1)) return false
  return formerForQuestion85(text).length === 0 && !wasDiscussed(text, chat)
}

/** "I'm Ann" answers "What's my name?" without a word in common: whoever reads the chat can tell. */
function hasToldOfUser(chat: Conversation | null): boolean {
  const before = chat?.messages.slice(0, -1) ?? []
  return before.some((message) => message.role === 'user' && ofUser.test(plain(messageText103(message))))
}

/** Some message before the question itself speaks of the same thing. */
function wasDiscussed(question: string, chat: Conversation | null): boolean {
  const asked = factTokens(question)
  return chat?.messages.slice(0, -1).some((message) => shared(asked, factTokens(messageText103(message))) >= 2) ?? false
}
