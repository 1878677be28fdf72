import { browserSays, quotes } from '#browser/says'
import {
  clearCode107,
  clearWait107,
  codeStore,
  codeWaitMarker107,
  expireCodes107,
  feedCode107,
  peekCode107,
  registerWait107,
} from '#browser/task/code-store'
import { isAtWork, lvCodeWaitForChat74, signInWaitIn, tasksAtWork } from '#browser/task/latest'
import { lvLine5 } from '#browser/task/narration'
import { lvRt5 } from '#browser/task/runs'
import { handTo, lvTaskSave5 } from '#browser/task/task-record'
import { askOnce74 } from '#chats/ask-once'
import { switchChat } from '#chats/chat'
import { messageKey, vexoChatOfMsg70 } from '#chats/message'
import { offer } from '#core/late'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { anyCode } from '#rules/phrases'
import { oneLine, shorten } from '#rules/text'

/** Whatever is too old is gone before anybody looks. */
function storeNow(): typeof codeStore {
  expireCodes107(codeStore, Date.now())
  return codeStore
}

const keyOf = (message: Message) => message.lvTask?.jobId107 || messageKey(message)

/** Nobody but the user can read the code that a site has sent: the task waits until it stands in the chat, or in the page. */
export function waitForCode(message: Message, host = message.lvTask?.host ?? ''): void {
  const task = message.lvTask
  if (!task) return
  Object.assign(task, { status: 'needs-you', wallKind77: 'code', wallHost: host })
  message.codeWait74 = { done: false }
  registerWait(message)
  lvLine5(
    message,
    "The site sent a code to your email or phone — I can't read that for you. Paste it here in the chat and I'll enter it for you, or open the browser, enter the code there, then press Done and I'll continue.",
  )
  const run = lvRt5.get(message)
  if (run) {
    run.awaitsCode = true
    handTo(run, 'paused')
  }
  lvTaskSave5(message)
}

function registerWait(message: Message): void {
  const chatId = vexoChatOfMsg70(message) ?? state.currentChatId ?? ''
  const { wallHost, host = '' } = message.lvTask!
  registerWait107(storeNow(), { taskId: keyOf(message), chatId, host: wallHost || host, at: Date.now() })
}

/** The user has entered it in the page, or the task has ended. */
export function endCodeWait(message: Message): void {
  clearWait107(codeStore, keyOf(message))
  if (message.codeWait74) message.codeWait74.done = true
}

export function lvCodePeek107(message: Message): string {
  return message.lvTask ? peekCode107(storeNow(), keyOf(message)) : ''
}

/** It has been typed, and is of no use any more. */
export function lvCodeConsume107(message: Message): void {
  clearWait107(codeStore, keyOf(message))
}

/**
 * Finds out which task a code is for, unless it was typed into the card of one, and asks the user. Null where none waits,
 * or the user would rather not.
 */
export async function takeCode(chatId: string, code: string, card?: Message): Promise<Message | null> {
  const meant = card ?? lvCodeWaitForChat74(chatId) ?? signInWaitIn(chatId)
  // Whoever needed longer, or has loaded the page anew, still sees the card that asks for it.
  if (meant && !storeNow().waits.some(({ taskId }) => taskId === keyOf(meant))) registerWait(meant)
  const wait = feedCode107(storeNow(), code, chatId, Date.now(), meant ? keyOf(meant) : '')
  if (!wait) return null
  const message = tasksAtWork(wait.chatId).find((one) => keyOf(one) === wait.taskId)
  const { gen32 } = message?.lvTask ?? {}
  const isWaiting = () => message !== undefined && isAtWork(message.lvTask) && message.lvTask.gen32 === gen32
  const words = browserSays(message?.lvTask)
  const buttons = [
    { id: 'share', label: words('question.share') },
    { id: 'cancel', label: words('question.keep') },
  ]
  const sent = card ? '' : messageWith(code, state.chats[chatId])
  const text = words('question.code', { host: wait.host, words: sent && quotes([sent], words).join('') })
  const ask = () =>
    askOnce74(state.chats[wait.chatId] ?? null, {
      kind: 'browser-code107',
      text,
      buttons,
      ...(sent && { outsideText: true }),
      of: message && messageKey(message),
    })
  if (isWaiting()) {
    // The question stands where the task does, and the user has to see it.
    if (wait.chatId !== chatId && state.currentChatId === chatId) switchChat(wait.chatId)
    if ((await ask()) === 'share' && isWaiting()) return message!
  }
  clearCode107(codeStore, wait.taskId)
  return null
}

/** “Your code to sign the contract: …”: what it is for only the message says that it came with. The code itself stands in no question. */
function messageWith(code: string, chat?: Chat): string {
  const said = chat?.messages.findLast(({ role }) => role === 'user')?.content ?? ''
  const left = said.replace(anyCode(code.trim()), '…')
  return left !== said && isSentence.test(left) ? shorten(oneLine(left), most) : ''
}
const isSentence = /(?:\p{L}+\P{L}+){3}|\p{Lo}{6}/u
/** In letters. */
const most = 300

export const lvCodeWaitMarker107 = (): string => codeWaitMarker107(storeNow())

// Before this file is loaded nobody can wait for one.
offer({ lvCodeWaitMarker107 })
