/*
 * Keeps a list of tasks in memory and tells how far it has come. The methods share one array
 * through a closure, and the items handed out are the stored objects themselves, so a later status
 * change shows in them too.
 */
import { textOf } from '#rules/text'

const statuses = ['pending', 'in_progress', 'completed', 'cancelled'] as const
export type TodoStatus = (typeof statuses)[number]

export interface TodoItem {
  /** From 1 on. */
  id: number
  text: string
  status: TodoStatus
}

export interface StatusList {
  readonly items: readonly TodoItem[]
  add(text: string): TodoItem
  /** Null when there is no such item. An unknown status changes nothing. */
  setStatus(id: number | string, status: string): TodoItem | null
  /** "1/3 done, 1 in progress" */
  summary(): string
  active(): TodoItem[]
}

/** What a build still has to do. */
export function createStatusList(): StatusList {
  const items: TodoItem[] = []
  const count = (status: TodoStatus) => items.filter((item) => item.status === status).length
  return {
    items,
    add(text) {
      // Ids follow from the length, which keeps them unique as long as nothing is taken out of the
      // array.
      const item: TodoItem = { id: items.length + 1, text: textOf(text).trim(), status: 'pending' }
      items.push(item)
      return item
    },
    setStatus(id, status) {
      // The id may come as text: "2" finds item 2.
      const item = items.find((each) => each.id === Number(id))
      const known = statuses.find((name) => name === status)
      if (item && known) item.status = known
      return item ?? null
    },
    summary() {
      const [active, cancelled] = [count('in_progress'), count('cancelled')]
      // Cancelled items stay in the total: one completed and one cancelled of four give "1/4 done,
      // 1 cancelled".
      const parts = [`${count('completed')}/${items.length} done`]
      if (active > 0) parts.push(`${active} in progress`)
      if (cancelled > 0) parts.push(`${cancelled} cancelled`)
      return parts.join(', ')
    },
    active: () => items.filter(({ status }) => status === 'in_progress'),
  }
}
