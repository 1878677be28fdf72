import { createHash } from 'node:crypto'
import { recordOf } from '#rules/record'
import { safely, textOf } from '#rules/text'
import type { Store } from '../store'
import { keepTable } from '../tables'

const most = { tasks: 50, signs: 8000 }

/** What the browser has done for the devices of one user, under the key that they share. Only its digest is kept. */
export function openTaskList(store: Store) {
  keepTable(store, 'browser_tasks', [
    `create table if not exists browser_tasks (
      owner text not null,
      id text not null,
      task text not null,
      at integer not null,
      primary key (owner, id)
    ) without rowid`,
  ])
  const digest = (key: string) => createHash('sha256').update(key).digest('hex')
  const put = store.prepare('insert or replace into browser_tasks (owner, id, task, at) values (?, ?, ?, ?)')
  const trim = store.prepare(
    `delete from browser_tasks where owner = @owner and at < (select at from browser_tasks where owner = @owner order by at desc limit 1 offset ${most.tasks - 1})`,
  )
  const list = store.prepare<[string], { task: string }>(
    `select task from browser_tasks where owner = ? order by at desc limit ${most.tasks}`,
  )
  return {
    /** News of a task take the place of what was known of it. */
    add(key: string, task: unknown): boolean {
      const id = textOf(recordOf(task).id)
      const text = JSON.stringify(task)
      if (!id || text.length > most.signs) return false
      const owner = digest(key)
      put.run(owner, id, text, Date.now())
      trim.run({ owner })
      return true
    },
    list: (key: string): object[] =>
      list.all(digest(key)).flatMap(({ task }) => safely(() => JSON.parse(task) as object, null) ?? []),
  }
}
