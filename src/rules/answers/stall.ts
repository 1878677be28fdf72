import { safely } from '#rules/text'
import { PATIENCE } from '#rules/wire/patience'

/** The watch over one attempt of a model call. */
export interface StallRecord {
  /** When the silence has lasted too long; null while nobody waits. */
  deadline: number | null
  /** 30 seconds when absent. */
  limitMs?: number
  /** Set by the watcher, when it finds the deadline passed. */
  stalled?: boolean
}

const USUAL_LIMIT_MS = PATIENCE.page.silence

/** A running deadline stays where it is: only what comes in from the other side clears it. */
export function stallArm(record: StallRecord | null | undefined, now: number): number | null {
  if (!record) return null
  record.deadline ??= now + (record.limitMs || USUAL_LIMIT_MS)
  return record.deadline
}

export function stallClear(record: StallRecord | null | undefined): void {
  if (record) record.deadline = null
}

export const SESSION_STATES = ['connecting', 'active', 'interrupted', 'reconnecting', 'failed', 'closed'] as const
export type SessionStateName = (typeof SESSION_STATES)[number]

/** From each state, where a session may go. */
const moves: Readonly<Record<SessionStateName, readonly SessionStateName[]>> = {
  closed: ['connecting'],
  connecting: ['active', 'failed', 'closed'],
  active: ['interrupted', 'failed', 'closed'],
  interrupted: ['reconnecting', 'failed', 'closed'],
  reconnecting: ['active', 'failed', 'closed'],
  failed: ['connecting', 'closed'],
}

export interface SessionState {
  readonly state: SessionStateName
  /** False when the move is not allowed, which is no error. */
  set(next: string): boolean
  reset(): true
}

export function createSessionState(): SessionState {
  let state: SessionStateName = 'closed'
  return {
    get state() {
      return state
    },
    set(next) {
      const allowed = moves[state].find((name) => name === next)
      state = allowed ?? state
      return allowed !== undefined
    },
    reset() {
      state = 'closed'
      return true
    },
  }
}

/** How long a provider rests after it has tripped so many times before. */
export function reconnectBackoff(trips: number): number {
  return Math.min(60_000, 15_000 * 2 ** Math.max(0, Number(trips) || 0))
}

/** Running out of quota is a pause, not a failure. */
export const quotaPauseMs = 300_000

/** Holds a job that nobody waits for until it settles, or until the answered function is called. */
export function keepStrong<Job>(jobs: Set<Job>, job: Job): () => void {
  jobs.add(job)
  const release = () => {
    safely(() => jobs.delete(job), false)
  }
  const pending = job as PromiseLike<unknown> | null | undefined
  if (typeof pending?.then === 'function') pending.then(release, release)
  return release
}

/** A reply goes through the turn that is open, or straight into the chat; never both. */
export function singleDelivery(turn: { turnOpen?: boolean } | null | undefined): 'relay' | 'direct' {
  return turn?.turnOpen === true ? 'relay' : 'direct'
}
