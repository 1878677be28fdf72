import { cut, oneLine, textOf } from '#rules/text'
import { DAY_MS } from '#rules/time/calendar'
import type { JournalEntry } from '#rules/wire/service-routes'
import type { Store } from '../store'
import { keepTable } from '../tables'
import type { Parameters } from './service'

/** What was asked of connected services lately, by whoever it was: the app, a model, or a watch while nobody looks. */
export interface Journal {
  note(install: string, done: Pick<JournalEntry, 'service' | 'op' | 'outcome'>, params: Parameters): void
  /** The newest first. */
  of(install: string): JournalEntry[]
  clear(install: string): void
}

const rememberedMs = 30 * DAY_MS
/** What others are told, and how many of something are wanted, says nothing of where it was. */
const untold = /^(?:body|text|message|content|values|files|description|notes|per_page|limit|max\w*|page|sort|time\w*)$/i

/** The same asked again is one line, or a watch would fill the list within a day. */
export function openJournal(store: Store): Journal {
  keepTable(store, 'journal', [
    `create table if not exists journal (
      install text not null,
      service text not null,
      op text not null,
      target text not null,
      outcome text not null,
      at integer not null,
      times integer not null,
      primary key (install, service, op, target)
    ) without rowid`,
  ])
  const keep = store.prepare(
    `insert into journal values (@install, @service, @op, @target, @outcome, @at, 1)
     on conflict do update set outcome = @outcome, at = @at, times = times + 1`,
  )
  const forget = store.prepare<[number]>('delete from journal where at < ?')
  const clear = store.prepare<[string]>('delete from journal where install = ?')
  const all = store.prepare<[string], JournalEntry>(
    'select service, op, target, outcome, at, times from journal where install = ? order by at desc limit 200',
  )
  return {
    note(install, done, params) {
      forget.run(Date.now() - rememberedMs)
      if (install) keep.run({ ...done, install, target: targetOf(params), at: Date.now() })
    },
    of(install) {
      forget.run(Date.now() - rememberedMs)
      return all.all(install)
    },
    clear: (install) => void clear.run(install),
  }
}

function targetOf(params: Parameters): string {
  const told = Object.entries(params).filter(([name, value]) => !untold.test(name) && typeof value !== 'object')
  return cut(oneLine(told.map(([, value]) => textOf(value)).join(' ')), 80)
}
