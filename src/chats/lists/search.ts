import { messageKey } from '#chats/message'
import { nextQuietTurn } from '#core/next-turn'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { savedChats } from '#core/temporary'
import {
  holdsWords,
  isSearchable103,
  messageText103,
  type SearchWord,
  searchForm,
  searchWords,
  vocabulary,
} from '#rules/language/words'

/** Something that was found: a chat by its title, or one message. */
export interface Hit {
  chat: Chat
  /** Empty for a title. */
  messageId: string
  time: number
  /** What the message says; absent when the title was found. The excerpt is cut only for those that are shown. */
  text?: string
}

export interface Hits {
  titles: Hit[]
  /** The newest ones alone, as many as are shown. */
  messages: Hit[]
  messageCount: number
  /** What these chats hold is still to be counted. It is older than the messages above. */
  uncounted: Chat[]
}

export const mostShown = 30

let query = ''
let hits: Hits = { titles: [], messages: [], messageCount: 0, uncounted: [] }

/** What is searched for; empty when no search is on. */
export function chatSearch(): string {
  return query
}

/** As of the last letter that was typed. */
export function chatHits(): Hits {
  return hits
}

/** In messages, for each letter: what is shown is found first, and with more of them `countHits` goes on. */
const mostAtOnce = 2000

export function setChatSearch(text: string): void {
  query = text.trim().toLowerCase()
  hits = findHits(query, mostAtOnce)
}

/** In milliseconds: how long it may hold up the page. */
const slice = 4

/** True once all are counted, and false where something else is searched for by then. */
export async function countHits(counted: Hits): Promise<boolean> {
  const words = searchWords(query)
  while (counted.uncounted.length > 0) {
    await nextQuietTurn()
    if (hits !== counted) return false
    for (const end = performance.now() + slice; counted.uncounted.length > 0 && performance.now() < end; )
      counted.messageCount += holding(counted.uncounted.pop()!, words).length
  }
  return true
}

/** The lists follow each letter that is typed, wherever it stands in a title. */
export function titleHolds(chat: Chat): boolean {
  return !query || (chat.title || 'New Chat').toLowerCase().includes(query)
}

/** Every chat that lasts is searched, the archived ones too. Both lists are newest first. */
export function findHits(text: string, atOnce: number = Number.POSITIVE_INFINITY): Hits {
  const words = searchWords(text)
  const { titles, others } = byTitle(words)
  const found: Hits = { titles, messages: [], messageCount: 0, uncounted: [] }
  const { messages } = found
  const isOlder = (time: number) => messages.length === mostShown && time <= messages.at(-1)!.time
  const chats = others.map((chat) => ({ chat, time: timeOf(chat, chat.messages.at(-1)) })).sort(newestFirst)
  let looked = 0
  for (const [place, { chat, time }] of chats.entries()) {
    if (looked > atOnce && isOlder(time)) {
      found.uncounted = chats.slice(place).map(({ chat }) => chat)
      break
    }
    looked += chat.messages.length
    const held = holding(chat, words)
    found.messageCount += held.length
    // The newest first, so that a long chat is left at once when none of its messages is new enough.
    for (const form of backwards(held)) {
      const hit = hitOf(chat, form)
      if (isOlder(hit.time)) break
      const place = messages.findLastIndex((other) => other.time >= hit.time) + 1
      messages.splice(place, 0, hit)
      messages.length = Math.min(messages.length, mostShown)
    }
  }
  return found
}

/** Each chat once, by its title or by the newest message: a few rows need no more. */
export function findChats(text: string): { titles: Hit[]; latest: Hit[] } {
  const words = searchWords(text)
  const { titles, others } = byTitle(words)
  const latest = others.flatMap((chat) => {
    // Whoever wants no more needn't wait until the older ones are looked through.
    const newest = formsOf(chat, words).findLast((one) => holdsWords(one.form, words) && isInView(one))
    return newest ? hitOf(chat, newest) : []
  })
  return { titles, latest: latest.sort(newestFirst) }
}

