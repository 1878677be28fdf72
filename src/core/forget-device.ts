import { databases, deviceKeys } from '#core/device-keys'
import { guard } from '#core/guard'
import { emptyStore, STORE } from '#core/record-store'

/** Removes all that tells of the user from this device, as the table of its keys says. */
export async function forgetDevice(): Promise<void> {
  const gone = namesOf(deviceKeys)
  const isGone = (key: string) => gone.some((name) => (name.endsWith(':') ? key.startsWith(name) : key === name))
  const clear = () => {
    for (const key of Object.keys(localStorage).filter(isGone)) localStorage.removeItem(key)
  }
  guard('Clearing the keys of this device', clear, undefined)
  const drop = (name: string) => (name === STORE ? emptyStore() : dropDatabase(name))
  await Promise.all(namesOf(databases).map((name) => guard(`Deleting ${name}`, () => drop(name), undefined)))
}

const namesOf = (table: Record<string, string>) => Object.keys(table).filter((name) => table[name] === 'reset')

/** One that is still in use goes as soon as the page does. */
function dropDatabase(name: string): Promise<void> {
  return new Promise((done, failed) => {
    const request = indexedDB.deleteDatabase(name)
    request.onsuccess = () => done()
    request.onblocked = () => done()
    request.onerror = () => failed(request.error)
  })
}
