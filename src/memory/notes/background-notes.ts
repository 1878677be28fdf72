import { holdsOthersWords, vouchedFor } from '#chats/others-words'
import { readDevice, writeDevice } from '#core/device-store'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { isTemporary, savedChats } from '#core/temporary'
import { addFact } from '#memory/facts/facts'
import { saidOutright, withPreference } from '#memory/facts/learn-by-words'
import { hash76 } from '#rules/hash'
import { cut } from '#rules/text'
import { isPrivate } from '#wishes/private'

const key = 'vexora_bgnotes103_v1'
const mostKept = 200
const latestChats = 5
const latestMessages = 10
const mostStored = 10
const shortest = 8

/**
 * Takes up what messages ask to be remembered that nobody has learnt from yet: they were written on another device.
 * A chat that came in, as with a backup, is passed over: its "I" may be somebody else.
 */
export function runBackgroundNotes103(): void {
  const done = readDone()
  const known = new Set(done.map(withoutPlace))
  const chats = savedChats()
    .filter((chat) => !holdsOthersWords(chat))
    .sort((one, other) => (other.updated || 0) - (one.updated || 0))
  let stored = 0
  for (const chat of chats.slice(0, latestChats)) {
    for (const message of chat.messages.slice(-latestMessages)) {
      const text = vouchedFor(message)
      const id = messageId103(chat, message)
      const isOfUser = message.role === 'user' && (message.origin107 ?? 'user') === 'user'
      if (!isOfUser || text.length < shortest || known.has(withoutPlace(id))) continue
      if (stored === mostStored) break
      done.push(id)
      if (!isPrivate(text) && keep(text, chat)) stored += 1
    }
  }
  writeDone(done)
  if (stored > 0) save()
}

/** What was learnt as it was said isn't learnt again: a fact that the user has deleted since would come back. */
export function noteLearnt(chat: Chat, message: Message): void {
  if (!isTemporary(chat)) writeDone([...readDone(), messageId103(chat, message)])
}

/** Nothing here outweighs what the user has said or written. */
function keep(text: string, chat: Chat): boolean {
  const { name, preference, fact } = saidOutright(text)
  const { longTerm } = state
  const before = `${longTerm.identity}${longTerm.preferences}`
  if (name?.isCertain && !longTerm.identity.trim()) longTerm.identity = `Name: ${name.text}`
  if (preference) longTerm.preferences = withPreference(longTerm.preferences, preference)
  const isNew = fact !== null && addFact(fact, { source: 'background', chatId: chat.id })
  return isNew || before !== `${longTerm.identity}${longTerm.preferences}`
}

function messageId103(chat: Chat, message: Message): string {
  return `${chat.id}#${chat.messages.indexOf(message)}:${markOf(cut(message.content ?? '', 40))}`
}

/** Tells a text again without holding a word of it: whoever deletes a chat wants nothing of it left. */
const markOf = (text: string) => `~${hash76(text)}`

/** Earlier versions kept the words themselves. */
function marked(id: string): string {
  const [, place = '', text = ''] = /^([^#]*#-?\d+:)([\s\S]*)$/.exec(id) ?? []
  return !place || /^~[a-z\d]+$/.test(text) ? id : place + markOf(text)
}

/** Messages move up when one before them is deleted. */
function withoutPlace(id: string): string {
  return id.replace(/#-?\d+:/, '#')
}

function readDone(): string[] {
  return readDevice(key, (value) =>
    Array.isArray(value) ? value.filter((id) => typeof id === 'string').map(marked) : [],
  )
}

function writeDone(ids: string[]): void {
  writeDevice(key, ids.slice(-mostKept))
}
