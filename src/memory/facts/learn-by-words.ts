import { isAnswer } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { openChat, state } from '#core/state'
import { save } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { holdsSecret, isOpenThing, ownWords, plain } from '#memory/facts/compare-facts'
import { addFact } from '#memory/facts/facts'
import { type Name, nameIn, withName } from '#memory/facts/name-of-user'
import { withoutPoliteness } from '#rules/asks/politeness'
import { namesOfData } from '#tools/guard/vital-data'
import { clausesOf } from '#wishes/clauses'
import { sayingOf } from '#wishes/patterns'
import { isToldAsOrder } from '#wishes/told'

/** What a message says outright about its writer. */
export interface SaidOutright {
  name: Name | null
  preference: string | null
  fact: string | null
}

/** Takes a name, a preference and a leading "remember …" from a message, without asking a model. */
export function maybeLearn(text: string, chat: Chat | null = openChat()): void {
  if (isTemporary(chat)) return
  const { name, preference, fact } = saidOutright(text)
  const { longTerm } = state
  if (name) longTerm.identity = withName(longTerm.identity, name)
  if (preference) longTerm.preferences = withPreference(longTerm.preferences, preference)
  // "The delivery dates", of an answer, says none of them. Where nothing was told yet, "the boiler leaks" is all there is.
  const isTold = fact !== null && !(nameAlone.test(fact) && chat?.messages.some(isAnswer))
  const isNew = isTold && addFact(fact, { source: 'user', chatId: chat?.id ?? null })
  if (name || preference || isNew) save()
}

const nameAlone = /^(?:the [\p{L}-]+(?:['’]s)?|[\p{L}-]+['’]s) [\p{L}-]+[\s.!]*$/iu

/** "Do you remember that I like tea?" and "Don't remember …" are none; "Could you remember …?" is. */
const leadToPreference =
  /((?:can|could|will|would) you (?:please )?)?(?<!\b(?:do|did|don't|didn't) you (?:still )?)(?<!\b(?:don't|do not|never|not) )remember that i (prefer|like|want|hate|need)\s+(.+)/i
/** "Notier dir, dass …" and "Apunta que …" order a note. */
const leadsToFact = [
  /^(?:please\s+)?remember\b[\s,]*(?:that\s+|this\s*:\s*|:\s*)?(.{0,200})/i,
  /^(?:bitte\s+)?merke? dir\b[\s,]*(?:bitte\b[\s,]*)?(?:dass\s+|:\s*)(.{0,200})/i,
  /^(?:por favor,?\s+)?(?:recuerda|no olvides)\s*(?:que\s+|:\s*)(.{0,200})/i,
]
/**
 * A task, a preference, a question ("Remember the Alamo?"), something said before or pasted below, an order for this chat, "the number" without
 * the number, "the one for adults", or nothing.
 */
const noFact =
  /^(?:(?:for|the|these|those|my|your|his|her|its|our|their) (?:(?:phone|new|old|exact|full|mobile|home|e?mail) ){0,2}[\p{L}-]+[\s.!]*$|the (?:ones?|first|second|third|last|others?)(?!\w)|to\s|i\s+(?:prefer|like|want|hate|need)\b|(?:what|when|where|who|why|how|me|this|it|s?he|they|er|él|ella|you(?:'re|\s+are))(?!\w)|.{0,2}$)|[?:]\s*$/iu

/** "Remember my account", "Ann's number": they have said which, and nobody knows what it is. "Ann's vegan" tells something. */
export function isOnlyNamed(told: string): boolean {
  const [, name = ''] = named.exec(told.trim()) ?? []
  return Object.values(namesOfData).some((names) => names.test(name))
}
const named = new RegExp(
  `^(?:(?:${sayingOf('my')}|\\p{L}+['’]s)\\s(?:\\p{L}+(?:['’]s)?\\s)?|我的)(\\p{L}+)[.!。]?$`,
  'iu',
)

export function saidOutright(message: string): SaidOutright {
  const text = withoutOrders(plain(message))
  const own = withoutOrders(ownWords(message))
  const [, request, verb, said = ''] = leadToPreference.exec(own) ?? []
  // "I want to …" is a plan, and nothing to tell every model for good.
  const isPlan = /^(?:want|need)$/i.test(verb ?? '') && /^to\s/i.test(said)
  const rest = isPlan || (said.includes('?') && !request) ? '' : said.split('?')[0]!
  const fact = withoutPoliteness(leadsToFact.map((lead) => lead.exec(text)?.[1]?.trim()).find(Boolean) ?? '')
  return {
    name: nameIn(message),
    // Without its verb, what the user hates would read like what the user wants.
    preference:
      rest.trim() && !holdsSecret(rest) ? `${verb!.toLowerCase() === 'hate' ? 'hates ' : ''}${rest.trim()}` : null,
    // A fact goes to every model that it is recalled for, which is no place for a password.
    fact: fact && !noFact.test(fact) && !isOnlyNamed(fact) && !isOpenThing(fact) && !holdsSecret(fact) ? fact : null,
  }
}

/** "Remember that Ida can't have nuts, and remind me to bake her a cake": the second order tells nothing for good. */
function withoutOrders(text: string): string {
  if (!/remember|merk|recuerda|olvides/i.test(text)) return text
  const clauses = clausesOf(text)
  // "I like to read and write" is one thing.
  const order = clauses.findIndex((clause, at) => at > 0 && clause.split(' ').length > 2 && isToldAsOrder(clause))
  const last = clauses[order - 1]
  return last ? text.slice(0, text.indexOf(last) + last.length) : text
}

/** A message that is sent again says nothing new. */
export function withPreference(preferences: string, preference: string): string {
  const known = preferences ? preferences.split('; ') : []
  return known.includes(preference) ? preferences : [...known, preference].join('; ')
}

export function withoutPreference(preferences: string, preference: string): string {
  return preferences
    .split('; ')
    .filter((known) => known !== preference)
    .join('; ')
}
