import type { Chat } from '#core/records'
import { openChat, session, state } from '#core/state'
import { save } from '#core/storage'
import { addFact } from '#memory/facts'
import { ownWords, plain } from '#memory/words'
import { anyOf } from '#rules/phrases'
import { redactSecrets } from '#rules/redact'

/** What a message says outright about its writer. */
export interface SaidOutright {
  /** The name, and whether the words before it name people only: "I am" is followed by moods and plans as well. */
  name: { text: string; isCertain: boolean } | null
  preference: string | null
  fact: string | null
}

/** Takes a name, a preference and a leading "remember …" from a message, without asking a model. */
export function maybeLearn(text: string, chat: Chat | null = openChat(), mayName = true): void {
  if (isTemporary(chat)) return
  const { name: found, preference, fact } = saidOutright(text)
  const name = mayName ? found : null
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
/** "Do you remember that I like tea?" is none; "Could you remember …?" is. */
const leadToPreference =
  /((?:can|could|will|would) you (?:please )?)?(?<!\b(?:do|did|don't|didn't) you (?:still )?)remember that i (prefer|like|want|hate|need)\s+(.+)/i
const leadToFact = /^(?:please\s+)?remember\b[\s,]*(?:that\s+|this\s*:\s*|:\s*)?(.{0,200})/i
/** A task, a preference, a question ("Remember the Alamo?"), something said before, an order for this chat, or nothing. */
const noFact =
  /^(?:to\s|i\s+(?:prefer|like|want|hate|need)\b|(?:what|when|where|who|why|how|me|this|it|you(?:'re|\s+are))(?!\w)|.{0,2}$)|\?\s*$/i

export function saidOutright(message: string): SaidOutright {
  const text = plain(message)
  const own = ownWords(message)
  const [, request, verb, said = ''] = leadToPreference.exec(own) ?? []
  // "I want to …" is a plan, and nothing to tell every model for good.
  const isPlan = /^(?:want|need)$/i.test(verb ?? '') && /^to\s/i.test(said)
  const rest = isPlan || (said.includes('?') && !request) ? '' : said.split('?')[0]!
  const fact = leadToFact.exec(text)?.[1]?.trim()
  return {
    name: nameIn(own),
    // Without its verb, what the user hates would read like what the user wants.
    preference: rest.trim() ? `${verb!.toLowerCase() === 'hate' ? 'hates ' : ''}${rest.trim()}` : null,
    // A fact goes to every model that it is recalled for, which is no place for a password.
    fact: fact && !noFact.test(fact) && redactSecrets(fact) === fact ? fact : null,
  }
}

/** What may stand before "I'm Ann" for it to be an introduction: "Pretend I'm Napoleon" is none. */
const greeting =
  /^(?:(?:hi|hello|hey|good (?:morning|afternoon|evening|day)|greetings|there|vexora|and|well|so|oh)\W+)*$/i
/** "If my name is Karen, …" names nobody, and "they call me crazy" neither. */
const supposed = /(?<!\w)(?:if|pretend|imagine|suppose|supposing|assume|say|says|said)\W+(?:that\W+)?$/i
const mayCall = /(?:^|[.,;:!?\n–—-]\s{0,3}|(?<!\w)(?:please|just|you can|you may|and|but|so|that)\s+)$/i

function nameIn(message: string): SaidOutright['name'] {
  const found = leadToName.exec(message)
  const [, lead = '', capture = ''] = found ?? []
  if (!found || !isNameShaped20(capture) || noName.test(capture)) return null
  const before = message.slice(0, found.index)
  const name = trimmed(capture)
  if (/^i(?: am|'m)$/i.test(lead)) {
    return greeting.test(before) && !isPeople.test(name) ? { text: name, isCertain: false } : null
  }
  const isMeant = /^call/i.test(lead) ? mayCall.test(before) : !supposed.test(before)
  return isMeant ? { text: name, isCertain: true } : null
}

/** They follow "call me" and "my name is" as often as a name does. */
const noName = new RegExp(
  `^${
    anyOf(
      `a, an, the, not, no, back, maybe, when, whenever, if, as, asap, soon, again, anytime, that, this, what, whatever,
      crazy, stupid, old, old-fashioned, paranoid, lazy, weird, wrong, misspelled, misspelt, missing, banned, taken, hard,
      too, very, spelled, spelt, pronounced`,
    ).source
  }`,
  'i',
)
/** "I'm French" and "I'm Vegan" are written like "I'm Frank". */
const isPeople = anyOf(
  `african, american, arab, argentinian, asian, australian, austrian, belgian, black, brazilian, british, buddhist,
  canadian, catholic, chilean, chinese, colombian, croatian, cuban, czech, danish, dutch, egyptian, english, ethiopian,
  european, finnish, french, german, ghanaian, greek, hindu, hungarian, indian, indonesian, iranian, irish, israeli,
  italian, jamaican, japanese, jewish, kenyan, korean, latina, latino, mexican, moroccan, muslim, nigerian, norwegian,
  pakistani, peruvian, polish, portuguese, protestant, romanian, russian, scottish, serbian, spanish, swedish, swiss,
  tanzanian, thai, turkish, ugandan, ukrainian, vietnamese, welsh, vegan, vegetarian, gay, lesbian, bisexual, trans,
  pregnant, diabetic, autistic, single, married, divorced, widowed, retired, unemployed, done, lost, back, ready, fine`,
  'i',
)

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
  if (!identity.trim())
    return isCertain || text.split(/\s+/).every((word) => /^\p{Lu}(?!\p{Lu}+$)/u.test(word)) ? piece : identity
  if (!isCertain) return identity
  return namePiece.test(identity) ? identity.replace(namePiece, () => piece) : `${piece}; ${identity}`
}
