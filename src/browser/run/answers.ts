import { continueTask } from '#browser/run/take-over'
import { takeAnswer } from '#browser/task/ask-user'
import { endCodeWait, takeCode } from '#browser/task/codes'
import { addInstruction } from '#browser/task/further-wishes'
import { lvAskWaitForChat76, lvCodeWaitForChat74, signInWaitIn } from '#browser/task/latest'
import { lvLine5 } from '#browser/task/narration'
import { heldByUserIn, lvRt5 } from '#browser/task/runs'
import type { Message } from '#core/records'
import { struck } from '#rules/safety/struck'
import { handsBack } from '#wishes/answers'

/** What the user says in the chat to a task that waits for it. */

/** True once the task has gone on with the answer: the one whose card was pressed, else the latest that waits. */
export async function lvFeedAnswer76(
  chatId: string,
  answer: string,
  choice: string | null,
  card?: Message,
): Promise<boolean> {
  const message = card ?? lvAskWaitForChat76(chatId)
  if (message) return takeAnswer(message, answer, choice) && goOn(message)
  const held = handsBack(answer) && heldByUserIn(chatId)
  if (held) {
    continueTask(held)
    return true
  }
  // "It didn't come, send it again" is no code, and the page has a way to do it.
  const signIn = answer.includes(struck) && signInWaitIn(chatId)
  if (signIn) return goOn(signIn)
  const waiting = lvCodeWaitForChat74(chatId)
  if (!waiting || !answer.trim()) return false
  endCodeWait(waiting)
  addInstruction(waiting.lvTask!, answer)
  const run = lvRt5.get(waiting)
  if (run) run.isWithoutCode = true
  return goOn(waiting)
}

/** Hands a code that the user was sent to the task that waits for it. False when it isn't one's, or was not to be shared. */
export async function lvFeedCode74(chatId: string, code: string, card?: Message): Promise<boolean> {
  const message = await takeCode(chatId, code, card)
  if (!message) return false
  if (message.codeWait74) message.codeWait74.done = true
  lvLine5(message, 'Code received — entering it now.')
  return goOn(message)
}

function goOn(message: Message): true {
  const run = lvRt5.get(message)
  const returnedAfter = run?.returnedAfter
  continueTask(message)
  // Whoever answers has done nothing in the page.
  if (run) run.returnedAfter = returnedAfter
  return true
}
