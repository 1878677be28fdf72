import { isOfArchive, projectAtHand } from '#builder/finished/project-at-hand'
import { questionOf } from '#chats/message'
import { lastSaid } from '#chats/messages/latest-answer'
import { justUndone } from '#chats/messages/take-back'
import { surelyOwn } from '#chats/others-words'
import type { Chat, Message } from '#core/records'
import { madeIn } from '#files/changes/file-meant'
import { canUndoFile, wasFileChangedNow } from '#files/changes/versions'
import { latestUndo, wasTakenBack } from '#kit/undo'
import { withoutPoliteness } from '#rules/asks/politeness'
import { withoutGreeting } from '#rules/asks/turn-text'
import type { Asked } from '#talk/given-to-branches'
import { isQuestion, saysOnly } from '#wishes/answers'
import { clausesOf } from '#wishes/clauses'
import type { Understanding } from '#wishes/intents'
import { sayingOf, sayingOnly, signsOf } from '#wishes/patterns'
import { is, says } from '#wishes/said'
import { changeToUndo } from '#wishes/taken-back'
import { firstWord, isToldAsOrder } from '#wishes/told'

declare module '#wishes/intents' {
  interface Understanding {
    /** "Undo" means what was kept, changed or forgotten last, and no build. */
    takesBack?: true
    /** "Put it back" means what an undo has just deleted. */
    bringsBack?: true
  }
}

/** "No wait, bring it back", "Halt, hol sie zurück" */
const calls = new RegExp(`^(?:(?:(?:${sayingOf('calls')})(?!\\p{L})|${signsOf('calls')})[\\s,.!，…]*)+`, 'iu')
const orderIn = (text: string) => withoutPoliteness(withoutGreeting(text).replace(calls, ''))

/** The whole message: among other words, "undo" may be anything. */
const undoes = sayingOnly('undo')
/** Right behind an undo, these mean the opposite. */
const brings = sayingOnly('bringBack')
const keeps = sayingOnly('keepsIt')
const undoesChange = sayingOnly('undoChange')

/** Also "undo that for me" and "das bitte rückgängig machen" */
export function saysUndo(text: string): boolean {
  const said = orderIn(text)
  return undoes.test(said) || brings.test(said) || (says(said, 'undo') && saysOnly(said, 'undo', 'little'))
}

/** "Forget it", "no, forget that", "never mind". "Stop" may be for the voice that reads aloud. */
const dropsIt = (text: string) => saysOnly(orderIn(text), 'quit', 'drop') && !says(text, 'stop')

/** "What's on my list?" and "Show it to me": nothing has changed behind them. */
const onlyLooks = (text: string) =>
  clausesOf(text).every((clause) => (isToldAsOrder(clause) ? is(firstWord(clause), 'show') : isQuestion(clause)))

/**
 * "Undo that" takes back what was kept, changed or forgotten since the message before it, or before those that only wanted
 * to see something. Said again, it goes one message further. Behind a reminder, "forget it" does too: else it would come
 * all the same. And behind what was just forgotten or deleted, nothing else is left to be forgotten.
 */
export function undoTurn(text: string, chat: Chat): Pick<Understanding, 'intent' | 'takesBack' | 'bringsBack'> | null {
  const isKept = [brings, keeps].some((way) => way.test(orderIn(text)))
  if (isKept && justUndone(chat).length > 0) return { intent: 'undo', bringsBack: true }
  const last = lastSaid(chat)
  const users = chat.messages.filter(({ role }) => role === 'user')
  const earlier = users.slice(0, -1)
  const isAgain = saysUndo(earlier.at(-1)?.content ?? '')
  const undo = latestUndo(chat.id)
  const isJustGone = undo?.deletes && undo.at >= (earlier.at(-1)?.ts ?? 0)
  // "Forget that" – "Forgotten" – "Forget it, please": said again, it is still to be forgotten.
  const isInsisted =
    says(earlier.at(-1)?.content ?? '', 'drop') && (dropsIt(earlier.at(-1)!.content) || says(text, 'begs'))
  const isJustKept = !undo?.deletes && undo && undo.at >= (earlier.at(-1)?.ts ?? 0) && says(text, 'drop')
  // A fact that was just learnt is forgotten by its own order.
  const isOfNote = isJustKept && last?.ordered && !last.ordered.startsWith('```remember')
  // "Leave it" and "lass es" leave it deleted.
  const isMissed = isJustGone && !isInsisted && says(text, 'drop')
  const isDropped = (last?.reminderId || isMissed || isOfNote) && dropsIt(text)
  const isKeptAfterAll = isJustGone && keeps.test(orderIn(text))
  const isMeant = (isAgain ? undoes.test(orderIn(text)) : saysUndo(text)) || isDropped || isKeptAfterAll
  if (!isMeant || !latestUndo()) return null
  const isOver = ({ ts = 0 }: Message) =>
    wasTakenBack(ts, (users.find((next) => (next.ts ?? 0) > ts)?.ts ?? Date.now()) - 1)
  // "What does she want?" only looks, whatever her letter orders.
  const changesNothing = (one: Message) => onlyLooks(surelyOwn(one)) || saysUndo(one.content) || isOver(one)
  const before = earlier.findLast((one) => !changesNothing(one))
  // What was changed before this chat began was changed in another one.
  const isOfThisChat = undo && (before ? undo.at >= (before.ts ?? 0) : undo.at > (earlier[0]?.ts ?? 0))
  // Milk may be put on a list while an app is being built.
  const isBuiltSince = chat.messages.some(({ buildDone, ts = 0 }) => undo && buildDone && ts > undo.at)
  if (isOfThisChat && !isBuiltSince) return { intent: 'undo', takesBack: true }
  return before ? null : { intent: 'undo' }
}

/**
 * What was done last in a chat goes back, whoever has understood that it should: milk on a list, and not the app that was built before it.
 * Unless a message names the app, or what was changed there.
 */
export function takesBackKept({ understanding, text, chat }: Pick<Asked, 'understanding' | 'text' | 'chat'>): boolean {
  if (understanding.takesBack) return latestUndo() !== null
  if (understanding.intent !== 'undo' || !undoTurn('undo', chat)?.takesBack) return false
  if (projectAtHand(chat) === null && !canUndoFile(chat)) return true
  const isOfProject = (one: Message) => one.buildDone || one.photoHistory || madeIn(one)
  const changes = chat.messages.filter(isOfProject).map((one) => questionOf(chat, one)?.content ?? '')
  const kept = chat.messages.findLast(({ role, ts = 0 }) => role === 'user' && ts <= latestUndo(chat.id)!.at)
  const isNamed = changeToUndo(text, [...changes, kept?.content ?? '']) < changes.length
  return !isNamed && !says(text, 'app', 'project', 'stored')
}

/** Right behind a build, a changed file or an undo, the same words mean that, unless something was kept since. */
export function buildUndoTurn(text: string, chat: Chat): Pick<Understanding, 'intent'> | null {
  if (!saysUndo(text) && !undoesChange.test(orderIn(text))) return null
  const last = lastSaid(chat)
  const isOfProject =
    last && (last.buildDone || last.ofBuild || isOfArchive(last) || last.content.startsWith('Undid the '))
  return isOfProject || wasFileChangedNow(chat) ? { intent: 'undo' } : null
}
