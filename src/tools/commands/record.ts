import { readDevice, readDeviceText, writeDevice } from '#core/device-store'
import { shape } from '#core/readers'
import { isOfTemporary } from '#core/temporary'
import { RELAY65 } from '#relay/deployment'
import { relayHeaders65 } from '#relay/headers'
import { recordOf } from '#rules/record'
import type { Reach } from '#rules/safety/reach'

/** The shell of a chat, as this device knows it. */
export interface ShellRecord {
  chatId: string
  sessionId: string
  /** The address of the server that it runs on. */
  node: string
  nodeLabel: string
  cwd: string
  env: Record<string, string>
  /** Its commands come from a model, and get nowhere else. */
  reach?: Reach
  /** The latest commands, shortened. */
  history: string[]
  lastOutput: string
  /** How far its output has been read. */
  offset: number
  createdAt: number
  updatedAt: number
  /** It was lost, and begun anew. */
  restarted: boolean
  restartedAt: number | null
  prevNode: string | null
}

export const SESSION84_STORE_KEY = 'vexora_sessions84_v1'

export type Shells = Record<string, ShellRecord>

/** The assistant's own one, beside that of the user: neither finds there what the other has left. */
export const ownShell = (chatId: string): string => `${chatId}~`
export const chatOfShell = (key: string): string => key.replace(/~$/, '')

export function sessionStore84(): Shells {
  return readDevice(SESSION84_STORE_KEY, (stored) =>
    Object.fromEntries(
      Object.entries(recordOf(stored)).flatMap(([id, value]) => {
        const shell = readShell(value)
        return shell ? [[id, { ...shell, ...unkept.get(shell.sessionId) }]] : []
      }),
    ),
  )
}

/** What was run in temporary chats, by the ids of their shells. Of these, only so much is kept that they can be ended. */
const unkept = new Map<string, Pick<ShellRecord, keyof typeof nothingRun>>()
const nothingRun = { cwd: '', env: {}, history: [] as string[], lastOutput: '' }

function kept(shell: ShellRecord): ShellRecord {
  const { chatId, sessionId, cwd, env, history, lastOutput } = shell
  if (!isOfTemporary(chatOfShell(chatId))) return shell
  unkept.set(sessionId, { cwd, env, history, lastOutput })
  return { ...shell, ...nothingRun }
}

const readShell = shape<ShellRecord>(() => ({
  ...{ chatId: '', sessionId: '', node: '', nodeLabel: '', cwd: '', env: {}, history: [], lastOutput: '', offset: 0 },
  ...{ createdAt: 0, updatedAt: 0, restarted: false, restartedAt: null, prevNode: null },
}))

export function sessionSave84(shells: Shells): void {
  writeDevice(SESSION84_STORE_KEY, Object.fromEntries(Object.entries(shells).map(([id, shell]) => [id, kept(shell)])))
}

export function sessionGet84(chatId: string): ShellRecord | null {
  const shells = sessionStore84()
  return (Object.hasOwn(shells, chatId) && shells[chatId]) || null
}

export function isLive(shell: ShellRecord | null): shell is ShellRecord {
  return Boolean(shell?.sessionId && shell.node)
}

/** In the order in which they were opened. */
export function openShells(): ShellRecord[] {
  return Object.values(sessionStore84()).filter(isLive)
}

export function sessionPut84(chatId: string, shell: ShellRecord): void {
  sessionSave84({ ...sessionStore84(), [chatId]: shell })
  void sessionRecordPost84(kept(shell))
}

export function sessionDrop84(chatId: string): void {
  const { [chatId]: _, ...others } = sessionStore84()
  sessionSave84(others)
  void sessionRecordDelete84(chatId)
}

/** The relay tells its users apart by the last two, and keeps nothing for whoever has none. */
export function sessionRecordHeaders84(): Record<string, string> {
  const [id, secret] = [readDeviceText('vexora_install_id'), readDeviceText('vexora_install_secret')]
  const own: Record<string, string> = id && secret ? { 'X-Vexo-Install': id, 'X-Vexo-Secret': secret } : {}
  return relayHeaders65({ 'Content-Type': 'application/json', ...own })
}

async function ask(method: string, path = '', body?: object): Promise<Response | null> {
  const headers = sessionRecordHeaders84()
  if (!headers['X-Vexo-Install']) return null
  const options = { method, headers, body: body && JSON.stringify(body) }
  // The record on the device is the one that counts.
  return fetch(`${RELAY65}/api/sessions${path}`, options).catch(() => null)
}

export async function sessionRecordPost84(shell: ShellRecord): Promise<{ ok: boolean }> {
  return { ok: (await ask('POST', '', shell))?.ok === true }
}

export async function sessionRecordDelete84(chatId: string): Promise<{ ok: boolean }> {
  return { ok: (await ask('DELETE', `/${encodeURIComponent(chatId)}`))?.ok === true }
}
