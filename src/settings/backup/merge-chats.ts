import { MAIN_CHAT_ID78 } from '#chats/lists/main-chat'
import { settleRestored } from '#chats/sharing/settle-copy'
import { randomDigits } from '#core/ids'
import type { Chat, LongTerm } from '#core/records'
import type { State } from '#core/state'
import { readChats } from '#core/stored-forms'
import { categories } from '#memory/memory'
import { printOfApp, type ShelfRecord } from '#rules/builds/build-shelf'
import { isRecord, listOf, recordOf } from '#rules/record'
import { cut } from '#rules/text'
import { VOICE_LIBRARY76 } from '#voice/voices'

/** What a device can take from the file of another one. */
export const limits = {
  file: 50 * 1024 * 1024,
  messages: 5000,
  message: 200_000,
  chatId: 120,
  longTerm: 5000,
  facts: 60,
  terms: 20,
  term: 100,
}

const unsafe = ['__proto__', 'constructor', 'prototype']
const tones = ['balanced', 'concise', 'warm'] as const

type Known = Pick<State, 'chats' | 'longTerm' | 'facts' | 'factMeta72'>
type Online = Pick<State, 'chats' | 'jobShelf20' | 'ideas105'>

export interface Merged extends Known {
  preferences: Partial<State>
  added: number
  /** Those of the added chats that were here already. */
  copies: number
  /** Facts and long-term texts that were taken over. */
  memories: number
  /** Long-term texts that this device has written itself. */
  kept: number
  /** Facts that this device can't take over. */
  left: string[]
}

/** Whole chats alone: of a broken one nothing is taken. */
export function validChats(chats: Record<string, unknown>): Record<string, Chat> {
  const isValid = ([id, chat]: [string, unknown]) =>
    id.length > 0 &&
    id.length <= limits.chatId &&
    // Beside the chats lies there what paired devices tell each other.
    !id.startsWith('__') &&
    !unsafe.includes(id) &&
    isRecord(chat) &&
    !chat.deletedAt &&
    Array.isArray(chat.messages) &&
    chat.messages.length <= limits.messages &&
    chat.messages.every(isRecord)
  return readChats(structuredClone(Object.fromEntries(Object.entries(chats).filter(isValid)))) ?? {}
}

/**
 * Puts what a file brings beside what the device knows, and replaces none of it. Nothing is changed before the caller
 * takes the outcome over. `fileIds` says under which id an attached file now lies.
 */
export function mergeTransfer(
  file: Record<string, unknown>,
  chats: Record<string, Chat>,
  known: Known & Online,
  fileIds: ReadonlyMap<string, string>,
  newId: () => string,
): Merged {
  const merged: Merged = {
    chats: { ...known.chats },
    ...mergeMemory(recordOf(file.memory), known),
    preferences: readPreferences(recordOf(file.preferences)),
    added: 0,
    copies: 0,
  }
  const [online, names] = [ownersOnline(known, chats), new Map<unknown, string>()]
  for (const chat of Object.values(chats)) {
    renameApps(chat, online, names)
    const isHere = Object.hasOwn(merged.chats, chat.id)
    // In the main chat the app itself tells what it has to tell.
    const id = isHere || chat.id === MAIN_CHAT_ID78 ? newId() : chat.id
    const added = settleRestored({ ...chat, id, ephemeral: false, projectId: null })
    merged.chats[id] = added
    // That of another device is a chat like any other here, or no list would show it.
    delete added.mainChat78
    // With the chat they would end for what they were made for, too.
    if (added.shareLinks76) added.shareLinks76 = added.shareLinks76.filter((link) => !online.has(link.id))
    for (const message of chat.messages) {
      if (typeof message.content === 'string') message.content = cut(message.content, limits.message)
    }
    renameFiles(chat.messages, fileIds)
    merged.added += 1
    if (isHere) merged.copies += 1
  }
  return merged
}

/** The names of apps and links by which others see what is here already. */
function ownersOnline({ chats, jobShelf20, ideas105 }: Online, brought: Record<string, Chat>): ReadonlySet<unknown> {
  const ofChats = Object.values(chats).flatMap(({ buildJob, sharedLink76, shareLinks76 = [] }) => [
    buildJob?.jobId20,
    sharedLink76?.id,
    ...shareLinks76.map(({ id }) => id),
  ])
  // Whoever brings back a deleted chat gets its app back, too. Somebody else may have changed it meanwhile: then it is another one.
  const isOther = ({ id, fileBodies, print = fileBodies ? printOfApp(fileBodies) : '' }: ShelfRecord) =>
    print !== '' &&
    Object.values(brought).some((chat) => filesOfApp(id, chat).some((files) => printOfApp(files) !== print))
  const apps = jobShelf20
    .filter((app) => (app.chatId && Object.hasOwn(chats, app.chatId)) || isOther(app))
    .map(({ id }) => id)
  return new Set([...ofChats, ...apps, ...ideas105.list.map(({ shareId }) => shareId)].filter(Boolean))
}

