import { copyOf, isSame } from '#core/copy-and-compare'
import { readDevice, writeDevice } from '#core/device-store'
import { join } from '#core/join'
import { late } from '#core/late'
import { listWhere } from '#core/readers'
import { state } from '#core/state'
import { save } from '#core/storage'
import { type LifeEntry, lifeLog98List, lifeLog98Remove, putBack } from '#memory/log/life-log'
import { isRecord, listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'

/**
 * What the orders of a message have added, changed or deleted. It is kept on this device, so that an edited message counts
 * once, also after a reload, when no way back that the page held is left.
 */

interface Row {
  id: string
}

interface Came {
  of: string
  before?: Row
  after?: Row
}

interface Store {
  rows(): readonly Row[]
  remove(id: string): unknown
  put(row: Row): unknown
}

const listed = (rows: () => Row[]): Store => ({
  rows,
  remove: (id) => rows().splice(0, Number.POSITIVE_INFINITY, ...rows().filter((row) => row.id !== id)),
  put: (row) => rows().push(row),
})

const stores: Readonly<Record<string, Store>> = {
  notes: listed(() => state.notes74),
  goals: listed(() => state.goals104.list),
  tasks: listed(() => state.tracked104.list),
  ideas: listed(() => state.ideas105.list),
  meetings: listed(() => state.meetings105.list),
  log: { rows: lifeLog98List, remove: lifeLog98Remove, put: (row) => putBack(row as LifeEntry) },
  reminders: {
    rows: () => (late.schedulerMirrorRead20?.() ?? []).map(({ localId }) => ({ id: localId })),
    remove: (id) => late.dropReminderSet?.(id),
    // What was planned anew has no way back without its hours, which the page alone knows.
    put: () => undefined,
  },
}

/** What no model is shown doesn't lie about in a second place either. */
const isOpen = (row: Row) => !('isSecret' in row && row.isSecret)

export type Records = Readonly<Record<string, readonly Row[]>>

export const recordsNow = (): Records =>
  Object.fromEntries(Object.entries(stores).map(([name, { rows }]) => [name, copyOf(rows().filter(isOpen))]))

const key = 'vexora_came_v1'
const mostKept = 60

interface Kept {
  of: string
  came: Came[]
}

const readKept = (value: unknown): Kept[] =>
  listOf(value).flatMap((one) => {
    const { of, came } = recordOf(one)
    return textOf(of) ? [{ of: textOf(of), came: listWhere<Came>(isRecord)(came) ?? [] }] : []
  })

/** Notes what has changed since, as having come of a message. */
export function noteWhatCame(messageId: string, before: Records): void {
  const now = recordsNow()
  const came = Object.keys(stores).flatMap((of): Came[] => {
    const [was, is] = [before, now].map((records) => new Map(records[of]?.map((row) => [row.id, row])))
    return [...new Set([...was!.keys(), ...is!.keys()])]
      .map((id) => ({ of, before: was!.get(id), after: is!.get(id) }))
      .filter(({ before, after }) => !isSame(before, after))
  })
  if (came.length === 0) return
  writeDevice(key, [...readDevice(key, readKept), { of: messageId, came }].slice(-mostKept))
}

/** All that a message has added was deleted since, by hand or by a later order. Of what came long ago nobody knows. */
export function isGone(messageId: string): boolean {
  const came = readDevice(key, readKept).flatMap(({ of, came }) => (of === messageId ? came : []))
  const added = came.filter(({ before, after }) => !before && after)
  return added.length > 0 && added.every(({ of, after }) => !stores[of]?.rows().some(({ id }) => id === after?.id))
}

/** It was an order for the clock or the log, and tells of nothing else. */
export function isTimedOrLogged(messageId: string): boolean {
  return readDevice(key, readKept).some(
    ({ of, came }) => of === messageId && came.every((one) => one.of === 'reminders' || one.of === 'log'),
  )
}

/** What was changed since by hand or by another message stays. */
export async function takeBackWhatCame(messageId: string): Promise<void> {
  const kept = readDevice(key, readKept)
  const mine = kept.filter(({ of }) => of === messageId).flatMap(({ came }) => came)
  if (mine.length === 0) return
  writeDevice(
    key,
    kept.filter(({ of }) => of !== messageId),
  )
  for (const one of mine.reverse()) await goBack(one)
  save()
}

async function goBack({ of, before, after }: Came): Promise<void> {
  const store = stores[of]
  const { id } = before ?? after ?? {}
  const now = store?.rows().find((row) => row.id === id)
  if (!store || !id) return
  if (!after) {
    if (!now && before) await store.put(before)
    return
  }
  // It is gone already.
  if (!now) return
  const left = linesLeft(textIn(now), textIn(before), textIn(after))
  if (!before && (isSame(after, copyOf(now)) || left === '')) await store.remove(id)
  else if (of === 'log' && before) await store.put(before)
  else {
    if (before) join(now, after, before)
    if (left !== null) Object.assign(now, { text: left })
  }
}

const textIn = (row: Row | undefined) => (row && 'text' in row ? textOf(row.text) : '')

/** Of a list to which more was added since, only what this message has put there goes. Null for any other text. */
function linesLeft(now: string, before: string, after: string): string | null {
  if (!after.startsWith('- ')) return null
  const [own, was, is] = [now, before, after].map((text) => text.split('\n').filter(Boolean))
  const kept = own!.filter((line) => !is!.includes(line) || was!.includes(line))
  return [...kept, ...was!.filter((line) => !is!.includes(line) && !kept.includes(line))].join('\n')
}
