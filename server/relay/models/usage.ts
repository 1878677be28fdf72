/*
 * Adds up calls and tokens by day, leg and model in one table of the store, and answers two routes
 * from it. Noting an answer first deletes the rows that are too old, then adds to today's row.
 * Reading hands out plain rows, which the routes filter and sum themselves. Days are UTC dates
 * written as eight digits, so that they sort and compare correctly as text.
 */
import { DAY_MS } from '#rules/time/calendar'
import type { Budgets, Usage, UsageTotals } from '#rules/wire/relay-routes'
import type { Store } from '../../store'
import { keepTable } from '../../tables'
import type { Capability } from '../ground'

/** What one answer has cost. */
export interface Spent {
  leg: string
  model: string
  prompt: number
  completion: number
}

/**
 * Both the longest span that can be asked for and the age after which rows go. The longest query
 * starts 29 days back, as today is one of its 30, so nothing it needs has been deleted.
 */
const longestDays = 30

/** Counts what each model has been asked, by day. Nothing of what was said is kept. */
export function openUsage(store: Store) {
  keepTable(store, 'usage', [
    `create table if not exists usage (
      day text not null,
      leg text not null,
      model text not null,
      calls integer not null,
      prompt integer not null,
      completion integer not null,
      primary key (day, leg, model)
    ) without rowid`,
  ])
  // The first answer of a day makes the row, with one call. A later one meets the primary key, and
  // the values it brought, which SQLite calls excluded, are added to those already there.
  const add = store.prepare(`insert into usage values (?, ?, ?, 1, ?, ?) on conflict do update set
    calls = calls + 1, prompt = prompt + excluded.prompt, completion = completion + excluded.completion`)
  const forget = store.prepare('delete from usage where day < ?')
  const since = store.prepare<[string], Row>('select * from usage where day >= ? order by day, leg, model')
  return {
    note({ leg, model, prompt, completion }: Spent): void {
      try {
        forget.run(dayBefore(longestDays))
        add.run(dayBefore(0), leg, model, prompt, completion)
      } catch (error) {
        // A full disk must not cost the user the answer.
        if (store.open) console.error('An answer could not be counted:', error)
      }
    },
    /** The last days, today among them. */
    read: (days: number) => since.all(dayBefore(days - 1)),
  }
}

interface Row extends Spent {
  day: string
  calls: number
}

function dayBefore(days: number): string {
  return new Date(Date.now() - days * DAY_MS).toISOString().slice(0, 10).replaceAll('-', '')
}

export const usage: Capability = (relay, { usage, models }) => {
  relay.get('/usage', (context) => {
    // A missing or unreadable number becomes NaN and then, like 0, 1. So 2.7 gives 2, -4 gives 1
    // and 99 gives 30.
    const asked = Math.floor(Number(context.req.query('days')))
    const days = Math.min(Math.max(asked || 1, 1), longestDays)
    const model = context.req.query('model')
    const rows = usage.read(days).filter((row) => !model || row.model === model)
    const byModel: Usage['byModel'] = {}
    for (const row of rows) {
      byModel[row.leg] ??= {}
      // Worked out again for each day on which the model was asked, with the same result: the sum
      // over all the days read.
      byModel[row.leg]![row.model] = totalsOf(rows.filter(({ leg, model }) => leg === row.leg && model === row.model))
    }
    const today = rows.filter(({ day }) => day === dayBefore(0))
    // Oldest first. A day without rows is listed too, with zeros.
    const each = Array.from({ length: days }, (_, index) => dayBefore(days - 1 - index))
    return context.json({
      ok: true,
      totals: totalsOf(today),
      byModel,
      days: each.map((day) => ({ day, totals: totalsOf(rows.filter((row) => row.day === day)) })),
    } satisfies Usage)
  })

  // No service tells how much it allows, so only what was spent is known, and whether it wants a pause.
  relay.get('/budgets', (context) => {
    const today = usage.read(1)
    // The list comes from the legs and not from the table, so a leg that nobody has asked today
    // still appears, with 0 spent.
    const budgets = models.legs.map(({ id }) => {
      const spent = totalsOf(today.filter(({ leg }) => leg === id)).calls
      return [id, { limit: null, spent, status: models.isLimited(id) ? 'rate-limited' : 'ok' }] as const
    })
    return context.json({ ok: true, budgets: Object.fromEntries(budgets) } satisfies Budgets)
  })
}

function totalsOf(rows: readonly Row[]): UsageTotals {
  const sum = (field: 'calls' | 'prompt' | 'completion') => rows.reduce((total, row) => total + row[field], 0)
  const [calls, prompt_tokens, completion_tokens] = [sum('calls'), sum('prompt'), sum('completion')]
  return { calls, total_tokens: prompt_tokens + completion_tokens, prompt_tokens, completion_tokens }
}
