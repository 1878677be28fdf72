/*
 * Sums up recorded model calls, and asks a relay for usage and budgets. `sessionStats` filters the
 * records once, then draws each total from the same kept list. The two fetchers share `read`,
 * which turns a failure into a value instead of throwing. `budgetStatus` judges one budget entry
 * by itself. Loose input is tolerated throughout: what is no finite number counts as 0.
 */
import { isRecord, listOf, recordOf } from '#rules/record'
import { messageOf, textOf } from '#rules/text'

export interface UsageFilters {
  from?: number | string
  to?: number | string
  project?: string
  toolMode?: string
  chatId?: string
  timezone?: string
}

export interface UsageStats {
  /** As they were given. */
  filters: Record<'from' | 'to' | 'project' | 'timezone' | 'toolMode', unknown>
  records: number
  totals: {
    calls: number
    tokens: number
    cost: number
    byProvider: Record<string, number>
    byModel: Record<string, number>
  }
}

const counted = ['tokens', 'inputTokens', 'outputTokens']

/** Adds up what model calls have used, as far as the filters let them through. */
export function sessionStats(records: unknown, filters?: UsageFilters | null): UsageStats {
  const given = recordOf(filters)
  // A bound that is absent or can't be read becomes infinite, so it shuts nothing out.
  const from = instantOf(given.from) ?? Number.NEGATIVE_INFINITY
  const to = instantOf(given.to) ?? Number.POSITIVE_INFINITY
  const names = ['project', 'toolMode', 'chatId'].filter((name) => textOf(given[name]) !== '')
  const kept = listOf(records)
    .filter(isRecord)
    .filter((record) => {
      // A record without a readable time counts as 1970: it drops out once `from` is later than
      // that, but passes when only a later `to` is set.
      const at = instantOf(record.at) ?? 0
      return at >= from && at <= to && names.every((name) => textOf(record[name]) === textOf(given[name]))
    })
  // Numeric strings count too: { inputTokens: 10, outputTokens: '5' } and { tokens: 7 } make 22
  // together.
  const sum = (members: string[]) =>
    kept.reduce((total, record) => total + members.reduce((more, name) => more + numberOf(record[name]), 0), 0)
  const echo = (name: string) => given[name] || null
  return {
    filters: {
      from: echo('from'),
      to: echo('to'),
      project: echo('project'),
      timezone: echo('timezone'),
      toolMode: echo('toolMode'),
    },
    records: kept.length,
    totals: {
      calls: kept.length,
      tokens: sum(counted),
      cost: Number(sum(['cost']).toFixed(6)),
      byProvider: countBy(kept, 'provider'),
      byModel: countBy(kept, 'model'),
    },
  }
}

function countBy(records: readonly Record<string, unknown>[], member: string): Record<string, number> {
  // A Map, so that a model named "constructor" starts from 0 and not from a member that plain
  // objects inherit.
  const counts = new Map<string, number>()
  for (const record of records) {
    const name = textOf(record[member]) || 'unknown'
    counts.set(name, (counts.get(name) ?? 0) + 1)
  }
  return Object.fromEntries(counts)
}

/** Null where it says no time. */
function instantOf(value: unknown): number | null {
  if (value === undefined || value === null || value === '') return null
  // Numbers are taken as milliseconds since 1970; anything else is parsed as the text of a date.
  const instant = typeof value === 'number' ? value : Date.parse(textOf(value))
  return Number.isFinite(instant) ? instant : null
}

function numberOf(value: unknown): number {
  // Other types give 0 before `Number` sees them, since it would turn true into 1.
  const number = typeof value === 'string' || typeof value === 'number' ? Number(value) : 0
  return Number.isFinite(number) ? number : 0
}

/** Whoever hands it over adds what the relay wants to see in each request. */
export type Ask = (route: string) => Promise<Pick<Response, 'ok' | 'json'> | null | undefined>

type Read<Name extends string> = ({ ok: true } & Record<Name, unknown>) | { ok: false; error: string }

export function fetchUsage(ask: Ask): Promise<Read<'usage'>> {
  return read(ask, 'usage')
}

export function fetchBudgets(ask: Ask): Promise<Read<'budgets'>> {
  return read(ask, 'budgets')
}

/**
 * The name serves three times: 'usage' asks for "/usage", puts the answer under `usage`, and fails
 * as "usage-unavailable".
 */
async function read<Name extends string>(ask: Ask, name: Name): Promise<Read<Name>> {
  try {
    const response = await ask(`/${name}`)
    if (!response?.ok) return { ok: false, error: `${name}-unavailable` }
    // The await has to stay inside the try, or a body that isn't JSON would reject instead of
    // giving `ok: false`.
    return { ok: true, [name]: await response.json() } as Read<Name>
  } catch (error) {
    return { ok: false, error: messageOf(error) }
  }
}

export interface BudgetStatus {
  status: 'ok' | 'exhausted' | 'rate-limited' | 'unknown'
  spent: number
  limit: number | null
  remaining: number | null
}

/** How one provider's budget stands. */
export function budgetStatus(budget: unknown): BudgetStatus {
  const entry = recordOf(budget)
  const spent = numberOf(entry.spent)
  const limit = numberOf(entry.limit)
  // Without a positive limit there is nothing to measure against, so even an entry marked as
  // rate-limited comes out as unknown.
  if (limit <= 0) return { status: 'unknown', spent, limit: null, remaining: null }
  // The mark outranks the sums: 12 spent of 10 is rate-limited with it and exhausted without.
  // Spending exactly the limit is exhausted too.
  const status = entry.status === 'rate-limited' ? 'rate-limited' : spent >= limit ? 'exhausted' : 'ok'
  return { status, spent, limit, remaining: Math.max(0, limit - spent) }
}
