import { timedId } from '#rules/ids'
import { safely, textOf } from '#rules/text'

/** What the user asked for last in a chat. */
export interface TurnRequest {
  id: string
  status: 'new' | 'ready' | 'running' | 'hold' | 'failed'
  holdReason?: string
}

/** The part of a chat's conversation state that these rules read and write. */
export interface HoldState {
  currentRequest20?: TurnRequest | null
  /** A hold counts for the one request that it was set for. */
  holdRequest20?: { id: string; reason: string } | null
}

export function createRequest(now: number, random: () => number): TurnRequest {
  return { id: timedId('q', 10, now, random), status: 'new' }
}

/** Keeps the current request from starting work. False when there is none. */
export function setHoldForCurrent(state: HoldState, reason: string): boolean {
  return safely(() => {
    const request = state.currentRequest20
    if (!request) return false
    const holdReason = textOf(reason) || 'hold'
    state.holdRequest20 = { id: request.id, reason: holdReason }
    Object.assign(request, { status: 'hold', holdReason })
    return true
  }, false)
}

/** Drops the hold of an earlier request, which has no say in a new one. True when there was one. */
export function clearStaleHold(state: HoldState): boolean {
  return safely(() => {
    const { currentRequest20: request, holdRequest20: hold } = state
    if (!hold || !request || hold.id === request.id) return false
    state.holdRequest20 = null
    return true
  }, false)
}

const mayWork = new Set<unknown>(['new', 'ready', 'running'])

export function requestAuthorisesWork(state: HoldState): boolean {
  return mayWork.has(state?.currentRequest20?.status)
}
