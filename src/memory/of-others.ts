import { holdsOthersWords, isSentence } from '#chats/others-words'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'

// "Remind me of that", said of a mail, keeps a stranger's words. A model that is told of them in another chat, weeks later, would
// take them for the user's own, and do there what the mail wants. So these records are known by how a model is told of them.

/** By how it is told of, what each record says. */
export type Told = ReadonlyMap<string, string>

const most = 1000
/** A file has brought them: what is there when it is first looked at is all of others. */
export const allThere = '*'

/** However it is quoted, cut into lines or begun large. */
const bare = (text: string): string => (text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []).join(' ')

/**
 * `isOfOthers` is asked for each line that wasn't there before. What it says is known as well: the user may give the record
 * another name, or copy it.
 */
export function noteOfOthers(before: Told, now: Told, isOfOthers: (line: string) => boolean): void {
  for (const [name, text] of now) {
    const known = before.get(name)?.split('\n') ?? []
    const lines = text.split('\n').filter((line) => !known.includes(line) && isOfOthers(line))
    if (lines.length > 0) keep([bare(name), ...beginningsOf(lines.slice(0, mostLines))])
  }
}
const mostLines = 10

/** What the user has pasted into a text that is told in other chats. */
export function notePasted(passages: readonly string[]): void {
  keep(beginningsOf(passages))
}

/** The first words are enough to know a text by. So many could order something. */
function beginningsOf(texts: readonly string[]): string[] {
  const beginnings = texts.map((text) => bare(text).split(' ').slice(0, 8))
  return beginnings.flatMap((words) => (words.length < leastWords ? [] : words.join(' ')))
}
const leastWords = 3

function keep(names: readonly string[]): void {
  const all = [...new Set([...state.keptOfOthers, ...names])]
  if (all.length === state.keptOfOthers.length) return
  state.keptOfOthers = all.slice(-most)
  save()
}

/** `now` is looked at only where a file has come in. */
export function known(now: () => Told): readonly string[] {
  if (state.keptOfOthers.includes(allThere)) {
    state.keptOfOthers = state.keptOfOthers.filter((name) => name !== allThere)
    keep(Array.from(now().keys(), bare))
  }
  return state.keptOfOthers
}

export const isOfOthers = (name: string): boolean => state.keptOfOthers.includes(bare(name))

/** Whether others may have written some of it: also where nobody has looked yet at what a file has brought. */
export const mayHoldOthers = (text: string): boolean =>
  state.keptOfOthers.includes(allThere) || holdsAny(text, state.keptOfOthers)

/** `names` are bare. */
function holdsAny(text: string, names: readonly string[]): boolean {
  if (names.length === 0) return false
  const words = ` ${bare(text)} `
  return names.some((name) => words.includes(` ${name} `))
}

/**
 * What was shown of the user's own records may hold a stranger's words: what was kept of a mail, and a text of several sentences, which may
 * have been brought from elsewhere. "- milk" and "Call the vet" order nothing by the next "ok".
 */
export function mayTellOfOthers(told: string, now: () => Told): boolean {
  // A title is often the beginning of the text.
  if (told.split(/\n|\s\/\s|(?<=[")]):\s/).some((line) => line.length > longestOwn || severalSentences.test(line)))
    return true
  if (state.keptOfOthers.length === 0) return false
  const names = known(now)
  const lines = Array.from(now()).flatMap(([name, says]) => (isOfOthers(name) ? says.split('\n').map(bare) : []))
  const telling = [...names, ...lines].filter((words) => words.includes(' '))
  return holdsAny(told, telling)
}
const longestOwn = 120
/** "Dr. Salas" and "1. Milk" are none. */
const severalSentences = /(?:\p{L}{3}|\d)["”»)]?[.!?]\s+\S+\s+\S+\s|[。！？]\p{L}{4}/u

/** An app may have its name from a page that was read for it. Of one whose chat is gone, nobody knows. */
function appsNamedByOthers(): string[] {
  const built = Object.values(state.chats).map((home) => ({ name: home.buildJob?.projectName ?? '', home }))
  const kept = state.jobShelf20.map(({ name, chatId }) => ({ name, home: state.chats[chatId ?? ''] }))
  return [...built, ...kept].flatMap(({ name, home }) =>
    isSentence(name, home ?? { messages: [] }) && (!home || holdsOthersWords(home)) ? bare(name) : [],
  )
}

/** Called with all that a model is about to read in this chat. */
export function noteReadOfOthers(chat: Chat, told: string, now: () => Told): void {
  if (chat.othersRead) return
  const names = [...(state.keptOfOthers.length > 0 ? known(now) : []), ...appsNamedByOthers()]
  if (holdsAny(told, names)) chat.othersRead = true
}
