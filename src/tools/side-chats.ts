import { late } from '#core/late'
import type { Chat } from '#core/records'
import { isTemporary } from '#core/temporary'
import { askBeside } from '#models/ask'
import { cut } from '#rules/text'

export interface SideTask {
  /** Takes the place of what the model is told of its part. */
  seed?: string
  /** Gets the whole answer so far with each piece. */
  onText?: (text: string) => void
  stop?: AbortSignal
}

export type SideAnswer = { ok: true; output: string } | { ok: false; reason: string }

const mostAtOnce = 8
/** The chats that have one running. */
const owners = new Set<string>()

const usualSeed = 'You are a side helper inside this same chat. Answer this one task only, in one reply, then stop.'

/** Answers one task from a chat's recent turns, without becoming a turn of it. The caller decides what to show. */
export async function runSubChat20(chat: Chat, task: string, options: SideTask = {}): Promise<SideAnswer> {
  if (owners.has(chat.id)) return { ok: false, reason: 'a side conversation cannot start another one' }
  if (owners.size >= mostAtOnce) return { ok: false, reason: 'too many side conversations at once (8)' }
  owners.add(chat.id)
  const { seed = usualSeed, onText, stop } = options
  const title = `Side conversation: ${cut(task, 80)}`
  let job: { id: string; title: string } | undefined
  let isDone = false
  try {
    // Of a temporary chat nothing may stay.
    if (!isTemporary(chat)) job = await late.r6StartSubJob20('subagent', title, { chatId: chat.id })
    const parts = [job && (await late.spawnInstructions(job)), seed, turnsOf(chat), `Task: ${task}`]
    const { text, failure } = await askBeside(chat, parts.filter(Boolean).join('\n\n'), { onText, stop })
    const output = text.trim()
    isDone = !failure && output !== ''
    return isDone ? { ok: true, output } : { ok: false, reason: output || 'the side conversation came back empty' }
  } finally {
    owners.delete(chat.id)
    if (job) void late.r6SettleSubJob20(job.id, isDone ? 'done' : 'failed')
  }
}

const mostTurns = 6
const longestTurn = 500

function turnsOf({ messages }: Chat): string {
  const turns = messages
    .filter(({ role, hidden71 }) => !hidden71 && (role === 'user' || role === 'assistant'))
    .slice(-mostTurns)
    .map(({ role, content }) => `${role === 'user' ? 'User' : 'Vexora'}: ${cut(content, longestTurn)}`)
  return `Completed turns so far:\n${turns.join('\n') || '(none)'}`
}
