import { cameFromOthers, holdsOthersWords, isSentence, vouchedFor, wordsOfUser } from '#chats/others-words'
import { broughtIn } from '#chats/writing/composer'
import { late } from '#core/late'
import { ofFile } from '#core/notes-and-goals-in-step'
import type { Chat, Message } from '#core/records'
import { runningGenerations } from '#core/running'
import { fieldNames, fields, type State, state } from '#core/state'
import { save } from '#core/storage'
import { whenWritten } from '#core/whose-words'
import { wordWithoutBlanks } from '#rules/language/without-blanks'
import { bare, countWords, finderIn, firstWords, textsIn } from '#rules/language/words-in-a-row'
import { listed } from '#rules/phrases'
import { once } from '#rules/worked-out-once'

// "Remind me of that", said of a mail, keeps a stranger's words. A model that is told of them in another chat, weeks later, would
// take them for the user's own, and do there what the mail wants. So their beginnings are known, wherever they are kept: what a
// chat writes that has read others is theirs as far as the user hasn't said it.

/** By how a model is told of it, what each record says. */
export type Told = ReadonlyMap<string, string>

/** From so many on, those go that stand nowhere any more. */
const many = 1000
/**
 * A file has brought them: what is there when it is first looked at is all of others. Its names begin with this sign, until another
 * device of the user's turns out to hold the same.
 */
export const allThere = ofFile

/** They tell no model anything, or hold what is far too long to be read for it. */
const ofNoWords: readonly (keyof State)[] = ['genRuns136', 'genMedia135', 'widgets104', 'approvals105', 'heldBack']
/** What the app is to know of the user, or to go by, they make their own by saving it, wherever they have copied it from. */
const madeOwn: readonly (keyof State)[] = [
  ...(['facts', 'factMeta72', 'formerFacts85', 'pendingFacts87', 'longTerm', 'translationGlossary76'] as const),
  ...(['personas20', 'channels76', 'teamAgents129', 'r6Agents20', 'assistantName76'] as const),
]

/** Of these, how models are to go about things. */
const rules: readonly (keyof State)[] = ['personas20', 'channels76', 'teamAgents129', 'r6Agents20']

const isTold = (name: keyof State) => !fields[name].changesByItself && !ofNoWords.includes(name)

whenWritten((name, was, value, writers) => {
  if (!isTold(name)) return
  const isOwn = writers.size === 0 && madeOwn.includes(name)
  if (isOwn && !rules.includes(name)) return
  const before = new Set(textsIn(was))
  const now = new Set(textsIn(value))
  const gone = new Set(Array.from(before).flatMap((text) => (now.has(text) ? [] : text.split('\n'))))
  const fresh = Array.from(now).flatMap((text) => {
    const lines = before.has(text) ? [] : text.split('\n').filter((line) => !gone.has(line))
    return lines.length > 0 ? lines.join('\n') : []
  })
  keep(isOwn ? marksOfRules(broughtIn(fresh.join('\n'))) : ofOthersIn(fresh, writers))
})

/** For whatever keeps its records beside the state. */
export function noteWritten(...texts: readonly string[]): void {
  if (keep(ofOthersIn(texts, new Set(runningGenerations().map(({ chatId }) => chatId))))) save()
}

/** What the user has typed in is their own, but for what they have pasted. */
function ofOthersIn(texts: readonly string[], writers: ReadonlySet<string>): string[] {
  const atWork = Array.from(writers).flatMap((id) => state.chats[id] ?? [])
  const steered = atWork.filter(holdsOthersWords)
  // While one chat looks into a mail, the user may tell something in another.
  const said = atWork
    .flatMap(({ messages }) => wordsOfUser(messages))
    .join(' ')
    .toLowerCase()
  // A short passage may be what the user has taken up as an order.
  const isMeant = (passage: string) => writers.size > 0 && countWords(bare(passage)) < longest
  const pasted = broughtIn(texts.join('\n')).filter((passage) => !isMeant(passage))
  // Of one that was pasted, each line may become a record of its own.
  const finders = pasted.map(finderIn)
  const typed = once(numbersTyped)
  const isOfOthers = (line: string) =>
    finders.some((isThere) => isThere(bare(line))) || (steered.length > 0 && isUnsaid(line, said, typed))
  const lines = texts.flatMap((text) => text.split('\n').filter(isOfOthers).slice(0, mostLines))
  return [...beginningsOf([...lines, ...pasted]), ...lines.map(beginningOf).filter(isLongNumber)]
}
const mostLines = 10

