import { isAnswer, lastSaid } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { listed } from '#rules/phrases'
import { understandSays } from '#understand/says'
import { TYPOS100, typoCanon100 } from '#understand/typos'
import { isQuestion, wantsWords } from '#wishes/answers'
import { firstOf, is, type Mark, type Piece, said } from '#wishes/said'
import { verbs } from '#wishes/told'

/** What is known of an order that doesn't say what is wanted. */
export interface Unclear {
  /** What it is about: only the result is open. */
  topic?: string
  /** What its misspelt verb may stand for. */
  verb?: string
}

/** Orders for which any model would make something up. */
export function unclearIn(text: string, chat: Chat): Unclear | null {
  if (wasAskedBack(chat)) return null
  // What was said before may tell what the shorter ones mean, and so may a project or whoever answers there.
  const { messages, projectId, mode, agent129 } = chat
  const isAlone = !projectId && !mode && !agent129 && !messages.some(isAnswer)
  return vagueIn(text, isAlone) ?? (isAlone ? misspeltIn(text) : null)
}

/**
 * Whether a message may be as unclear as a model takes it to be. Small ones say so of much that any reader understands; a
 * question, a story, and what is to be found or written are best answered.
 */
export function soundsUnclear(text: string, chat: Chat): boolean {
  const verb = leadIn(text)
  const isHarmless = is(verb, ...fetching, ...making)
  return is(verb, ...verbs) && !isHarmless && !wasAskedBack(chat) && !wantsWords(text)
}

const questions = ['unclear.vague', 'unclear.topic', 'unclear.verb', 'unclear.read', 'unclear.words'] as const

/** Nobody is asked twice: what comes as an answer is taken as it is. */
function wasAskedBack(chat: Chat): boolean {
  return understandSays.heard(lastSaid(chat)?.content, ...questions) !== null
}

const fetching: readonly Mark[] = ['search', 'find', 'research', 'fetch']
const making: readonly Mark[] = ['make', 'compose', 'build']
const idle: readonly Mark[] = ['whatever', 'please', 'could', 'end', 'and', 'it', 'there', 'some', 'too', 'about']

/**
 * "Find something and write anything about it": none of its words says what is wanted. With one more, as in "something to
 * eat" or "for my mother", it is an order like any other.
 */
function vagueIn(text: string, isAlone: boolean): Unclear | null {
  const { pieces, marks, text: whole } = said(text)
  const has = (some: readonly Mark[]) => some.some((mark) => marks.has(mark))
  const isBoth = has(fetching) && has(making)
  const isOrder = is(leadIn(text), ...fetching, ...making)
  if (!isOrder || !marks.has('whatever') || !(isBoth || (isAlone && has(making)))) return null
  // "Write me something" says no more than "Write something", and "Write something about me" does.
  const last = pieces.findLastIndex((piece) => is(piece, 'whatever'))
  const isIdle = (piece: Piece, at: number) =>
    is(piece, ...idle, ...fetching, ...making) || (at < last && is(piece, 'little'))
  const from = pieces.findIndex((piece, at) => !isIdle(piece, at))
  if (from < 0) return {}
  // "… and write anything about whales."
  const topic = pieces.slice(from, is(pieces.at(-1), 'end') ? -1 : undefined)
  const isTopic = isBoth && is(pieces[from - 1], 'about') && !topic.some((piece) => is(piece, 'and', 'end'))
  return isTopic ? { topic: whole.slice(topic[0]!.start, topic.at(-1)!.end) } : null
}

/** The verb of an order: "Can you write …", "Please write …" */
const leadIn = (text: string) => firstOf(said(text).pieces, 'could', 'and', 'whatever')

/** What can only be done to something that is there. What is to be written is clear, however its verb is spelt. */
const acting = listed('remove, delete, download, save')

/**
 * "Remvoe the logo" in a new chat: nothing is there that it could mean. A list, a reminder or this chat are, and then whoever
 * answers knows what to do.
 */
function misspeltIn(text: string): Unclear | null {
  const { pieces } = said(text)
  const lead = leadIn(text)
  const head = lead?.text.toLowerCase() ?? ''
  const verb = typoCanon100(head)
  if (!verb || !acting.includes(verb) || !isSlip(head, verb) || isQuestion(text)) return null
  const isThing = (piece: Piece) => piece !== lead && piece.marks.size > 0 && !is(piece, ...idle, 'little')
  return pieces.some(isThing) ? null : { verb }
}

/** "Have" lies as near to "save" as "svae" does, and "removed" to "remove". */
function isSlip(word: string, verb: string): boolean {
  const letters = (one: string) => [...one].sort().join('')
  return TYPOS100.has(word) || (word !== verb && letters(word) === letters(verb))
}
