import type { Scope } from '#agents/runtime/inbox'
import { guard } from '#core/guard'
import { textOf } from '#rules/text'

export interface Interrupt {
  readonly state: { acked: boolean; parked: { text: string; at: number }[]; steer: string | null }
  /** Stop has been heard. */
  ack(): { acked: true; parked: number }
  /** Keeps a message for later; answers how many wait. */
  park(prompt: string): number
  steer(correction: string): string
  /** What the next run has to take into account. It is told once; what is parked stays. */
  resume(): { steer: string | null; parked: { text: string; at: number }[]; parkedCount: number }
  takeParked(): { text: string; at: number }[]
}

/** What becomes of a chat's run when the user steps in. */
export function createInterrupt(): Interrupt {
  const state: Interrupt['state'] = { acked: false, parked: [], steer: null }
  return {
    state,
    ack() {
      state.acked = true
      return { acked: true, parked: state.parked.length }
    },
    park(prompt) {
      if (textOf(prompt).trim()) state.parked.push({ text: textOf(prompt), at: Date.now() })
      return state.parked.length
    },
    steer(correction) {
      state.steer = textOf(correction)
      return state.steer
    },
    resume() {
      const { steer, parked } = state
      state.steer = null
      return { steer, parked: [...parked], parkedCount: parked.length }
    },
    takeParked: () => state.parked.splice(0),
  }
}

export interface Doorbell {
  readonly state: { busy: boolean; pending: Scope | null; drains: number }
  wake(scope: Scope): { started: boolean; coalesced: boolean; scope: Scope }
}

/** Whoever rings while somebody is on the way to the door has been heard: it is opened once, for the widest wish. */
export function createDoorbell(onDrain: (scope: Scope) => unknown): Doorbell {
  const state: Doorbell['state'] = { busy: false, pending: null, drains: 0 }
  const drain = () => {
    const scope = state.pending ?? 'input'
    state.pending = null
    state.drains += 1
    guard<unknown>('Letting in what waits', () => onDrain(scope), undefined)
    // A ring from within waits for its own turn, so that the calls never pile up.
    if (state.pending) setTimeout(drain)
    else state.busy = false
  }
  return {
    state,
    wake(asked) {
      const scope = asked === 'steer' ? 'steer' : 'input'
      if (state.pending !== 'input') state.pending = scope
      if (state.busy) return { started: false, coalesced: true, scope: state.pending }
      state.busy = true
      setTimeout(drain)
      return { started: true, coalesced: false, scope }
    },
  }
}