/** In their newest version, as the chat has it now and as it was handed over last. */
function filesOfApp(id: string | null, { buildJob, messages }: Chat): unknown[] {
  const handed = messages.findLast(({ buildJobId20, delivered }) => buildJobId20 === id && delivered)
  return [buildJob?.jobId20 === id && buildJob?.files, handed?.delivered?.files].filter(Boolean)
}

/** What is changed in a chat that comes beside another one leaves the app of that one alone, also online. */
function renameApps(part: unknown, online: ReadonlySet<unknown>, names: Map<unknown, string>): void {
  if (typeof part !== 'object' || part === null) return
  for (const [name, value] of Object.entries(part)) {
    if (name !== 'jobId20' && name !== 'buildJobId20') renameApps(value, online, names)
    else if (online.has(value)) {
      if (!names.has(value)) names.set(value, `j${randomDigits(12)}`)
      Object.assign(part, { [name]: names.get(value) })
    }
  }
}

/** By these the messages name what lies in the file store: what was sent or made, also with a former version of them. */
const textNames: readonly string[] = ['attachmentId20', 'attachmentId', 'pdfStoreId76']

function renameFiles(part: unknown, ids: ReadonlyMap<string, string>): void {
  if (typeof part !== 'object' || part === null) return
  for (const [name, value] of Object.entries(part)) {
    if (typeof value !== 'string') renameFiles(value, ids)
    else if (name === 'originalId' || textNames.includes(name)) Object.assign(part, { [name]: ids.get(value) ?? value })
  }
}

export function textsNamedIn(part: unknown): string[] {
  if (typeof part !== 'object' || part === null) return []
  return Object.entries(part).flatMap(([name, value]) =>
    typeof value === 'string' ? (value && textNames.includes(name) ? [value] : []) : textsNamedIn(value),
  )
}

/** Those that don't stand here already, word for word: a file may be taken twice, or come home. */
export function newTalks(chats: Record<string, Chat>, here: Record<string, Chat>): Record<string, Chat> {
  const all = Object.values(here)
  return Object.fromEntries(Object.entries(chats).filter(([, chat]) => !all.some((one) => isSameTalk(one, chat))))
}

function isSameTalk(one: Chat, other: Chat): boolean {
  if (one.created !== other.created || one.messages.length !== other.messages.length) return false
  return one.messages.every(({ role, ts, content }, place) => {
    const said = other.messages[place]!
    return said.role === role && said.ts === ts && cut(said.content ?? '', limits.message) === content
  })
}

/** The entries by which a message refers to attached files. */
export function filesOf(message: object): Record<string, unknown>[] {
  const { files, fileManifest20 } = message as Record<string, unknown>
  return [...listOf(files), ...listOf(fileManifest20)].filter(isRecord)
}

export function fileIdOf({ attachmentId20, attachmentId }: Record<string, unknown>): string {
  return String(attachmentId20 || attachmentId || '')
}

function mergeMemory(memory: Record<string, unknown>, known: Known) {
  const longTerm: LongTerm = { ...known.longTerm }
  const facts = [...known.facts]
  const factMeta72 = Object.assign(Object.create(null), known.factMeta72)
  let [memories, kept] = [0, 0]
  const brought = recordOf(memory.longTerm)
  for (const name of categories) {
    const text = brought[name]
    if (typeof text !== 'string' || !text.trim()) continue
    if (longTerm[name].trim()) kept += 1
    else {
      longTerm[name] = cut(text, limits.longTerm)
      memories += 1
    }
  }
  const sources = recordOf(memory.factMeta72 ?? memory.factMeta)
  const left: string[] = []
  for (const fact of new Set(listOf(memory.facts))) {
    if (typeof fact !== 'string' || !fact.trim() || unsafe.includes(fact) || facts.includes(fact)) continue
    if (fact.length < 8 || fact.length > 200 || facts.length >= limits.facts) {
      left.push(fact)
      continue
    }
    facts.push(fact)
    if (Object.hasOwn(sources, fact) && isRecord(sources[fact])) factMeta72[fact] = sources[fact]
    memories += 1
  }
  return { longTerm, facts, factMeta72, memories, kept, left }
}

function readPreferences({ voice76, tone, translationLanguage76, translationGlossary76 }: Record<string, unknown>) {
  const preferences: Partial<State> = {}
  if (typeof voice76 === 'string' && VOICE_LIBRARY76.some(({ id }) => id === voice76)) preferences.voice76 = voice76
  const known = tones.find((one) => one === tone)
  if (known) preferences.tone20 = known
  if (typeof translationLanguage76 === 'string' && /^[a-z]{2}$/i.test(translationLanguage76)) {
    preferences.translationLanguage76 = translationLanguage76.toLowerCase()
  }
  const terms = listOf(translationGlossary76).filter(isRecord).flatMap(readTerm).slice(0, limits.terms)
  if (terms.length > 0) preferences.translationGlossary76 = terms
  return preferences
}

function readTerm({ source, translated }: Record<string, unknown>): State['translationGlossary76'] {
  const isTerm = (text: unknown): text is string =>
    typeof text === 'string' && text.trim() !== '' && text.trim().length <= limits.term
  return isTerm(source) && isTerm(translated) ? [{ source: source.trim(), translated: translated.trim() }] : []
}
