import { messageKey } from '#chats/message'
import { keptOf } from '#chats/others-words'
import type { Chat, FactSource, Message } from '#core/records'
import { isInflected } from '#rules/language/titles'
import { isSearchable103, messageText103, searchForm, searchWords } from '#rules/language/words'
import { cut } from '#rules/text'
import { isFiller, says } from '#wishes/said'

export const MAX_LIST103 = 50
export const MAX_READ103 = 10
export const MAX_EXCERPT103 = 500
export const MAX_SNIPPET103 = 300

export type Chats = Readonly<Record<string, Chat>>

export interface ChatRow {
  id: string
  title: string
  messages: number
  updated: number
  pinned: boolean
  archived: boolean
}

export interface Excerpt {
  role: string
  text: string
  at: number
  /** It came with a chat that somebody else may have had. */
  isShared?: true
}

/** What matches nothing or several chats is for the user to settle, never for the model to guess. */
export interface Unresolved {
  error: 'not-found' | 'ambiguous'
  matches: string[]
}

export type Resolution = { id: string; chat: Chat; error?: undefined } | Unresolved
export type ChatExcerpts = { chatId: string; title: string; excerpts: Excerpt[]; error?: undefined } | Unresolved

export interface MemoryQuery {
  query: string
  facts: readonly string[]
  factMeta: Readonly<Record<string, FactSource>>
  chats: Chats
  scope?: string
  currentChatId: string | null
}

interface Found extends Excerpt {
  msgId: string
  /** What the user was answered: "What did you tell me about …?" asks for that, and the question has the words. */
  answer: string
}

export interface MemoryMatches {
  facts: { text: string; source: string; chat: string | null; hits: number }[]
  conversations: { chatId: string; title: string; excerpts: Found[] }[]
  noMatch: boolean
}

/** Among the words of a letter, "I" is whoever has written it. */
function withPastedNamed(text: string, { pasted = [], given = [] }: Message): string {
  const passages = keptOf([...pasted, ...given], text)
  const whole = passages.filter((one) => !passages.some((other) => other !== one && other.includes(one)))
  return whole.reduce((told, passage) => told.replaceAll(passage, () => `(pasted: ${passage})`), text)
}

/** As a model is told of it: in a chat that was brought in, the user may be anybody. */
const toldOf = (text: string, message: Message, { imported129 }: Chat): Pick<Excerpt, 'text' | 'isShared'> =>
  imported129 && message.brought ? { text, isShared: true } : { text: withPastedNamed(text, message) }

export function searchableMsg103(message: Message | null | undefined): Excerpt | null {
  const text = messageText103(message)
  if (!message || !isSearchable103(message) || !text.trim()) return null
  return { role: message.role || 'assistant', text, at: message.ts || 0 }
}

/** Titles and counts, never a word of what was said. */
export function listChats103(chats: Chats): ChatRow[] {
  return Object.values(chats)
    .map((chat) => ({
      id: chat.id,
      title: titleOf(chat),
      messages: chat.messages.length,
      updated: chat.updated || 0,
      pinned: Boolean(chat.pinned),
      archived: Boolean(chat.archived),
    }))
    .sort((one, other) => other.updated - one.updated)
    .slice(0, MAX_LIST103)
}

/** An id wins over titles, and a whole title over the beginning of one. */
export function resolveChat103(chats: Chats, reference: string): Resolution {
  const wanted = reference.trim()
  if (Object.hasOwn(chats, wanted)) return { id: wanted, chat: chats[wanted]! }
  const name = wanted.toLowerCase()
  const starting = name ? Object.values(chats).filter((chat) => chat.title.toLowerCase().startsWith(name)) : []
  const exact = starting.filter((chat) => chat.title.toLowerCase() === name)
  const [chat, ...others] = exact.length > 0 ? exact : starting
  if (!chat) return { error: 'not-found', matches: [] }
  if (others.length === 0) return { id: chat.id, chat }
  return { error: 'ambiguous', matches: [chat, ...others].slice(0, 5).map(({ id }) => id) }
}

