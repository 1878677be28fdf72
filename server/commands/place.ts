import { createHash, randomBytes } from 'node:crypto'
import { chmodSync, chownSync, lstatSync, mkdirSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** A sandbox is never entered as root, who could change the system from there. Nobody's files have this owner. */
export const isRoot = process.getuid?.() === 0
const nobody = 65_534
export const user: { uid?: number; gid?: number } = isRoot ? { uid: nobody, gid: nobody } : {}

/** Where files of commands lie. What root keeps in its own folders nobody else could reach, so they lie elsewhere then. */
export function placeFor(dataDir: string): string {
  const name = createHash('sha256').update(dataDir).digest('hex').slice(0, 16)
  const place = isRoot ? join(tmpdir(), `vexora-commands-${name}`) : join(dataDir, 'commands')
  mkdirSync(place, { recursive: true, mode: 0o711 })
  const { uid } = lstatSync(place)
  // Somebody else on this machine could have made it before us, to read along.
  if (uid !== process.getuid?.() || !lstatSync(place).isDirectory())
    throw new Error(`${place} belongs to somebody else.`)
  chmodSync(place, 0o711)
  return place
}

/** The folder of a chat: the same name finds the same files. */
export function chatFolder(place: string, name: string): string {
  const folder = join(place, `chat-${createHash('sha256').update(name).digest('hex').slice(0, 32)}`)
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  if (isRoot) chownSync(folder, nobody, nobody)
  return folder
}

export function makeFolder(place: string, kind: string): string {
  const folder = join(place, `${kind}-${randomBytes(8).toString('hex')}`)
  mkdirSync(folder, { mode: 0o700 })
  if (isRoot) chownSync(folder, nobody, nobody)
  return folder
}
