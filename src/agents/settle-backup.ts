import { settleCopy } from '#chats/settle-copy'
import type { Chat } from '#core/records'
import { fields, type State } from '#core/state'
import { isRecord, listOf, recordOf } from '#rules/record'

/**
 * Restoring brings back what was. It begins nothing and allows nothing: anybody may have written the file, and whoever has
 * made it themselves was asked on another day. Routines and all else with a time wait too, as `settings-lists` sees to.
 */
const settled: { [Name in keyof State]?: (value: State[Name]) => State[Name] } = {
  chats: (chats) => Object.fromEntries(Object.entries(chats).map(([id, chat]) => [id, settleChat(chat)])),
  r6PermRules20: withoutAllowed,
  r6Agents20: (agents) => agents.map(boundAgent),
  teamAgents129: (agents) => agents.map(boundAgent),
  approvals105: () => ({ list: [] }),
  hooks147: (hooks) => ({
    ...hooks,
    list: hooks.list.map((hook) => (recordOf(hook).action === 'run-task' ? { ...hook, enabled: false } : hook)),
  }),
  r6SubagentJobs20: () => [],
  r6OutboxRows20: () => [],
}

/** Changes what a file holds before it becomes the saved state. */
export function settleBackup(data: Record<string, unknown>): void {
  for (const name of Object.keys(settled) as (keyof State)[]) settleField(name, data)
}

function settleField<Name extends keyof State>(name: Name, data: Record<string, unknown>): void {
  const { stored = name, read } = fields[name]
  if (!Object.hasOwn(data, stored)) return
  const value = read(data[stored])
  // What can't be read is passed over by the next start, too.
  if (value === undefined) delete data[stored]
  else data[stored] = settled[name]!(value as State[Name])
}

/** What was on its way when the file was made goes out when the user presses "Try again". */
function settleChat(chat: Chat): Chat {
  const waiting = new Set(listOf(chat.queuedTurns70).map((row) => recordOf(row).msgId20))
  const last = chat.messages.at(-1)
  const unsent = chat.messages.filter(
    (message) =>
      message.role === 'user' &&
      (message.sendState20 === 'sending' ||
        (message.id20 && waiting.has(message.id20)) ||
        (message === last && chat.pendingGen57)),
  )
  settleCopy(chat)
  for (const message of unsent) message.sendState20 = 'failed'
  return chat
}

function boundAgent<Agent extends object>(agent: Agent): Agent {
  return 'permissions' in agent ? { ...agent, permissions: withoutAllowed(listOf(agent.permissions)) } : agent
}

function withoutAllowed<Rule>(rules: Rule[]): Rule[] {
  return rules.filter((rule) => isRecord(rule) && ['ask', 'deny'].includes(String(rule.effect)))
}