export function readChat103(chats: Chats, reference: string, options: { count?: unknown } = {}): ChatExcerpts {
  const found = resolveChat103(chats, reference)
  if (found.error) return found
  const count = Math.trunc(Math.min(20, Math.max(1, Number(options.count) || MAX_READ103)))
  const excerpts = found.chat.messages
    .flatMap((message) => {
      const excerpt = searchableMsg103(message)
      return excerpt ? { message, excerpt } : []
    })
    .slice(-count)
    .map(({ message, excerpt }) => ({
      ...excerpt,
      ...toldOf(shortened(excerpt.text, MAX_EXCERPT103), message, found.chat),
    }))
  return { chatId: found.id, title: titleOf(found.chat), excerpts }
}

/** Facts and conversations come apart, so that a remembered fact never passes for something said in a chat. */
export function memorySearch103({ query, facts, factMeta, chats, scope, currentChatId }: MemoryQuery): MemoryMatches {
  const words = query
    .toLowerCase()
    .split(/[\s,;:.!?]+/)
    .filter(Boolean)
  if (words.length === 0) return { facts: [], conversations: [], noMatch: true }
  const current = currentChatId === null ? undefined : chats[currentChatId]
  const searched = scope === 'all' ? Object.values(chats) : current ? [current] : []
  const matches = { facts: matchingFacts(words, facts, factMeta), conversations: matchingChats(words, searched) }
  return { ...matches, noMatch: matches.facts.length + matches.conversations.length === 0 }
}

function matchingFacts(words: string[], facts: readonly string[], factMeta: MemoryQuery['factMeta']) {
  const needed = words.length >= 4 ? 2 : 1
  return facts
    .map((text) => ({ text, hits: words.filter((word) => text.toLowerCase().includes(word)).length }))
    .filter(({ hits }) => hits >= needed)
    .sort((one, other) => other.hits - one.hits)
    .slice(0, 5)
    .map(({ text, hits }) => {
      const source = factMeta[text]
      return { text: cut(text, 200), source: source?.s || 'unknown', chat: source?.c || null, hits }
    })
}

/** The best of each chat. A word that hardly any message has tells most, and what the user has said comes first. */
function matchingChats(words: readonly string[], chats: readonly Chat[]): MemoryMatches['conversations'] {
  const telling = words.filter((word) => !isFiller(word))
  const wanted = telling.length > 0 ? telling : words
  const rows = rowsWith(wanted, chats)
  const rarity = new Map(wanted.map((word) => [word, 1 / rows.filter(({ held }) => held.includes(word)).length]))
  const weightOf = ({ held, excerpt }: Row) =>
    held.reduce((sum, word) => sum + rarity.get(word)!, excerpt.role === 'user' ? 0.01 : 0)
  const best = rows.toSorted((one, other) => weightOf(other) - weightOf(one) || other.excerpt.at - one.excerpt.at)
  const found = new Map<Chat, Row[]>()
  for (const row of best) {
    const rows = found.get(row.chat) ?? []
    if (rows.length < 3 && (rows.length > 0 || found.size < 5)) found.set(row.chat, [...rows, row])
  }
  return Array.from(found, ([chat, rows]) => ({
    chatId: chat.id,
    title: titleOf(chat),
    excerpts: rows.toSorted((one, other) => one.excerpt.at - other.excerpt.at).map((row) => excerptOf(row, rows)),
  }))
}

interface Row {
  chat: Chat
  message: Message
  excerpt: Excerpt
  /** The words that it has of those that are looked for. */
  held: string[]
}

/** The messages that have any of the words. Only where none has, a word that ends in one counts as well. */
function rowsWith(wanted: readonly string[], chats: readonly Chat[]): Row[] {
  const exact: Row[] = []
  const akin: Row[] = []
  for (const chat of chats) {
    for (const message of chat.messages) {
      const excerpt = searchableMsg103(message)
      const said = excerpt ? wordsIn(excerpt.text) : []
      for (const [rows, isMeant] of [[exact, isSameWord] as const, [akin, isKindOf] as const]) {
        const held = wanted.filter((word) => said.some((one) => isMeant(one, word)))
        if (excerpt && held.length > 0) rows.push({ chat, message, excerpt, held })
      }
    }
  }
  return exact.length > 0 ? exact : akin
}

