/*
 * Keeps the user's rules that tie an event to an action, and carries them out when an event is
 * reported. Rules and one common log live in state.hooks147, and addHook147 passes what it is
 * given through normHook147 before it is stored. runHooks147 picks the enabled rules of an event,
 * awaits them in turn and puts their outcomes in front of the log. run reads that log back, to
 * hold off a task that has just run. dryRunHook147 fills a message with the sample of its event
 * and carries nothing out.
 */
import { guard } from '#core/guard'
import { randomDigits } from '#core/ids'
import type { Hook } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { isRecord } from '#rules/record'
import type { DeliveryFormat } from '#rules/records/life-records'
import { cut, messageOf, textOf } from '#rules/text'
import { postDelivery149 } from '#schedule/post-into-chat'
import { reminderNamed } from '#schedule/reminders-here'
import { schedulerRunNow20 } from '#schedule/run-now'

/** Rules of the user: when this happens, do that. They work while the app is open. */
declare module '#core/records' {
  interface Hook {
    name: string
    event: HookEvent
    action: 'post' | 'run-task'
    format: DeliveryFormat
    message: string
    /** A task by its id on the relay, or on this device. */
    taskId: string
    enabled: boolean
    createdAt: number
  }
}

/** What can happen, each with what a try shows in place of it. */
export const HOOK_EVENTS147 = {
  'build.finished': {
    label: 'When a build finishes',
    sample: { subject: 'Example build', detail: 'Finished — 3 file(s) written' },
  },
  'job.failed': {
    label: 'When a background job fails',
    sample: { subject: 'Example background job', detail: 'The background job failed (example reason).' },
  },
  'watch.changed': {
    label: 'When a watched page changes',
    sample: { subject: 'https://shop.example/kettle', detail: 'Watch check at the store: Price: $9.99.' },
  },
  'task.missed': {
    label: 'When a reminder is missed',
    sample: { subject: 'Example reminder', detail: 'skipped: missed by 30 min' },
  },
} as const
export type HookEvent = keyof typeof HOOK_EVENTS147

interface HookLog {
  hookId: string
  at: number
  event: string
  result: string
}
interface Happening {
  subject: string
  detail: string
}
const mostLogs = 50

export const logsOf = (id: string): HookLog[] =>
  state.hooks147.logs.filter((log): log is HookLog => isRecord(log) && log.hookId === id)

/**
 * Makes a complete Hook of whatever comes in: what is no record becomes {}, an unknown event
 * 'build.finished', and an action other than 'run-task' becomes 'post'. Object.hasOwn keeps out
 * inherited names such as 'toString', for which HOOK_EVENTS147 would give a function without a
 * sample. A rule is off just where enabled is exactly false, so a missing value means on.
 */
export function normHook147(given: unknown): Hook {
  const hook = isRecord(given) ? given : {}
  const event = textOf(hook.event)
  const format = textOf(hook.format)
  return {
    id: textOf(hook.id) || `hook_${Date.now().toString(36)}${randomDigits(6)}`,
    name: cut(textOf(hook.name).trim(), 80),
    event: Object.hasOwn(HOOK_EVENTS147, event) ? (event as HookEvent) : 'build.finished',
    action: hook.action === 'run-task' ? 'run-task' : 'post',
    format: format === 'letter' || format === 'widget' ? format : 'text',
    message: cut(textOf(hook.message), 500),
    taskId: textOf(hook.taskId),
    enabled: hook.enabled !== false,
    createdAt: Number(hook.createdAt) || Date.now(),
  }
}

/** Null for one without a name. */
export function addHook147(given: Partial<Hook>): Hook | null {
  const hook = normHook147(given)
  if (!hook.name) return null
  state.hooks147.list.push(hook)
  save()
  return hook
}

export function removeHook147(id: string): boolean {
  const { list } = state.hooks147
  const place = list.findIndex((hook) => hook.id === id)
  if (place < 0) return false
  list.splice(place, 1)
  save()
  return true
}

export function setHookEnabled147(id: string, on: boolean): boolean {
  const hook = state.hooks147.list.find((one) => one.id === id)
  if (!hook) return false
  hook.enabled = on
  save()
  return true
}

export function hookText147({ message }: Hook, { subject, detail }: Happening): string {
  // With a function, the text goes in as it stands; a replacement string would expand "$&" inside
  // a subject. It is one pass, so a "{detail}" that the subject itself contains stays unfilled.
  return message.replace(/\{(subject|detail)\}/g, (_, name) => (name === 'subject' ? subject : detail))
}

/** What it would do, without doing it. */
export function dryRunHook147(hook: Hook | undefined): { ok: boolean; text: string } {
  if (!hook) return { ok: false, text: 'That hook is not set up yet.' }
  if (hook.action === 'run-task') {
    const task = reminderNamed(hook.taskId)
    if (!task) return { ok: true, text: 'Would run the chosen task now (it is not on this device any more).' }
    return { ok: true, text: `Would run "${task.text || task.name || ''}" now.` }
  }
  const text = hookText147(hook, HOOK_EVENTS147[hook.event].sample)
  if (!text.trim()) return { ok: false, text: 'The message is empty — write what the hook should post.' }
  return { ok: true, text: `Would post into the chat where it happens: "${text}"` }
}

/** Runs what the user wants for an event, one after the other. A hook that fails disturbs nobody. */
export async function runHooks147(event: string, chatId: string, subject: string, detail: string): Promise<void> {
  const wanted = state.hooks147.list.filter((hook) => hook.event === event && hook.enabled !== false)
  const logs: HookLog[] = []
  for (const hook of wanted) {
    const result = await run(hook, chatId, { subject, detail }).catch(
      (error: unknown) => `failed: ${cut(messageOf(error), 200)}`,
    )
    logs.push({ hookId: hook.id!, at: Date.now(), event, result: cut(result, 300) })
  }
  if (logs.length === 0) return
  // The old logs are read here, after the awaits, so entries that another call wrote meanwhile are
  // kept. New ones stand in front, which lets run and the screen meet later calls first. The limit
  // of 50 is shared by all hooks, not counted for each.
  state.hooks147.logs = [...logs, ...state.hooks147.logs].slice(0, mostLogs)
  save()
}

const ranTask = 'ran task'
/** What a task does may be what it is run for: a page that changes with each look would have it looked at for ever. */
const restMs = 60_000

async function run(hook: Hook, chatId: string, happening: Happening): Promise<string> {
  if (hook.action === 'run-task') {
    if (!hook.taskId) return 'failed: no task chosen'
    // Only a result equal to ranTask counts, so a failed or skipped run holds nothing off. After a
    // run at 12:00:00, an event at 12:00:40 is skipped and one at 12:01:00 runs again. Rewording
    // ranTask would cut off the logs already stored.
    const last = logsOf(hook.id!).find(({ result }) => result === ranTask)
    if (last && Date.now() - last.at < restMs) return 'skipped: it has just run'
    const { ok, error } = await schedulerRunNow20(hook.taskId)
    return ok ? ranTask : `failed: ${error || 'could not start'}`
  }
  const chat = state.chats[chatId]
  if (!chat) return 'skipped: no chat for this event'
  const body = hookText147(hook, happening)
  if (!body.trim()) return 'failed: the message is empty'
  const { name: title, format, message: asked } = hook
  const post = () => postDelivery149(chat, { title, body, format, quotes: true, asked })
  return (await guard('Posting for a hook', post, null)) ? 'posted' : 'failed: could not post'
}
