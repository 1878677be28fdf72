import { type IDBPDatabase, openDB } from 'idb'
import type { databases } from '#core/device-keys'
import { guard } from '#core/guard'
import { session } from '#core/state'

/** Records with an id, in a database of their own. None of this throws. */
export interface Box<Row extends { id: string }> {
  all(): Promise<Row[]>
  get(id: string): Promise<Row | undefined>
  /** False when it could be kept for the life of the page only. */
  put(row: Row): Promise<boolean>
  remove(id: string): Promise<void>
}

/** Where the browser refuses, it holds what it is given until the page closes. */
export function openBox<Row extends { id: string }>(name: keyof typeof databases, store: string): Box<Row> {
  const unstored = new Map<string, Row>()
  let opening: Promise<IDBPDatabase> | undefined
  const open = () => {
    opening ??= openDB(name, 1, {
      upgrade: (database) => void database.createObjectStore(store, { keyPath: 'id' }),
      blocking: (_, __, event) => (event.target as IDBDatabase).close(),
      terminated: () => {
        opening = undefined
      },
    })
    opening.catch(() => {
      opening = undefined
    })
    return opening
  }
  return {
    async all() {
      const stored = await guard(`Reading ${name}`, async () => (await open()).getAll(store), [])
      return [...stored.filter(({ id }) => !unstored.has(id)), ...unstored.values()]
    },
    async get(id) {
      return unstored.get(id) ?? guard(`Reading ${name}`, async () => (await open()).get(store, id), undefined)
    },
    async put(row) {
      if (session.resetting76) return false
      const isStored = await guard(
        `Storing in ${name}`,
        async () => {
          await (await open()).put(store, row)
          return true
        },
        false,
      )
      if (isStored) unstored.delete(row.id)
      else unstored.set(row.id, row)
      return isStored
    },
    async remove(id) {
      unstored.delete(id)
      await guard(`Removing from ${name}`, async () => (await open()).delete(store, id), undefined)
    },
  }
}