function excerptOf({ chat, message, excerpt: { role, text, at }, held }: Row, shown: readonly Row[]): Found {
  const answer = answerTo(message, chat)
  const isShown = shown.some((row) => row.message === answer)
  return {
    role,
    ...toldOf(around(text, held[0]!), message, chat),
    at,
    msgId: messageKey(message),
    answer: isShown ? '' : shortened(searchableMsg103(answer)?.text ?? '', MAX_EXCERPT103),
  }
}

/** The next that was said, unless the user went on. */
function answerTo(message: Message, { messages }: Chat): Message | undefined {
  if (message.role !== 'user') return undefined
  const next = messages.slice(messages.indexOf(message) + 1).find((one) => searchableMsg103(one))
  return next?.role === 'assistant' ? next : undefined
}

/** "Boilers" speaks of the boiler. */
const isSameWord = (one: string, other: string) =>
  one === other || (other.length > 4 && one.slice(0, 5) === other.slice(0, 5))

/** "Apfelkuchen" is a "Kuchen", and a "flight" is no "light". "Contests" are no "tests" either, so it counts only where nothing else does. */
const isKindOf = (one: string, other: string) =>
  other.length > 4 && one.length > other.length + 2 && one.endsWith(other)

/** Whether its words tell of that: "leek" is of the "leeks", and "tea" is no part of a "Team". */
const tellsOf = (text: string, what: string, isSo: typeof isSameWord = isInflected): boolean =>
  searchWords(what).every(({ text: word, as }) =>
    as === 'part' ? searchForm(text).includes(word) : wordsIn(text).some((one) => isSo(one, word)),
  )

/** "Lauchsuppe" is called a "Suppe". */
export const isCalledSo = ({ title }: Chat, what: string): boolean =>
  tellsOf(title, what, (one, other) => isInflected(one, other) || isKindOf(one, other))

export const speaksOf = ({ messages }: Chat, what: string): boolean =>
  messages.some((message) => tellsOf(searchableMsg103(message)?.text ?? '', what))

/** Whether "Apfelkuchen" was said there, for "Kuchen". */
export const speaksOfKind = ({ messages }: Chat, word: string): boolean =>
  messages.some((message) => wordsIn(searchableMsg103(message)?.text ?? '').some((one) => isKindOf(one, word)))

/** False where a word of it was said nowhere: whoever asks in another language finds only what has the same name in both. */
export function isSaidWhole(query: string, chats: Chats): boolean {
  // "Was habe ich dir über den Boiler erzählt?" asks for the boiler alone.
  const wanted = wordsIn(query).filter((word) => !isFiller(word) && !says(word, 'words', 'quotes', 'write'))
  const rows = rowsWith(wanted, Object.values(chats))
  return wanted.every((word) => rows.some(({ held }) => held.includes(word)))
}

/** A long message is shown from shortly before the word. */
function around(text: string, word: string): string {
  const at = text.toLowerCase().indexOf(word.slice(0, 5))
  const start = at < MAX_SNIPPET103 / 2 ? 0 : text.lastIndexOf(' ', at - MAX_SNIPPET103 / 3) + 1
  return `${start > 0 ? '…' : ''}${shortened(text.slice(start), MAX_SNIPPET103)}`
}

/** Vowel signs belong to their word: without them no word of Hindi would be found. */
function wordsIn(text: string): string[] {
  return text.toLowerCase().match(/[\p{L}\p{M}\p{N}]+/gu) ?? []
}

function titleOf(chat: Chat): string {
  return cut(chat.title || 'New chat', 80)
}

function shortened(text: string, limit: number): string {
  return text.length > limit ? `${cut(text, limit)}…` : text
}
