import { messageKey } from '#chats/message'
import type { CommandRun } from '#chats/messages/message-fields'
import { showOutput } from '#chats/messages/terminal-card'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { pause } from '#relay/deadline'
import { settledLines } from '#tools/commands/output-and-limits'
import type { ShellRecord } from '#tools/commands/record'
import {
  interruptShell,
  SESSION84_STORED_OUT_CAP,
  sessionMsg84,
  sessionPoll84,
  typeIntoShell,
} from '#tools/commands/shell'
import { toolsSays } from '#tools/says'

const followed = new Map<string, { stop: AbortController; over: Promise<void> }>()
const breath = 1000
/** How far this page has read the output of each message. Other tabs read the same shell at their own pace. */
const readTo = new Map<string, number>()

export const noteRead = (messageId: string, offset: number): unknown => readTo.set(messageId, offset)

/** A program that goes on after its turn, or over a reload of the page, shows what it does until it ends or asks. */
export function followShell(chatId: string, messageId: string): void {
  if (followed.has(chatId)) return
  const stop = new AbortController()
  const over = follow(chatId, messageId, stop).finally(() => followed.delete(chatId))
  followed.set(chatId, { stop, over })
}

/** The next command is about to run: what runs already goes on in the background, and the shell speaks of the new one. */
export async function leaveShell({ id, messages }: Chat): Promise<void> {
  const { stop, over } = followed.get(id) ?? {}
  stop?.abort()
  await over
  for (const { terminal = [] } of messages) for (const run of terminal) if (run.state) run.state = 'left'
}

async function follow(chatId: string, messageId: string, stop: AbortController): Promise<void> {
  let goesOn = true
  while (goesOn && !stop.signal.aborted) {
    goesOn = await lookAgain(chatId, messageId, stop)
    // A server that is gone answers at once.
    if (goesOn) await pause(breath, stop.signal).catch(() => undefined)
  }
}

/** Looked up each time: a change in another tab puts copies in the place of a chat's messages. */
function shownRun(chatId: string, messageId: string): { chat: Chat; message: Message; run: CommandRun } | null {
  const chat = state.chats[chatId]
  const message = chat?.messages.findLast(({ id20 }) => id20 === messageId)
  const run = message?.terminal?.at(-1)
  return run?.state && run.state !== 'left' ? { chat: chat!, message: message!, run } : null
}

async function lookAgain(chatId: string, messageId: string, stop: AbortController): Promise<boolean> {
  const before = shownRun(chatId, messageId)
  if (!before) return false
  const since = readTo.get(messageId) ?? before.run.since
  if (!readTo.has(messageId)) before.run.out = ''
  const polled = await sessionPoll84(chatId, {
    since,
    maxWaitMs: 20_000,
    ctrl: stop,
    follows: true,
    onChunk(text) {
      const shown = shownRun(chatId, messageId)
      if (!shown) return
      shown.run.out = settledLines(((shown.run.out ?? '') + text).slice(-SESSION84_STORED_OUT_CAP))
      showOutput(shown.message)
    },
  })
  if (polled.ok) noteRead(messageId, polled.session.offset)
  const shown = shownRun(chatId, messageId)
  if (!shown || stop.signal.aborted) return false
  const { chat, message, run } = shown
  const words = toolsSays(chat)
  if (polled.ok && polled.stillRunning && !polled.rehydrated) {
    const now = polled.asks ? 'asking' : 'running'
    if (run.state !== now) {
      run.state = now
      message.content = toldAnew(chat, message, now === 'asking' ? words('command.asks') : words('command.goesOn'))
      save(chat)
    }
    // From here on it waits for the user, who may take an hour.
    return !polled.asks
  }
  delete run.state
  run.code = polled.ok && !polled.rehydrated ? polled.code : null
  message.content = toldAnew(chat, message, words('command.ended', { code: run.code ?? 'unknown' }))
  // Where the page was loaded anew meanwhile, nobody has written an answer.
  if (!message.content.trim()) message.content = words('command.ended', { code: run.code ?? 'unknown' })
  if (polled.ok) noteShell(chat, message, polled)
  save(chat)
  return false
}

interface ShellState {
  session: ShellRecord
  exited?: boolean
}

export function noteShell(chat: Chat, message: Message, run: ShellState): void {
  message.session84 = shellTold(
    chat.messages.filter((one) => one !== message),
    run,
  )
}

/** That the shell was begun anew is told once, not with each command from then on. */
export function shellTold(others: readonly Message[], run: ShellState): NonNullable<Message['session84']> {
  const line = sessionMsg84(run.session, run)
  const isTold = others.some(({ session84 }) => session84?.restartedAt === line.restartedAt)
  return { ...line, restarted: line.restarted && !isTold }
}

export async function answerProgram(chat: Chat, message: Message, text: string): Promise<void> {
  const run = message.terminal?.at(-1)
  if (!run || !(await typeIntoShell(chat.id, `${text}\n`))) return
  run.state = 'running'
  save(chat)
  followShell(chat.id, messageKey(message))
}

/** As Ctrl-C does. What takes no notice of it is ended with the shell, in Status. */
export async function stopProgram(chat: Chat, message: Message): Promise<void> {
  await interruptShell(chat.id)
  followShell(chat.id, messageKey(message))
}

/** Puts another sentence in the place of the one that says how far a command is. */
function toldAnew(chat: Chat, message: Message, now: string): string {
  const says = toolsSays(chat, message)
  return message.content.replace(says('command.goesOn'), () => now).replace(says('command.asks'), () => now)
}
