import { lastSaid, latestAnswer } from '#chats/messages/latest-answer'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { saidOutright } from '#memory/facts/learn-by-words'
import { liveNotes } from '#memory/notes/notes'
import { askAfterTalk, remembersTalk } from '#models/small-calls'
import { claimsChange, claimsListed, claimsOrder, saysItCannot } from '#rules/answers/deed-claims'
import { yesOrNo } from '#rules/answers/yes-or-no'
import { timesIn } from '#rules/asks/reminder-asks'
import { cut, oneLine } from '#rules/text'
import type { AnsweringTurn } from '#talk/turn-record'
import { isOfUser } from '#turn/of-user'
import { isNod } from '#turn/orders/nods'
import { areAllIn, isAnyIn, tellingIn, writtenIn } from '#turn/others/of-own-words'
import { hasActed } from '#turn/others/told-by-record'
import { saysOnly, wantsWords } from '#wishes/answers'
import { clausesOf, statesSomething } from '#wishes/clauses'
import { isPrivate } from '#wishes/private'
import { says } from '#wishes/said'
import { forbids, isToldAsOrder } from '#wishes/told'

/** "All right.", "好的": in so few words nothing but a yes can be said to what wants no answer. */
const isMereYes = (reply: string): boolean =>
  /^(?:[^\p{L}\d?？\n]*[\p{L}'’]+){1,4}[^\p{L}\d?？\n]*$/u.test(reply) && reply.length <= longest
const longest = 40
/** Some say once more what they have said, instead of yes or no. */
const agrees = (reply: string): boolean => claimsOrder(reply) || isNod(reply) || saysOnly(reply, 'yes', 'done', 'store')
/**
 * "Eggs are on the list now", "I have tidied up your notes": a line that takes up what was ordered may tell that it is done, in whatever words.
 */
const takesUp = (reply: string, text: string): boolean =>
  reply.length < shortLine &&
  !/[:："“„«\n]|^[^.!]*[?？]/.test(reply.trim()) &&
  !saysItCannot(reply) &&
  (claimsChange(reply) || isAnyIn(tellingIn(text), reply))
const shortLine = 160

/** "Were out of eggs" – "Eggs are on the list now": whether they are, nobody need ask a model. */
export function isListedInVain(turn: AnsweringTurn, reply: string): boolean {
  const text = writtenIn(turn, turn.text)
  if (reply.length > shortLine || !claimsListed(reply) || wantsWords(text) || hasActed(turn)) return false
  const there = [...liveNotes(state.notes74), ...state.tracked104.list].map((one) => Object.values(one).join(' '))
  const things = tellingIn(reply).filter((word) => !says(word, 'list') && isAnyIn([word], text))
  return things.length > 0 && !there.some((one) => areAllIn(things, one))
}

/**
 * Whether a reply reads as if an order had been carried out that nobody has touched: "All right." to “and butter”, right after a list. Such a
 * yes may also be all that there is to say, so the model tells whether anything was to be done.
 */
export async function saysYesInVain(turn: AnsweringTurn, reply: string): Promise<boolean> {
  const { chat, message, generation, toolContext } = turn
  // What was pasted orders nothing.
  const text = writtenIn(turn, turn.text)
  const { likely = [] } = generation
  const isWork = Boolean(toolContext || turn.answer.steps?.length || turn.dispatch.makes)
  if (
    !isOfUser(message ?? {}) ||
    hasActed(turn) ||
    isWork ||
    !statesSomething(text) ||
    forbids(text) ||
    isPrivate(text)
  )
    return false
  const isOrder = clausesOf(text).some((one) => isToldAsOrder(one))
  const isLate = chat.messages.slice(-lately).some(({ ordered, failure }) => ordered || failure)
  const mayOrder = isOrder || likely.length > 0
  // "I got the job!" – "Congratulations!" claims nothing, and nobody need wait until a model has thought about that.
  const isSaidDone = agrees(reply) || (mayOrder && (isMereYes(reply) || (!wantsWords(text) && takesUp(reply, text))))
  // What the user tells of themselves is kept by now, and a fact that was told just now is put right in the same way: "No, hers is the 24th".
  const isOfFact = !isOrder && lastSaid(chat)?.ordered?.startsWith('```remember\n') === true
  if (!(mayOrder || isLate) || !isSaidDone || isOfFact || saidOutright(text).fact) return false
  if (!isOrder && tellsOfDue(chat, text)) return false
  const answer = await whetherWanted(turn, reply)
  // Where nobody answers, a plain order of what the app does is one.
  return yesOrNo(answer) ?? (agrees(answer) || (!answer && isOrder && likely.length > 0))
}
/** "Swallowed it", right after the reminder: nothing is left to be done, and "Well done!" is enough. "In a minute" and "later" want more. */
const tellsOfDue = (chat: Chat, text: string): boolean =>
  lastSaid(chat)?.id20?.startsWith('due-') === true &&
  timesIn(text).length === 0 &&
  !says(text, 'later', 'again', 'when')
/** In messages: so long "and butter" may go on from an order. */
const lately = 12

const patience = 30_000

/** A model says outright that the message orders nothing. */
export async function wantedNothing(turn: AnsweringTurn, reply: string): Promise<boolean> {
  return yesOrNo(await whetherWanted(turn, reply)) === false
}

/** Two checks may want to know it of the same reply. */
const known = new WeakMap<AnsweringTurn, { reply: string; answer: string }>()

async function whetherWanted(turn: AnsweringTurn, reply: string): Promise<string> {
  const before = known.get(turn)
  if (before?.reply === reply) return before.answer
  const answer = await askWhetherWanted(turn, reply)
  known.set(turn, { reply, answer })
  return answer
}

async function askWhetherWanted({ chat, text, generation }: AnsweringTurn, reply: string): Promise<string> {
  const { content: last = '' } = (!remembersTalk(chat) && latestAnswer(chat)) || {}
  const before = last && `You have said: “${cut(oneLine(last), 300)}”\n`
  const question = `${before}The user has written: “${cut(oneLine(text), 500)}”\n[You want to answer “${oneLine(reply)}”, and the app has done nothing. Was it to save, set, change, delete or send anything? Reply with yes or no.]`
  const ask = () => askAfterTalk(chat, question, 'Answer with one word.', patience, generation.controller.signal)
  return guard('Asking whether anything was to be done', ask, '')
}
