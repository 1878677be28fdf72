import { stretches } from '#rules/answers/fences'
import { anyOf } from '#rules/phrases'

/**
 * Models and services also send texts that are no answer. These tests read only what came back; where one looks at the
 * user's own message, it is to tell an answer about an error from the error itself.
 */

const errorWords = anyOf(
  `rate limit, rate-limit, rate limited, rate-limited, too many requests, quota exceeded, quota reached,
  insufficient quota, invalid key, invalid api key, unauthorized, unauthorised, authentication failed,
  authentication error, service unavailable, temporarily unavailable, overloaded, try again later, limit reached,
  limit exceeded, reached the limit`,
  'i',
)
const errorStart = /^(?:sorry|unfortunately|i'm|i am|you've|you have|error|rate|quota|limit|too many|service)/i

/** A service failed, or a model declined, and either looks like an answer. `asked` is the user's own message. */
export function isProviderErrorRefusal81(reply: string, asked: string): boolean {
  const text = reply.trim()
  return (isErrorText(text, asked) && !asksAboutErrors(asked)) || isTaskRefusal(text, asked)
}

function isErrorText(text: string, asked: string): boolean {
  const start = text.slice(0, 300)
  // The number alone may be the result of a sum.
  const hasError = errorWords.test(start) || (/\b429\b/.test(start) && /error|http|status|too many/i.test(start))
  if (isNearErrors.test(asked)) return hasError && text.length < 80 && errorStart.test(text)
  return hasError && (text.length < 200 || (text.length < 600 && errorStart.test(text)))
}

function asksAboutErrors(message: string): boolean {
  return errorWords.test(message) || /\b[45]\d\d\b/.test(message)
}

/** "Explain rate limiting", "What is overloading?" */
const isNearErrors =
  /\b(?:errors?|limit\w*|quotas?|overload\w*|unavailab\w*|unauthori[sz]\w*|authenticat\w*|https?|status)\b/i

const declining =
  /^(?:i (?:can(?:not| not|'t)|am (?:unable|not able) to|won't|will not)|sorry,? i (?:can(?:not| not|'t)|am (?:unable|not able) to)|unfortunately,? i can(?:not| not|'t))/i
const decliningATask = new RegExp(
  `${declining.source} (?:\\w+ )?(?:create|write|generate|produce|provide|assist|help|translate)\\b`,
  'i',
)
/** "Write a letter of refusal", "Translate: no puedo" */
const asksForWords = anyOf(
  `write, draft, translate, complete, continue, reword, rephrase, say, sentence, email, letter, reply, text, story, poem,
  song, apology, decline`,
  'i',
)
const taskWords = anyOf(
  'create, make, build, write, generate, produce, provide, give, send, download, zip, code, file, answer, help',
  'i',
)

/** A model will not do what it was asked for. "I cannot come on Friday" may be the very letter. */
export function isTaskRefusal(reply: string, asked: string = ''): boolean {
  const text = reply.trim()
  if (asksForWords.test(asked)) return decliningATask.test(text)
  return declining.test(text) && taskWords.test(text.slice(0, 200))
}

// At the very beginning the app itself says so, where no model has answered.
const plumbing =
  /\[TOOL (?:RESULTS|ERROR)|(?<!^\*\*)Live results for:|Provider returned internal data|\{\s*"query"\s*:|(["'])engine\1\s*:/

/** The app's own workings came back: what a prompt says of tools, or a search as the machine writes it. */
export function isPlumbingReply(reply: string): boolean {
  return stretches(reply).some(({ fenced, text }) => !fenced && plumbing.test(text.replace(inlineCode, '')))
}

const inlineCode = /`[^`\n]+`/g

const greeting = /^(?:hi|hello|hey|greetings|good (?:morning|afternoon|evening))\b/i
const introduction = /\b(?:i'm|im|i am) (?:vexora|vexo ai)\b|your personal (?:ai )?(?:assistant|agent)/i
const helpOffer = new RegExp(
  [
    "how can i help|how can i assist|how may i help|what can i do for you|i'?m ready to help|here to help",
    "ready to help|ready to assist|let me know what you'?d like help with|let me know how i can help",
    "let me know what you need|feel free to let me know|what you'?d like me to help with|\\bi can help\\b",
  ].join('|'),
  'i',
)
const offerToItsEnd = new RegExp(`(?:${helpOffer.source})[^.!?]*`, 'gi')
const opener =
  /^(?:hi|hello|hey|greetings|good morning|good afternoon|good evening|understood|got it|sure|okay|ok|alright|certainly|of course)[.!,:]?\s*/i

/** Nothing but a greeting, an introduction or an offer of help. */
export function isGreetingReply(reply: string): boolean {
  const text = reply.trim()
  if (text.length > 240) return false
  const greets = greeting.test(text)
  const offers = helpOffer.test(text)
  if (introduction.test(text)) return greets || offers
  return offers && (greets || /anything else/i.test(text) || isOfferAlone(text))
}

function isOfferAlone(text: string): boolean {
  if (text.length > 120 || text.includes('```')) return false
  return !/[a-z0-9]/i.test(text.replace(offerToItsEnd, '').replace(opener, ''))
}

const smallTalk =
  /^(?:hi|hello|hey|yo|hiya|good morning|good afternoon|good evening|who are you|introduce yourself)[!.\s]*$/i

/** To these an offer of help, an introduction or a greeting is the answer. */
const thanks = /^[^?]{0,60}$/
const wantsGreeting =
  /\b(?:greet\w*|who are you|what are you|what can you do|how can you help|introduce yourself|are you there)\b/i

/** The message wants something, so that a greeting is no answer to it. */
export function isSubstantiveAsk(message: string, hasFiles: boolean): boolean {
  const text = message.trim()
  const isThanks = /\b(?:thanks|thank you|thx)\b/i.test(text) && thanks.test(text)
  return hasFiles || (text.length >= 16 && !smallTalk.test(text) && !isThanks && !wantsGreeting.test(text))
}
