import { isRecord } from '#core/readers'
import { withTimeout } from '#relay/deadline'
import { APP_ORIGIN, isUsableAddress, RELAY65 } from '#relay/deployment'
import { type Health, readHealth } from '#relay/health'

export interface Fleet {
  cfg: { nodes: string[]; exec: boolean; historySync: boolean }
  /** The site has said which nodes there are, or that it knows of none. Silence says nothing. */
  isListed: boolean
  /** The nodes that answered their last probe, in the order of the list. */
  live: string[]
  probing: Promise<string[]> | null
  /** A base without an entry is unknown, not down. */
  health: Record<string, Health>
  nodeOverride129: string
}

/**
 * Written here, and by the connection monitor, which asks the relay how it is. Until a list has been loaded the relay
 * does everything.
 */
export const state: Fleet = {
  cfg: { nodes: [], exec: false, historySync: false },
  isListed: false,
  live: [],
  probing: null,
  health: {},
  nodeOverride129: 'auto',
}

const probeMs = 2500
const patientProbeMs = 6000
const listMs = 4000

export function nodeBase76(base?: string | null): string {
  return (base ?? '').replace(/\/+$/, '')
}

export async function loadNodes76(probeTime?: number): Promise<string[]> {
  try {
    const controller = new AbortController()
    const request = fetch(`${APP_ORIGIN}/vexora-nodes.json`, { cache: 'no-store', signal: controller.signal })
    const response = await withTimeout(request, listMs, controller)
    const list: unknown = response.ok ? await response.json() : null
    if (isRecord(list) && Array.isArray(list.nodes)) {
      const nodes = list.nodes.filter((node): node is string => typeof node === 'string' && isUsableAddress(node))
      state.cfg = { nodes, exec: list.exec === true, historySync: list.historySync === true }
    }
    state.isListed ||= response.ok || response.status === 404
  } catch {
    // The last good list still serves.
  }
  return probeNodes76(probeTime)
}

/** Callers that come while a pass runs share it. */
export function probeNodes76(probeTime?: number): Promise<string[]> {
  state.probing ??= probeAll(probeTime || probeMs).finally(() => {
    state.probing = null
  })
  return state.probing
}

/** A node that failed is out at once, and back as soon as it answers a probe again. */
export function noteNodeDown76(base: string): void {
  if (!state.live.includes(base)) return
  state.live = state.live.filter((node) => node !== base)
  delete state.health[base]
  const again = () => void probeNodes76()
  // A running pass may have asked the node before it failed.
  if (state.probing !== null) state.probing.then(again, again)
  else again()
}

/** The relay stands once and last, so the list is never empty. */
export function relayBases76(): string[] {
  const nodes = state.live.filter((node) => node !== RELAY65)
  const { nodeOverride129: chosen } = state
  if (chosen === 'worker') return [RELAY65]
  if (!nodes.includes(chosen)) return [...nodes, RELAY65]
  return [chosen, ...nodes.filter((node) => node !== chosen), RELAY65]
}

export function setNodeOverride129(choice: unknown): void {
  state.nodeOverride129 = typeof choice === 'string' && choice ? choice : 'auto'
}

export function getNodeOverride129(): string {
  return state.nodeOverride129
}

export function relayUrl76(path: string): string {
  return (state.live[0] ?? RELAY65) + path
}

export function execNode76(): string | null {
  return (state.cfg.exec && state.live[0]) || null
}

/** The relay runs commands too, so losing the fleet never ends that. */
export function execBase76(): string {
  return execNode76() ?? RELAY65
}

export async function execNodeFresh24(): Promise<string> {
  if (!execNode76()) await loadNodes76(patientProbeMs)
  return execBase76()
}

/** A server that keeps shells, other than the one whose shell has just died. The relay may be one, and comes last. */
export function sessionNode84(skip?: string): string | null {
  return [...state.live, RELAY65].find((node) => node !== skip && keepsShells(node)) ?? null
}

function keepsShells(node: string): boolean {
  return state.health[node]?.sessions?.enabled === true
}

async function probeAll(ms: number): Promise<string[]> {
  const bases = state.cfg.nodes.map(nodeBase76).filter(Boolean)
  const healthy = await Promise.all(bases.map((base) => probeHealth76(base, ms)))
  state.live = bases.filter((_, index) => healthy[index])
  if (!bases.includes(RELAY65)) await probeHealth76(RELAY65, ms)
  return state.live
}

async function probeHealth76(base: string, ms: number): Promise<boolean> {
  try {
    const controller = new AbortController()
    const response = await withTimeout(fetch(`${base}/health`, { signal: controller.signal }), ms, controller)
    const health = response.ok ? readHealth(await response.json()) : null
    if (health) {
      state.health[base] = health
      return true
    }
  } catch {
    // What the relay has said of its services still holds while it is slow. A node is simply not there now.
    if (base === RELAY65) return false
  }
  delete state.health[base]
  return false
}
