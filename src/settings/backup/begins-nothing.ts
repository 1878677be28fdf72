import { settleRestored } from '#chats/settle-copy'
import { fields, type State } from '#core/state'
import { isRecord, listOf, recordOf } from '#rules/record'
import { statusOf } from '#studio/read-runs'
import type { RunRecord } from '#studio/types'

/**
 * Restoring brings back what was. It begins nothing and allows nothing: anybody may have written the file, and whoever has
 * made it themselves was asked on another day. Routines and all else with a time wait too, as `settings-lists` sees to.
 */
const settled: { [Name in keyof State]?: (value: State[Name]) => State[Name] } = {
  chats: (chats) => Object.fromEntries(Object.entries(chats).map(([id, chat]) => [id, settleRestored(chat)])),
  r6PermRules20: withoutAllowed,
  r6Agents20: (agents) => agents.map(boundAgent),
  teamAgents129: (agents) => agents.map(boundAgent),
  approvals105: () => ({ list: [] }),
  hooks147: (hooks) => ({
    ...hooks,
    list: hooks.list.map((hook) => (recordOf(hook).action === 'run-task' ? { ...hook, enabled: false } : hook)),
  }),
  genRuns136: ({ list }) => ({ list: list.map(canceled) }),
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

/** The next start would order the pictures once more. */
function canceled(run: RunRecord): RunRecord {
  const rows = run.rows.map((row) => (row.status === 'running' ? { ...row, status: 'canceled' as const } : row))
  return { ...run, rows, status: statusOf(rows) }
}

function boundAgent<Agent extends object>(agent: Agent): Agent {
  return 'permissions' in agent ? { ...agent, permissions: withoutAllowed(listOf(agent.permissions)) } : agent
}

function withoutAllowed<Rule>(rules: Rule[]): Rule[] {
  return rules.filter((rule) => isRecord(rule) && ['ask', 'deny'].includes(String(rule.effect)))
}
