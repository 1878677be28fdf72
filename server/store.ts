import { randomBytes } from 'node:crypto'
import { chmodSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'

export type Store = Database.Database

/** One file holds all that the relay keeps. What it has answered for is on the disk, whatever ends the process. */
export function openStore(folder: string): Store {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const store = new Database(join(folder, 'vexora.db'))
  chmodSync(store.name, 0o600)
  store.pragma('journal_mode = wal')
  store.pragma('synchronous = full')
  store.pragma('busy_timeout = 5000')
  return store
}

/** The token that the page shows the relay. It stays the same, so that open pages survive a restart. */
export function clientToken(folder: string): string {
  const file = join(folder, 'client-token')
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  try {
    writeFileSync(file, randomBytes(12).toString('hex'), { mode: 0o600, flag: 'wx' })
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
  }
  const token = readFileSync(file, 'utf8').trim()
  if (/^[0-9a-f]{24}$/.test(token)) return token
  throw new Error(`${file} holds no client token. Delete it, and the next start makes a new one.`)
}
