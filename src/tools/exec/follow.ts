import { changed } from '#chats/changed'
import { showOutput } from '#chats/terminal-card'
import type { Chat, Message } from '#core/records'
import { settledLines } from '#tools/exec/helpers'
import { isLive, sessionGet84 } from '#tools/exec/record'
import { interruptShell, SESSION84_STORED_OUT_CAP, sessionMsg84, sessionPoll84, typeIntoShell } from '#tools/exec/shell'

const followed = new Map<string, { stop: AbortController; over: Promise<void> }>()

/** A program that goes on after its turn, or over a reload of the page, shows what it does until it ends. */
export function followShell(chat: Chat, message: Message): void {
  if (followed.has(chat.id)) return
  const stop = new AbortController()
  const over = follow(chat, message, stop).finally(() => followed.delete(chat.id))
  followed.set(chat.id, { stop, over })
}

/** The next command is about to run: what runs already goes on in the background, and the shell speaks of the new one. */
export async function leaveShell(chat: Chat): Promise<void> {
  const { stop, over } = followed.get(chat.id) ?? {}
  stop?.abort()
  await over
  for (const { terminal = [] } of chat.messages) for (const run of terminal) if (run.state) run.state = 'left'
}

async function follow(chat: Chat, message: Message, stop: AbortController): Promise<void> {
  while (isStillShown(message) && !stop.signal.aborted) {
    if (!isLive(sessionGet84(chat.id))) return settle(chat, message)
    if (!(await lookAgain(chat, message, stop))) return void changed(chat)
  }
}

const isStillShown = ({ terminal }: Message) => ['running', 'asking'].includes(terminal?.at(-1)?.state ?? '')

async function lookAgain(chat: Chat, message: Message, stop: AbortController): Promise<boolean> {
  const run = message.terminal!.at(-1)!
  const polled = await sessionPoll84(chat.id, {
    maxWaitMs: 20_000,
    ctrl: stop,
    onChunk(text) {
      run.out = settledLines(((run.out ?? '') + text).slice(-SESSION84_STORED_OUT_CAP))
      showOutput(message)
    },
  })
  if (!polled.ok) return true
  if (stop.signal.aborted) return true
  const { idle, exited, code, asks, rehydrated, session } = polled
  if (idle || exited || rehydrated) {
    delete run.state
    run.code = rehydrated ? null : code
    message.session84 = sessionMsg84(session, { exited })
    return false
  }
  const state = asks ? 'asking' : 'running'
  if (run.state === state && asks) return pauseWhileAsking()
  run.state = state
  changed(chat)
  return true
}

/** It waits for the user, who may take an hour. */
const pauseWhileAsking = () => new Promise<true>((goOn) => setTimeout(goOn, 3000, true))

function settle(chat: Chat, message: Message): void {
  for (const run of message.terminal ?? []) delete run.state
  changed(chat)
}

export async function answerProgram(chat: Chat, message: Message, text: string): Promise<void> {
  const run = message.terminal?.at(-1)
  if (!run || !(await typeIntoShell(chat.id, `${text}\n`))) return
  run.state = 'running'
  changed(chat)
  followShell(chat, message)
}

/** As Ctrl-C does. What takes no notice of it is ended with the shell, in Status. */
export async function stopProgram(chat: Chat): Promise<void> {
  await interruptShell(chat.id)
}
