import { type ChildProcess, spawn } from 'node:child_process'
import { createHash, randomBytes } from 'node:crypto'
import {
  chmodSync,
  chownSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmdir,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'

/** A sandbox is never entered as root, who could change the system from there. Nobody's files have this owner. */
export const isRoot = process.getuid?.() === 0
const nobody = 65_534
export const user: { uid?: number; gid?: number } = isRoot ? { uid: nobody, gid: nobody } : {}

const prefix = 'vexora-commands-'

/** Where files of commands lie. What root keeps in its own folders nobody else could reach, so they lie elsewhere then. */
export function placeOf(dataDir: string): string {
  const name = createHash('sha256').update(dataDir).digest('hex').slice(0, 16)
  return isRoot ? join(tmpdir(), prefix + name) : join(dataDir, 'commands')
}

/** The same, made ready for them. */
export function placeFor(dataDir: string): string {
  const place = placeOf(dataDir)
  mkdirSync(place, { recursive: true, mode: 0o711 })
  const { uid } = lstatSync(place)
  // Somebody else on this machine could have made it before us, to read along.
  if (uid !== process.getuid?.() || !lstatSync(place).isDirectory())
    throw new Error(`${place} belongs to somebody else.`)
  chmodSync(place, 0o711)
  if (isRoot) {
    // A half-written name would let another server take this place for an orphan.
    const unfinished = join(place, `owner-${process.pid}`)
    writeFileSync(unfinished, dataDir, { mode: 0o600 })
    renameSync(unfinished, join(place, 'owner'))
    sweepOrphans()
  }
  return place
}

/** Its server is gone, and all commands with it. */
function removePlace(place: string): void {
  spawn('rm', ['-rf', '--', place], { stdio: 'ignore' }).on('error', () => undefined)
}

/** Whoever deletes the folder of a server can't know of this one. */
function sweepOrphans(): void {
  for (const name of readdirSync(tmpdir())) {
    const place = join(tmpdir(), name)
    if (name.startsWith(prefix) && isOrphan(place)) removePlace(place)
  }
}

function isOrphan(place: string): boolean {
  try {
    return !existsSync(readFileSync(join(place, 'owner'), 'utf8'))
  } catch {
    // Another server may be making it or clearing it away at this moment.
    return false
  }
}

/** The folder of a chat: the same name finds the same files. */
export function chatFolder(place: string, name: string): string {
  const folder = join(place, `chat-${createHash('sha256').update(name).digest('hex').slice(0, 32)}`)
  return made(folder)
}

export function makeFolder(place: string, kind: string): string {
  return made(join(place, `${kind}-${randomBytes(8).toString('hex')}`))
}

/**
 * A command may still run and put a link where a folder was, which would lead whoever deletes by names to files of the
 * user. `rm` follows none, and here it has no more rights than the command had.
 */
export function removeFolder(folder: string): void {
  const remove = runAs(user, folder)
  remove.on('error', () => undefined)
  // What lies in it is gone then. The folder itself may belong to a place of ours.
  remove.on('close', () => {
    if (isRoot) rmdir(folder, () => undefined)
  })
}

function runAs(owner: typeof user, folder: string): ChildProcess {
  try {
    return spawn('rm', ['-rf', '--', folder], { stdio: 'ignore', ...owner })
  } catch {
    // Where there is no other user there is no sandbox either, and commands have all rights anyway.
    return spawn('rm', ['-rf', '--', folder], { stdio: 'ignore' })
  }
}

/** For the user that commands run as, and nobody else. */
export function made(folder: string): string {
  // What lies among temporary files may have been cleared away.
  mkdirSync(dirname(folder), { recursive: true, mode: 0o711 })
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  try {
    if (isRoot) chownSync(folder, nobody, nobody)
  } catch {
    // Some containers know no other user. There is no sandbox then, and the trial of one says so.
  }
  return folder
}
