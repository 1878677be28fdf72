import { randomBytes } from 'node:crypto'
import { chmodSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'

export type Store = Database.Database

/** One file holds all that the relay keeps. What it has answered for is on the disk, whatever ends the process. */
export function openStore(folder: string): Store {
  const file = join(folder, 'vexora.db')
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    const store = new Database(file)
    chmodSync(store.name, 0o600)
    store.pragma('journal_mode = wal')
    store.pragma('synchronous = full')
    store.pragma('busy_timeout = 5000')
    // Otherwise what a user deletes can still be read in the file.
    store.pragma('secure_delete = on')
    return store
  } catch (error) {
    throw explained(error, file)
  }
}

const damaged =
  "is damaged. Move it elsewhere, or put a copy of it in its place: the next start makes a new one if it's gone."
const notWritable =
  "can't be written. Give your user the right to write into its folder, or choose another with DATA_DIR."
const diskFull = "can't be written, since the disk is full. Make room there, or choose another folder with DATA_DIR."

const remedies: readonly [code: RegExp, remedy: string][] = [
  [/^SQLITE_(NOTADB|CORRUPT)/, damaged],
  [/^(SQLITE_(CANTOPEN|READONLY|PERM)|EACCES|EPERM|EROFS|ENOTDIR|EEXIST)/, notWritable],
  [/^(SQLITE_FULL|ENOSPC)/, diskFull],
]

/** For whoever starts Vexora and reads nothing but this one line. */
function explained(error: unknown, file: string): unknown {
  const code = String((error as NodeJS.ErrnoException).code)
  const remedy = remedies.find(([pattern]) => pattern.test(code))?.[1]
  return remedy ? new Error(`${file} ${remedy}`, { cause: error }) : error
}

/** The token that the page shows the relay. It stays the same, so that open pages survive a restart. */
export function clientToken(folder: string): string {
  return ownFile(folder, 'client-token', () => randomBytes(12).toString('hex'), /^[0-9a-f]{24}$/)
}

/** A line that the first start has written, for this server alone. */
export function ownFile(folder: string, name: string, make: () => string, form: RegExp): string {
  const file = join(folder, name)
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    writeFileSync(file, make(), { mode: 0o600, flag: 'wx' })
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw explained(error, file)
  }
  const line = readFileSync(file, 'utf8').trim()
  if (form.test(line)) return line
  throw new Error(`${file} is damaged. Delete it, and the next start makes a new one.`)
}
