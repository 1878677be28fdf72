import { openBox } from '#core/device-database'
import { guard } from '#core/guard'
import { state } from '#core/state'
import { installCreds } from '#relay/device-secret'
import { inLine } from '#rules/in-line'
import { roleAccept134, roleLabel134 } from '#studio/media-roles'
import type { LibraryRecord, MediaKind } from '#studio/types'

/** The files that were picked for pictures and videos. They stay on this device until one of them is sent with an order. */
interface Stored extends Omit<LibraryRecord, 'url'> {
  blob: Blob
}

const most = 40
const mostBytes = { video: 104_857_600, other: 26_214_400 }

const files = openBox<Stored>('vexora-gen-uploads', 'uploads')
const inTurn = inLine()
/** An address holds until its file is removed, so whoever shows one need not ask again. */
const addresses = new Map<string, string>()
/** Of temporary chats, which leave nothing behind. */
const passing = new Map<string, Pick<Stored, 'name' | 'blob'>>()

export function kindOfFile135({ type }: Pick<File, 'type'>): MediaKind {
  return type.startsWith('video/') ? 'video' : type.startsWith('audio/') ? 'audio' : 'image'
}

/** Newest first. What is attached in the studio is always among them. */
export async function loadUploads135(): Promise<LibraryRecord[]> {
  const [kept] = split(await files.all())
  return kept.map(recordOf)
}

/** The file itself, for an order that takes it along. */
export async function uploadedFile(id: string): Promise<{ name: string; blob: Blob } | undefined> {
  return passing.get(id) ?? files.get(id)
}

/** Takes a picked file in, or says in a sentence why not. */
export async function uploadMedia135(
  file: File | null | undefined,
  role: string,
): Promise<{ ok: true; record: LibraryRecord } | { ok: false; error: string }> {
  const error = refusal(file, role)
  if (error) return { ok: false, error }
  const record = await guard('Keeping a file', () => rememberUpload135(file!), null)
  if (record) return { ok: true, record }
  return {
    ok: false,
    error: `Upload failed — the uploads library could not store "${file!.name}". Check the uploads library is ready, then retry.`,
  }
}

function refusal(file: File | null | undefined, role: string): string {
  if (!file?.name) return 'Choose a file first.'
  const [kind, accepted] = [kindOfFile135(file), roleAccept134(role).split(',').filter(Boolean)]
  if (file.type && accepted.length > 0 && !accepted.includes(file.type)) {
    return `"${file.name}" is not a supported ${kind} file for ${roleLabel134(role)}.`
  }
  if (file.size <= (kind === 'video' ? mostBytes.video : mostBytes.other)) return ''
  const advice = kind === 'video' ? '100MB. Please use a shorter clip.' : '25MB. Please use a smaller file.'
  return `${file.name} is larger than ${advice}`
}

/** Keeps a file for as long as the page lives, and lists it nowhere. */
export function keepPassing(file: File): string {
  const id = newUploadId()
  passing.set(id, { name: file.name, blob: file })
  return id
}

/** A file that is picked again is the same record, moved to the front. */
export function rememberUpload135(file: File): Promise<LibraryRecord> {
  return inTurn(async () => {
    const path = genUploadPath135(
      guard('Naming this device', () => installCreds().id, ''),
      file.name,
    )
    const all = await files.all()
    const same = await firstWhere(all, async (one) => one.path === path && (await hasSameBytes(one.blob, file)))
    const row: Stored = {
      id: same?.id ?? newUploadId(),
      kind: kindOfFile135(file),
      name: file.name.slice(0, 200),
      createdAt: Date.now(),
      path,
      size: file.size,
      blob: file,
    }
    await files.put(row)
    const [, beyond] = split([row, ...all.filter(({ id }) => id !== row.id)])
    for (const { id } of beyond) await forget(id)
    return recordOf(row)
  })
}

/** Gives the way back. */
export function removeUpload135(id: string): Promise<() => Promise<unknown>> {
  return inTurn(async () => {
    const row = await files.get(id)
    await forget(id)
    return async () => row && inTurn(() => files.put(row))
  })
}

async function forget(id: string): Promise<void> {
  await files.remove(id)
  URL.revokeObjectURL(addresses.get(id) ?? '')
  addresses.delete(id)
}

/** Those to keep, newest first, and those beyond. */
function split(all: Stored[]): [Stored[], Stored[]] {
  const { image, video } = state.genMedia135
  const attached = new Set([...image, ...video].map(({ recordId }) => recordId))
  const sorted = all.toSorted((one, other) => other.createdAt - one.createdAt)
  const isKept = ({ id }: Stored, place: number) => place < most || attached.has(id)
  return [sorted.filter(isKept), sorted.filter((row, place) => !isKept(row, place))]
}

function recordOf({ blob, ...row }: Stored): LibraryRecord {
  if (!addresses.has(row.id)) addresses.set(row.id, URL.createObjectURL(blob))
  return { ...row, url: addresses.get(row.id)! }
}

async function firstWhere<T>(all: T[], isWanted: (one: T) => Promise<boolean>): Promise<T | undefined> {
  for (const one of all) if (await isWanted(one)) return one
  return undefined
}

async function hasSameBytes(one: Blob, other: Blob): Promise<boolean> {
  if (one.size !== other.size) return false
  const [mine, theirs] = await Promise.all([one, other].map(async (blob) => new Uint8Array(await blob.arrayBuffer())))
  return mine!.every((byte, place) => byte === theirs![place])
}

/** Pages at home are served without encryption and have no `randomUUID`. */
function newUploadId(): string {
  return crypto.randomUUID?.() ?? `gen-${Date.now()}-${Math.floor(Math.random() * 2 ** 32).toString(36)}`
}

export function isGenDeviceId135(id: unknown): boolean {
  return /^[\w-]{16,64}$/.test(String(id))
}

export function sanitizeFilename135(name: unknown): string {
  const last = String(name ?? '')
    .replaceAll('\\', '/')
    .split('/')
    .at(-1)!
  return (last.replace(/[^\w.-]+/g, '_').replace(/^\.+/, '') || 'file').slice(0, 180)
}

export function genUploadPath135(device: unknown, name: unknown): string {
  return `${isGenDeviceId135(device) ? device : 'unknown-device'}/${sanitizeFilename135(name)}`
}
