/**
 * Codes that sites send to their users for a sign-in. They and the waits for them live in the page's memory alone, each
 * for ten minutes.
 */
export interface CodeWait {
  /** The task that waits, and the chat that it belongs to. */
  taskId: string
  chatId: string
  /** The site that has sent the code. */
  host: string
  at: number
}

export interface CodeStore {
  waits: CodeWait[]
  codes: Map<string, { code: string; at: number }>
}

/** Stands for a code in whatever is planned, told or kept. Only what types it knows more. */
export const CODE_MARK = '{{code}}'

export const CODE_TTL107 = 600_000

export function createCodeStore107(): CodeStore {
  return { waits: [], codes: new Map() }
}

/** The one of this page. */
export const codeStore = createCodeStore107()

/** A task waits for one code at a time: a later wait takes the place of the earlier one. */
export function registerWait107({ waits }: CodeStore, wait: CodeWait): void {
  const place = waits.findIndex(({ taskId }) => taskId === wait.taskId)
  waits.splice(place < 0 ? waits.length : place, 1, wait)
}

/** Gives a code to the task that is meant, else to the latest that waits in the chat, or the longest in any. */
export function feedCode107(
  { waits, codes }: CodeStore,
  code: string,
  chatId: string,
  now: number,
  meant?: string,
): CodeWait | null {
  const inChat = waits.filter((wait) => wait.chatId === chatId)
  const wait =
    inChat.find(({ taskId }) => taskId === meant) ??
    inChat.at(-1) ??
    waits.toSorted((one, other) => one.at - other.at)[0]
  if (!wait || !code.trim()) return null
  codes.set(wait.taskId, { code: code.trim(), at: now })
  return wait
}

export function peekCode107({ codes }: CodeStore, taskId: string): string {
  return codes.get(taskId)?.code ?? ''
}

export function clearCode107({ codes }: CodeStore, taskId: string): void {
  codes.delete(taskId)
}

export function clearWait107(store: CodeStore, taskId: string): void {
  store.waits = store.waits.filter((wait) => wait.taskId !== taskId)
  store.codes.delete(taskId)
}

export function expireCodes107(store: CodeStore, now: number): void {
  const isFresh = ({ at }: { at: number }) => now - at <= CODE_TTL107
  store.waits = store.waits.filter(isFresh)
  for (const [taskId, code] of store.codes) if (!isFresh(code)) store.codes.delete(taskId)
}

/** Tells a model that a code may come, and from which site; never the code. */
export function codeWaitMarker107({ waits }: CodeStore): string {
  const [oldest] = waits.toSorted((one, other) => one.at - other.at)
  if (!oldest) return ''
  return `[CODE WAIT] A browser task is waiting for a sign-in code on ${oldest.host || 'a site'}. If the user pastes a code, feed it to that task (it will ask for approval first).`
}
