import { readDevice, writeDevice } from '#core/device-store'
import { isRecord } from '#core/readers'
import { modelMeta156 } from '#models/model-facts'

/** In characters, for a model of which nothing is known: many at home take 4,000 tokens at once. */
export const USUAL_ROOM = 8000
const least = 3000
/** Two long pastes. Beyond it each turn would cost much and help little. */
const most = 100_000
/** Half of what a model takes is for the talk, with three letters to a token, as in languages other than English. */
const lettersPerToken = 1.5

const key = 'vexora_model_context'
const slow = new Set<string>()
const refused = new Map<string, number>()

/** How much of the talk a model gets. An empty name stands for the one that answers by default. */
export function roomForTalk(model: string): number {
  const tokens = tokensFor(model)
  const room = tokens ? Math.max(least, Math.floor(tokens * lettersPerToken)) : USUAL_ROOM
  return Math.min(room, slow.has(model) ? USUAL_ROOM : most, refused.get(model) ?? most)
}

const dense = /[\u2E80-\u9FFF\uAC00-\uD7AF\uF900-\uFAFF]/g

/** How much of the room a text takes: a Chinese, Japanese or Korean letter is nearly a token by itself. */
export function spaceOf(text: string): number {
  return text.length + 1.5 * (text.match(dense)?.length ?? 0)
}

/** What fifteen thousand tokens hold. */
const mostOfFiles = 60_000

/** How much of the attached files it gets. What is more is answered from the passages that matter. */
export function roomForFiles(model: string): number {
  const tokens = tokensFor(model)
  return tokens ? Math.min(mostOfFiles, Math.max(least, Math.floor(tokens * lettersPerToken))) : mostOfFiles
}

export function isRoomKnown(model: string): boolean {
  return tokensFor(model) !== undefined
}

/** The talk makes room for the files of a question: what a server can't take in, many cut off without a word. */
export function roomBesideFiles(model: string, length: number): number {
  return Math.max(least, roomForTalk(model) - length)
}

/** Called with each answer of the relay, which has it from the server's own list. */
export function noteContext(model: string, tokens: number | undefined): void {
  const { [model]: before, ...others } = known()
  if (tokens !== before) writeDevice(key, tokens ? { ...others, [model]: tokens } : others)
}

/** It has refused so much and taken less: the next question needn't find that out again. */
export function noteTooMuch(model: string): void {
  refused.set(model, Math.max(least, roomForTalk(model) / 2))
}

/** In characters. Of a longer one a model gets the beginning and the last line. */
export const longestMessage = 50_000
/** At most, in a language that takes few tokens. */
const lettersOfToken = 4.5

/** Whether a message is more than the model can have taken in: a server that has no room for it cuts it off without a word. */
export function isReadInPart(model: string, message: string): boolean {
  const tokens = tokensFor(model) ?? Number.POSITIVE_INFINITY
  return message.length > Math.min(longestMessage, tokens * lettersOfToken)
}

const few = 8192

/** Each page of it costs the user seconds, or takes the room of the talk. */
export function readsLittle(model: string): boolean {
  return slow.has(model) || (tokensFor(model) ?? Number.POSITIVE_INFINITY) <= few
}

const longestWait = 20_000

/** A model at home may take in much and read slowly: then less is better. */
export function noteFirstWord(model: string, ms: number): void {
  if (ms > longestWait) slow.add(model)
}

const inWords = new Set<string>()

/** Called with each answer of the relay, which knows how its servers deal with tools. */
export function noteToolsInWords(model: string, isSo: boolean): void {
  if (isSo) inWords.add(model)
  else inWords.delete(model)
}

export function wantsToolsInWords(model: string): boolean {
  return inWords.has(model)
}

/** How many tokens it takes at once. Undefined while nobody has told. */
function tokensFor(model: string): number | undefined {
  return modelMeta156(model).ctx ?? known()[model]
}

function known(): Record<string, number> {
  return readDevice(key, (value) => {
    const entries = isRecord(value) ? Object.entries(value) : []
    return Object.fromEntries(entries.filter((entry): entry is [string, number] => typeof entry[1] === 'number'))
  })
}