/** Those whose title holds the words, the newest first, and those in which they may have been said. */
function byTitle(words: readonly SearchWord[]): { titles: Hit[]; others: Chat[] } {
  const found: { titles: Hit[]; others: Chat[] } = { titles: [], others: [] }
  if (words.length === 0) return found
  for (const chat of savedChats()) {
    if (holdsWords(searchForm(chat.title ?? ''), words))
      found.titles.push({ chat, messageId: '', time: chat.updated || 0 })
    else found.others.push(chat)
  }
  found.titles.sort(newestFirst)
  return found
}

const isInView = ({ message }: Form) => isSearchable103(message)

const hitOf = (chat: Chat, { message, text }: Form): Hit => ({
  ...{ chat, text, messageId: messageKey(message) },
  time: timeOf(chat, message),
})

const timeOf = (chat: Chat, message?: Message) => message?.ts || chat.updated || 0

/** The system's own chat is found by a part of its name. */
export function mainChatMatches(chat: Chat | undefined): boolean {
  if (!query) return true
  if (!chat) return false
  const words = searchWords(query)
  return (
    (chat.title || 'Main chat').toLowerCase().includes(query) ||
    formsOf(chat, words).some(({ form }) => holdsWords(form, words))
  )
}

/** The messages of one chat that hold every word, oldest first. */
export function findInChat103(chat: Chat, words: readonly SearchWord[]): Message[] {
  return formsOf(chat, words).flatMap(({ message, form }) =>
    holdsWords(form, words) && isSearchable103(message) ? message : [],
  )
}

/** Gets ready while the user turns to the search field, a little at a time. */
export function prepareSearch(chats: Chat[] = Object.values(state.chats)): void {
  const end = performance.now() + 10
  while (chats.length > 0 && performance.now() < end) {
    const forms = formsOf(chats.pop()!)
    forms.words ??= vocabulary(forms.map(({ form }) => form))
  }
  if (chats.length > 0) setTimeout(() => prepareSearch(chats))
}

function* backwards<Member>(list: readonly Member[]): Generator<Member> {
  for (let place = list.length - 1; place >= 0; place -= 1) yield list[place]!
}

/** With each letter that is added, only what held the text before can still hold it. */
function holding(chat: Chat, words: readonly SearchWord[]): Form[] {
  const forms = formsOf(chat, words)
  const isMore = forms.held && narrows(words, forms.held.words)
  const before = isMore ? forms.held! : { words: [], forms }
  const changed = words.filter(({ text, as }, place) => {
    const former = before.words[place]
    return former?.text !== text || former.as !== as
  })
  const found = changed.length > 0 ? before.forms.filter(({ form }) => holdsWords(form, changed)) : before.forms
  forms.held = { words, forms: found }
  return found.filter(isInView)
}

function narrows(words: readonly SearchWord[], before: readonly SearchWord[]): boolean {
  return before.every(({ text, as }, place) => {
    const now = words[place]
    if (as === 'word' || !now) return now?.text === text && now.as === as
    return now.text.startsWith(text) && (now.as === 'part') === (as === 'part')
  })
}

interface Form {
  message: Message
  /** Told apart from what it says now without reading it. */
  content: unknown
  text: string
  form: string
}

/** Once it is known which words they hold, chats without the wanted ones need no reading. */
type Forms = Form[] & { words?: string | undefined; held?: Held | undefined }

/** Those that held the words when they were last looked for. */
interface Held {
  words: readonly SearchWord[]
  forms: Form[]
}

const known = new WeakMap<Chat, Forms>()

/** Kept for each message as long as it says the same, so that a keystroke only looks words up. */
function formsOf(chat: Chat, wanted: readonly SearchWord[] = []): Forms {
  const forms: Forms = known.get(chat) ?? []
  known.set(chat, forms)
  const { messages } = chat
  if (forms.length !== messages.length) forms.held = undefined
  forms.length = messages.length
  for (let place = 0; place < messages.length; place++) {
    const message = messages[place]!
    const { content } = message
    const before = forms[place]
    if (before?.message === message && before.content === content) continue
    const text = messageText103(message)
    forms[place] = { message, content, text, form: searchForm(text) }
    forms.words = undefined
    forms.held = undefined
  }
  const { words } = forms
  return words !== undefined && wanted.length > 0 && !holdsWords(words, wanted) ? [] : forms
}

function newestFirst(a: { time: number }, b: { time: number }): number {
  return b.time - a.time
}