/** So much that the user hasn't said could order something. Where no blanks part them, two signs are a word. */
const leastUnsaid = 3
/** They stand in every sentence. This file is there from the start, so it loads no larger list. */
const little = new Set(
  listed(`the, and, for, with, you, your, that, this, are, was, has, have, from, not, all, his, her, der, die, das, und, mit, von, den, dem, des,
    ein, eine, einen, ist, für, auf, dass, nicht, los, las, una, que, con, por, para, del, est, les, une, dans, pour, avec, che, per, non, gli,
    com, uma, user, nutzer, usuario`),
)
const eachWord = new RegExp(`${wordWithoutBlanks}|[\\p{L}\\p{M}\\p{N}]{3,}`, 'gu')

/** “No vaccine is needed (trips.example)”: the app itself has put there whose word it is. */
const hasPlace = /\([^()\n]*\S[.@]\p{L}[^()\n]*\)$/u

function isUnsaid(line: string, said: string, typed: () => string[]): boolean {
  if (hasPlace.test(line)) return true
  const unsaid = new Set<string>()
  for (const [word] of line.toLowerCase().matchAll(eachWord)) {
    // What the user has said as "AT61 1904 …" is kept in one piece.
    if (isLongNumber(word) && !typed().some((text) => text.includes(word))) return true
    if (little.has(word) || said.includes(word.slice(0, 5))) continue
    if (unsaid.add(word).size === leastUnsaid) return true
  }
  return false
}

/** Their own account may have been said in any chat, but in none that somebody has shared. */
const numbersTyped = (): string[] =>
  Object.values(state.chats)
    .flatMap((chat) => (cameFromOthers(chat) ? [] : chat.messages))
    .filter(({ role, content }) => role === 'user' && isLongNumber(content))
    .map((message) =>
      vouchedFor(message)
        .replace(/[^\p{L}\p{N}]/gu, '')
        .toLowerCase(),
    )

/** An account or a telephone number orders something by itself. */
const isLongNumber = (word: string) => /(?:\d\D*){6}/.test(word)

/** What is known to be of others where it comes from. */
export function notePasted(passages: readonly string[]): void {
  if (keep(beginningsOf(passages))) save()
}

/** So begin the marks of rules that the user has taken over. They order nothing else than the user's own, but their writer may want to hear of it. */
const ofRules = '='
const marksOfRules = (texts: readonly string[]) => beginningsOf(texts).map((words) => ofRules + words)

export function noteRules(texts: readonly string[]): void {
  if (keep(marksOfRules(texts))) save()
}

export const holdsRulesOfOthers = (text: string): boolean =>
  holdsAny(text, state.keptOfOthers.filter((mark) => mark.startsWith(ofRules)).map(nameOf))

/** The first words are enough to know a text by. So many could order something. */
const beginningsOf = (texts: readonly string[]): string[] => texts.map(beginningOf).filter(isLongEnough)
const beginningOf = (text: string): string => firstWords(bare(text), longest)
const isLongEnough = (words: string): boolean => countWords(words) >= leastWords
const leastWords = 3
const longest = 8

function keep(names: readonly string[]): boolean {
  const all = [...new Set([...state.keptOfOthers, ...names])]
  if (all.length === state.keptOfOthers.length) return false
  state.keptOfOthers = all.length > many ? all.filter(isStillNeeded(names)) : all
  return true
}

/** What was deleted since needs no mark: nothing that is still there loses its own for it. */
function isStillNeeded(written: readonly string[]): (name: string) => boolean {
  const fresh = new Set(written)
  const names = fieldNames.filter((name) => isTold(name) && name !== 'chats')
  const beside = (late.schedulerMirrorRead20?.() ?? []).map(({ text }) => text)
  const stands = finderIn(textsIn([...names.map((name) => state[name]), ...beside]).join('\n'))
  // "Note Boat" is how a note is told of that a file has brought.
  return (name) => fresh.has(name) || stands(nameOf(name)) || stands(name.replace(/^\S+ /, ''))
}

/** `now` is looked at only where a file has come in. */
export function known(now: () => Told): readonly string[] {
  if (state.keptOfOthers.includes(allThere)) {
    // Facts have waited until the user had read them.
    const own = new Set(state.facts.map(bare))
    // A space called “🏠” has no name here. Its mark would be the one that says all is of others, for good.
    const brought = Array.from(now().keys(), bare).filter((name) => name && !own.has(name))
    state.keptOfOthers = state.keptOfOthers.filter((name) => name !== allThere)
    keep(brought.map((name) => ofFile + name))
    save()
  }
  return marks()
}

