/**
 * What the user has allowed. It changes by what they press in Chrome alone, never by a message: a page, and any other
 * extension in it, can say what it likes. It is forgotten when Chrome closes.
 */
export interface Leave {
  /** The one page that may speak, by its whole origin. */
  origin: string | null
  since: number | null
  paused: boolean
  /** The tabs that it may use, by their numbers, and the group in which the user sees them. */
  held: Record<string, { at: number; group?: number }>
  /** The tab of that page. Once it is closed or loads anew, nobody works in the others. */
  by: number | null
  /** Who has asked last, so that the popup can name them. */
  asker: string | null
  lastTabId: number | null
}

const nothing: Leave = { origin: null, since: null, paused: false, held: {}, by: null, asker: null, lastTabId: null }
const GROUP = { title: 'Vexora', color: 'blue' } as const

export async function leaveNow(): Promise<Leave> {
  const { leave } = await chrome.storage.session.get('leave')
  return { ...nothing, ...(leave as Partial<Leave> | undefined) }
}

const isLocal = /^(?:localhost|127\.0\.0\.1|\[::1\])$/
/**
 * Any page can lead its tab to the user's own Vexora. There all chats can be read, and whoever asks for a yes could press it. The checklist has a page
 * at the other of its names, where nothing is kept.
 */
export function isVexora(address: string, origin: string | null): boolean {
  if (!origin || !URL.canParse(address)) return false
  const url = new URL(address)
  const isCheck = url.pathname === '/test-target.html' && url.origin !== origin
  return isLocal.test(url.hostname) && url.port === new URL(origin).port && !isCheck
}

/** The latest to be given comes last. */
export async function heldTabs({ held }: Leave): Promise<chrome.tabs.Tab[]> {
  const ids = Object.entries(held).sort(([, one], [, other]) => one.at - other.at)
  const tabs = await Promise.all(ids.map(([id]) => chrome.tabs.get(Number(id)).catch(() => null)))
  return tabs.filter((tab) => tab !== null)
}

/** One change after another, also of the popup and the worker, or the later one would undo the user's "Pause". */
export function changeLeave(change: (leave: Leave) => Partial<Leave>): Promise<void> {
  return navigator.locks.request('leave', async () => {
    const leave = await leaveNow()
    await chrome.storage.session.set({ leave: { ...leave, ...change(leave) } })
  })
}

export const connect = (origin: string) => changeLeave(() => ({ origin, since: Date.now(), paused: false }))
export const setPaused = (paused: boolean) => changeLeave(() => ({ paused }))

/** Everything is the user's again. */
export async function disconnect(): Promise<void> {
  const { held } = await leaveNow()
  await letGo(Object.keys(held).map(Number))
  await changeLeave(() => ({ origin: null, since: null, paused: false }))
}

export async function hold(tabId: number, title: string = GROUP.title): Promise<void> {
  await changeLeave(({ held }) => ({ held: { ...held, [tabId]: { at: Date.now() } }, lastTabId: tabId }))
  const { windowId } = await chrome.tabs.get(tabId)
  const [known] = await chrome.tabGroups.query({ windowId, title })
  const group = await chrome.tabs.group({ tabIds: [tabId], ...(known && { groupId: known.id }) })
  if (!known) await chrome.tabGroups.update(group, { ...GROUP, title })
  await changeLeave(({ held }) => ({ held: held[tabId] ? { ...held, [tabId]: { ...held[tabId], group } } : held }))
}

/** What is kept of a tab as long as Vexora has it. */
const kinds = ['left', 'shown', 'saved', 'userAt'] as const
type Kind = (typeof kinds)[number]

export async function keptOf<Kept>(tabId: number, kind: Kind): Promise<Kept | undefined> {
  const name = `${kind}${tabId}`
  return (await chrome.storage.session.get(name))[name] as Kept | undefined
}
export const keep = <Kept>(tabId: number, kind: Kind, what: Kept): Promise<void> =>
  chrome.storage.session.set({ [`${kind}${tabId}`]: what })

/** The tabs stay open. One that was never held, or that the user has put into a group of their own, stays there. */
export async function letGo(tabIds: number[]): Promise<void> {
  const { held: before } = await leaveNow()
  await changeLeave(({ held }) => ({
    held: Object.fromEntries(Object.entries(held).filter(([id]) => !tabIds.includes(Number(id)))),
  }))
  await chrome.storage.session.remove(tabIds.flatMap((tabId) => kinds.map((kind) => `${kind}${tabId}`)))
  for (const tabId of tabIds) {
    const lookAway = () => (globalThis as { vexoraLookAway?: () => void }).vexoraLookAway?.()
    const script = { target: { tabId }, func: lookAway, injectImmediately: true }
    void chrome.scripting.executeScript(script).catch(() => undefined)
    const open = () => (globalThis as { vexoraGate?: { letGo(): void } }).vexoraGate?.letGo()
    const gates = { target: { tabId, allFrames: true }, func: open }
    void chrome.scripting.executeScript(gates).catch(() => undefined)
    const tab = await chrome.tabs.get(tabId).catch(() => null)
    if (tab && tab.groupId === before[tabId]?.group) await chrome.tabs.ungroup(tabId).catch(() => undefined)
  }
}

/** Dragging a tab out of the group, or closing it, takes it back. */
export function watchTabs(): void {
  chrome.tabs.onRemoved.addListener((tabId) => void letGo([tabId]))
  chrome.tabs.onUpdated.addListener(async (tabId, { groupId }) => {
    if (groupId === undefined) return
    const group = (await leaveNow()).held[tabId]?.group
    if (group !== undefined && group !== groupId) await letGo([tabId])
  })
}
