/*
 * Adds four lists to the type of the state, and tells under which name and by which rules each is
 * stored.
 */
import { type Fields, rows } from '#core/fields'
import type { Agent, OutboxRow, PermissionRule, SubagentJob } from '#core/records'

interface Saved {
  r6PermRules20: PermissionRule[]
  r6Agents20: Agent[]
  r6SubagentJobs20: SubagentJob[]
  r6OutboxRows20: OutboxRow[]
}

declare module '#core/state' {
  interface State extends Saved {}
}

export const fields: Fields<Saved> = {
  r6PermRules20: { stored: 'r6PermRules', ...rows, reset: true },
  r6Agents20: { stored: 'r6Agents', ...rows, reset: true },
  r6SubagentJobs20: { stored: 'r6SubagentJobs', ...rows, reset: true, changesByItself: true },
  r6OutboxRows20: {
    stored: 'r6Outbox',
    ...rows,
    // Keeps the latest rows, taking the end as newest: of 130, the first 30 aren't written.
    write: (rows) => rows.slice(-100),
    reset: true,
    changesByItself: true,
  },
}
