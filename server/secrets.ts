import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { ownFile, type Store } from './store'
import { keepTable } from './tables'

/**
 * Keys and passwords that users type on the page. They lie encrypted in the store, so that a copy of it tells nothing,
 * and leave this server only towards the service that they open: never to the page, a log, an export or a prompt.
 */
export interface Secrets {
  put(name: string, secret: string): void
  has(name: string): boolean
  use(name: string): string | null
  /** True when there was one. */
  remove(name: string): boolean
}

const cipher = 'aes-256-gcm'
const nonceLength = 12
const tagLength = 16

export function openSecrets(store: Store, folder: string): Secrets {
  const key = Buffer.from(
    ownFile(folder, 'secrets-key', () => randomBytes(32).toString('hex'), /^[0-9a-f]{64}$/),
    'hex',
  )
  keepTable(store, 'secrets', [
    'create table if not exists secrets (name text primary key, sealed blob not null) without rowid',
  ])
  const put = store.prepare('insert or replace into secrets (name, sealed) values (?, ?)')
  const get = store.prepare<[string], { sealed: Buffer }>('select sealed from secrets where name = ?')
  const remove = store.prepare('delete from secrets where name = ?')

  function use(name: string): string | null {
    const sealed = get.get(name)?.sealed
    if (!sealed) return null
    try {
      const opened = createDecipheriv(cipher, key, sealed.subarray(0, nonceLength))
      opened.setAAD(Buffer.from(name))
      opened.setAuthTag(sealed.subarray(nonceLength, nonceLength + tagLength))
      return Buffer.concat([opened.update(sealed.subarray(nonceLength + tagLength)), opened.final()]).toString()
    } catch {
      // Sealed with another key, as when the store was copied without it. The user has to enter it anew.
      return null
    }
  }

  return {
    put(name, secret) {
      const nonce = randomBytes(nonceLength)
      const sealing = createCipheriv(cipher, key, nonce)
      // The name belongs to it, so that nobody can put one secret in another's place.
      sealing.setAAD(Buffer.from(name))
      const sealed = Buffer.concat([sealing.update(secret, 'utf8'), sealing.final()])
      put.run(name, Buffer.concat([nonce, sealing.getAuthTag(), sealed]))
    },
    has: (name) => use(name) !== null,
    use,
    remove: (name) => remove.run(name).changes > 0,
  }
}
