import { addInstruction } from '#browser/task/further-wishes'
import { lvLine5 } from '#browser/task/narration'
import { lvRt5 } from '#browser/task/runs'
import { handTo, lvTaskSave5 } from '#browser/task/task-record'
import { lvTaskRecord78 } from '#browser/task-history'
import type { TaskQuestion } from '#chats/browser-cards'
import { messageKey } from '#chats/message'
import type { Message } from '#core/records'
import { cut, oneLine } from '#rules/text'

const most = { question: 300, choices: 5, label: 80 }

/** Asks what only the user knows. The task waits, and the answer is written in the chat in any words. */
export function lvAskUser76(
  message: Message,
  text: string,
  options: TaskQuestion['choices'] = [],
  site: string = message.lvTask?.host ?? '',
): boolean {
  const task = message.lvTask
  if (!task) return false
  const question = cut(oneLine(text), most.question)
  const choices = options
    .filter(({ id, label }) => id && label)
    .slice(0, most.choices)
    .map(({ id, label }) => ({ id, label: cut(label, most.label) }))
  const asked = { id: `ask76-${Date.now()}`, question, at: Date.now() }
  message.ask76 = { ...asked, site, choices, done: false }
  Object.assign(task, { status: 'needs-you', wallKind77: 'question' })
  const run = lvRt5.get(message)
  if (run) handTo(run, 'paused')
  const labels = choices.map(({ label }) => label).join(' / ')
  lvLine5(message, labels ? `${question} — ${labels}` : question)
  // Beside the user's own pages, nobody would know whose question it is.
  const shown = [site, question].filter(Boolean).join(': ')
  lvTaskRecord78({ id: messageKey(message), pendingQuestion: { ...asked, question: shown } })
  lvTaskSave5(message)
  return true
}

/** The planner hears the answer together with its question. False when the choice isn't one of the question's. */
export function takeAnswer(message: Message, answer: string, choiceId: string | null): boolean {
  const { ask76: ask, lvTask: task } = message
  const choice = choiceId ? ask?.choices.find(({ id }) => id === choiceId) : undefined
  const said = [choice?.label, answer.trim()].filter(Boolean).join(': ')
  if (!ask || ask.done || !task || (choiceId && !choice) || !said) return false
  ask.done = true
  lvTaskRecord78({ id: messageKey(message), pendingQuestion: null })
  addInstruction(task, `${ask.question} — ${cut(said, most.question)}`)
  lvLine5(message, 'Got it — continuing with your answer.')
  return true
}

/** Whoever asks for such a thing may have been told to by the page: the user types it there, or not at all. */
export function asksForSecret(question: string): boolean {
  return /pass ?(?:word|code|phrase)|passwort|kennwort|contraseña|mot de passe|密码|密碼|パスワード|\b(?:pin|cvc|cvv|tan)\b|(?:card|karten|tarjeta).{0,12}(?:number|nummer|número)|卡号/i.test(
    question,
  )
}