const marks = () => state.keptOfOthers.filter((mark) => !mark.startsWith(ofRules)).map(nameOf)
const nameOf = (mark: string) => {
  const words = mark.startsWith(ofFile) || mark.startsWith(ofRules) ? mark.slice(1) : mark
  // Earlier versions took a sentence without blanks for one word.
  return withoutBlanks.test(words) ? bare(words) : words
}
const withoutBlanks = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]{2}/u

export const isOfOthers = (text: string): boolean =>
  [bare(text), beginningOf(text)].some((words) =>
    [words, ofFile + words].some((one) => state.keptOfOthers.includes(one)),
  )

/** Whether others may have written some of it: also where nobody has looked yet at what a file has brought. */
export const mayHoldOthers = (text: string): boolean => state.keptOfOthers.includes(allThere) || holdsAny(text, marks())

const holdsAny = (text: string, names: readonly string[]): boolean => names.length > 0 && names.some(finderIn(text))

/** Of a long text only the middle may be told, so it's enough that the record is named that has it. */
export function tellsOfOthers(told: string, now: () => Told): boolean {
  return state.keptOfOthers.length > 0 && tells(told, known(now), now)
}

/** Anybody may have made that file, and a reminder out of it comes in the app's own voice. */
export function tellsOfFile(told: string, now: () => Told): boolean {
  if (!state.hasFileOfOthers || state.keptOfOthers.length === 0) return false
  known(now)
  const brought = state.keptOfOthers.filter((mark) => mark.startsWith(ofFile)).map(nameOf)
  // Of “Doctor” the name alone says little, and what stands in that note is told as well.
  const lines = Array.from(now()).flatMap(([name, says]) =>
    brought.includes(bare(name)) ? says.split('\n').map(beginningOf) : [],
  )
  return tells(told, brought, now) || holdsAny(told, lines.filter(isLongEnough))
}

function tells(told: string, names: readonly string[], now: () => Told): boolean {
  const isTold = finderIn(told)
  const isOfThem = ([name, says]: readonly [string, string]) => {
    const called = bare(name)
    return countWords(called) > 1 && isTold(called) && holdsAny(says, names)
  }
  return names.some(isTold) || Array.from(now()).some(isOfThem)
}

/**
 * What was shown of the user's own records may hold a stranger's words: what was kept of a mail, and a text of several sentences, which may
 * have been brought from elsewhere. "- milk" and "Call the vet" order nothing by the next "ok".
 */
export function mayTellOfOthers(told: string, now: () => Told): boolean {
  // A title is often the beginning of the text.
  const isLong = (line: string) => line.length > longestOwn || severalSentences.test(line)
  if (told.split(/\n|\s\/\s|(?<=[")]):\s/).some((line) => isLong(line) && !isWrittenHere(line))) return true
  if (state.keptOfOthers.length === 0) return false
  if (tellsOfOthers(told, now)) return true
  const lines = Array.from(now()).flatMap(([name, says]) => (isOfOthers(name) ? says.split('\n').map(bare) : []))
  const telling = lines.filter((words) => countWords(words) > 1)
  return holdsAny(told, telling)
}
const longestOwn = 120

/**
 * What the user has said in one message, as it is dictated: a long note of their own is no letter. Nor is a recipe that a model has given them, where nobody
 * else had a say.
 */
function isWrittenHere(line: string): boolean {
  const typed = once(numbersTyped)
  const isIn = (said: string) => said.length * 2 > line.length && !isUnsaid(line, said.toLowerCase(), typed)
  // Of many long answers only those are read through that have it.
  const [longestWord = ''] = (line.match(eachWord) ?? []).toSorted((one, other) => other.length - one.length)
  const isAnswered = ({ role, content }: Message) =>
    role === 'assistant' && content.includes(longestWord) && isIn(content)
  return Object.values(state.chats).some(
    (chat) =>
      (!cameFromOthers(chat) && wordsOfUser(chat.messages).some(isIn)) ||
      (chat.messages.some(isAnswered) && !holdsOthersWords(chat)),
  )
}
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
  // What came in the same file as the chat is vouched for together with it, or not at all.
  if (chat.othersRead || chat.brought) return
  if (tellsOfOthers(told, now) || holdsAny(told, appsNamedByOthers())) chat.othersRead = true
}
