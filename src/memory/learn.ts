import type { Chat } from '#core/records'
import { openChat, session, state } from '#core/state'
import { save } from '#core/storage'
import { addFact } from '#memory/facts'
import { plain } from '#memory/words'
import { anyOf } from '#rules/phrases'

/** What a message says outright about its writer. */
export interface SaidOutright {
  /** The name, and whether the words before it name people only: "I am" is followed by moods and plans as well. */
  name: { text: string; isCertain: boolean } | null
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
  const isNew = fact !== null && addFact(fact, { source: 'user', chatId: chat?.id ?? null })
  if (name || preference || isNew) save()
}

/** Nothing of a temporary chat is kept. A chat that answers in the background is judged by its own mark. */
export function isTemporary(chat: Chat | null): boolean {
  return chat ? chat.ephemeral : session.isTemporary
}

const leadToName = /(my name is|i am|i'm called|i'm|call me)\s+(\p{L}[\p{L}\p{M}\p{N}\t '-]{1,32})/iu
const leadToPreference = /remember that i (prefer|like|want|hate|need)\s+(.+)/i
const leadToFact = /^(?:please\s+)?remember\b[\s,]*(?:that\s+|this\s*:\s*|:\s*)?(.{0,200})/i
/** A task, a preference, or nothing. */
const noFact = /^(?:to\s|i\s+(?:prefer|like|want|hate|need)\b|.{0,2}$)/i

export function saidOutright(message: string): SaidOutright {
  const text = plain(message)
  const [, lead, capture = ''] = leadToName.exec(text) ?? []
  const [, verb, rest = ''] = leadToPreference.exec(text) ?? []
  const fact = leadToFact.exec(text)?.[1]?.trim()
  const name = isNameShaped20(capture) && { text: trimmed(capture), isCertain: !/^i(?: am|'m)$/i.test(lead!) }
  return {
    name: name || null,
    // Without its verb, what the user hates would read like what the user wants.
    preference: rest.trim() ? `${verb!.toLowerCase() === 'hate' ? 'hates ' : ''}${rest.trim()}` : null,
    fact: fact && !noFact.test(fact) ? fact : null,
  }
}

const joining = anyOf('to, with, for, at, on, in, of, from, about, and, but, so', 'i')
const whenOrWhere = anyOf('today, tomorrow, yesterday, tonight, now, later, here, there', 'i')

export function isNameShaped20(capture: string): boolean {
  const name = trimmed(capture)
  const words = name.split(/\s+/)
  if (!name || words.length > 3 || joining.test(name) || whenOrWhere.test(name)) return false
  return words.length === 1 || !words.some((word) => /ing$/i.test(word))
}

function trimmed(capture: string): string {
  return capture.trim().replace(/[.,!?]+$/, '')
}

/** A message that is sent again says nothing new. */
export function withPreference(preferences: string, preference: string): string {
  const known = preferences ? preferences.split('; ') : []
  return known.includes(preference) ? preferences : [...known, preference].join('; ')
}

const namePiece = /(?<=^|[;\n]\s*)name:[^;\n]*/i

/** The rest of the identity is what the user wrote there. */
function withName(identity: string, { text, isCertain }: NonNullable<SaidOutright['name']>): string {
  const piece = `Name: ${text}`
  if (!identity.trim()) return isCertain || text.split(/\s+/).every((word) => /^\p{Lu}/u.test(word)) ? piece : identity
  if (!isCertain) return identity
  return namePiece.test(identity) ? identity.replace(namePiece, () => piece) : `${piece}; ${identity}`
}
