import type { Store } from '../store'
import { keepTable } from '../tables'

/** "ask" shows drafts only where the user has just said so. */
export type Drafts = 'allow' | 'ask' | 'deny'

export interface DraftChoices {
  of(install: string): Drafts
  keep(install: string, shown: Drafts): void
}

/** Whether searches of the mail find drafts, as each device wants it. */
export function openDrafts(store: Store): DraftChoices {
  keepTable(store, 'gmail_drafts', [
    'create table if not exists gmail_drafts (install text primary key, shown text not null) without rowid',
  ])
  const shown = store.prepare<[string], { shown: Drafts }>('select shown from gmail_drafts where install = ?')
  const keep = store.prepare('insert or replace into gmail_drafts (install, shown) values (?, ?)')
  return {
    of: (install) => shown.get(install)?.shown ?? 'allow',
    keep: (install, choice) => void keep.run(install, choice),
  }
}
