import { isRecord } from '#core/readers'
import { proofOfDevice } from '#core/sync-key'
import { withTimeout } from '#relay/deadline'
import { connInstallHeaders64 } from '#relay/device-secret'
import { relaySyncHeaders65 } from '#relay/headers'
import { noteNodeDown76 } from '#relay/nodes'

export type Blob = Record<string, unknown>

/** What a node says of its copy. Null when it did not answer in time, or with a fault of its own. */
export interface HistoryAnswer {
  ok: boolean
  status: number
  body: unknown
}

/** Those of which a node has said that another key took their place. */
const left = new Set<string>()

/** Since a device was unpaired elsewhere, nobody keeps anything under this key. */
export const isLeftKey = (key: string): boolean => left.has(key)

const readMs = 8000
const writeMs = 15_000

/** Everything under a key, reserved blobs included. Null when the answer can't be trusted to be all of it. */
export async function listCopy(base: string, key: string): Promise<Record<string, unknown> | null> {
  const answer = await ask(base, key, { method: 'GET' })
  const { ok, chats } = isRecord(answer?.body) ? answer.body : {}
  return answer?.ok && ok === true && isRecord(chats) ? chats : null
}

export interface CopyNews {
  /** To be given the next time. */
  last: number
  /** The node works with an old copy of its data, and has lost what it said before. */
  isBehind: boolean
  chats: Record<string, unknown>
}

/** What others than the device have stored under the key `since`. `seen` is the last that it knows of. */
export async function newsOfCopy(
  base: string,
  key: string,
  { since, seen, device }: { since: number; seen: number; device: string },
): Promise<CopyNews | null> {
  // Not in a header of its own: on another origin the nodes would admit none.
  const asked = `since=${since}&seen=${seen}&device=${device}&proof=${proofOfDevice()}`
  const answer = await ask(base, `${key}?${asked}`, { method: 'GET' })
  const { ok, chats, last, isBehind } = isRecord(answer?.body) ? answer.body : {}
  if (!answer?.ok || ok !== true || !isRecord(chats)) return null
  return { chats, last: Number(last) || 0, isBehind: isBehind === true }
}

/** One blob, "missing" where there is none, or null when that could not be found out. */
export async function readBlob(base: string, key: string, id: string): Promise<Blob | 'missing' | null> {
  const answer = await ask(base, `${key}/${encodeURIComponent(id)}`, { method: 'GET' })
  if (answer?.status === 404) return 'missing'
  const { ok, chat } = isRecord(answer?.body) ? answer.body : {}
  return answer?.ok && ok === true && isRecord(chat) ? chat : null
}

/** Takes the blob as JSON, since large ones have been written out already. */
export function storeBlob(
  base: string,
  key: string,
  id: string,
  json: string,
  device = '',
): Promise<HistoryAnswer | null> {
  const by = device && `"device":${JSON.stringify(device)},`
  return ask(base, key, { method: 'PUT', body: `{"chatId":${JSON.stringify(id)},${by}"chat":${json}}` })
}

/** The same in place of the blob of that moment. "outrun" when another device has stored a newer one since. */
export async function replaceBlob(
  base: string,
  key: string,
  id: string,
  { blob, was }: { blob: Blob; was: unknown },
): Promise<boolean | 'outrun'> {
  const answer = await ask(base, key, { method: 'PUT', body: JSON.stringify({ chatId: id, chat: blob, was }) })
  return answer?.ok && isRecord(answer.body) && answer.body.ok === false ? 'outrun' : (answer?.ok ?? false)
}

/** True when the node holds the blob no longer. */
export async function deleteBlob(base: string, key: string, id: string): Promise<boolean> {
  const answer = await ask(base, `${key}/${encodeURIComponent(id)}`, { method: 'DELETE' })
  return answer !== null && (answer.ok || answer.status === 404)
}

async function ask(base: string, path: string, request: { method: string; body?: string }) {
  const controller = new AbortController()
  // The server lists whoever comes with this key.
  const headers = relaySyncHeaders65({
    ...(request.body !== undefined && { 'Content-Type': 'application/json' }),
    ...connInstallHeaders64(),
  })
  const exchange = async (): Promise<HistoryAnswer> => {
    const response = await fetch(`${base}/history/${path}`, { ...request, headers, signal: controller.signal })
    const body: unknown = await response.json().catch(() => null)
    return { ok: response.ok, status: response.status, body }
  }
  const answer = await withTimeout(exchange(), request.body ? writeMs : readMs, controller).catch(() => null)
  const [name = ''] = path.split(/[/?]/, 1)
  if (answer?.status === 410) left.add(name)
  else if (answer?.ok) left.delete(name)
  if (answer && answer.status < 500) return answer
  noteNodeDown76(base)
  return null
}
