/** For each state, the calls it accepts and where they lead. */
type Moves<State extends string, Call extends string> = Record<State, Partial<Record<Call, State>>>

export const TTS_PLAYER_STATES = ['idle', 'speaking', 'paused'] as const

export type TtsPlayerState = (typeof TTS_PLAYER_STATES)[number]

type PlayerCall = 'start' | 'pause' | 'resume' | 'stop'

const playerMoves: Moves<TtsPlayerState, PlayerCall> = {
  idle: { start: 'speaking' },
  speaking: { pause: 'paused', stop: 'idle' },
  paused: { resume: 'speaking', stop: 'idle' },
}

/** Each call says whether the player moved. */
export type TtsPlayer = { readonly state: TtsPlayerState } & Record<PlayerCall, () => boolean>

export function createTtsPlayer(): TtsPlayer {
  let state: TtsPlayerState = 'idle'
  const move = (call: PlayerCall) => () => {
    const next = playerMoves[state][call]
    if (next) state = next
    return next !== undefined
  }
  return {
    get state() {
      return state
    },
    start: move('start'),
    pause: move('pause'),
    resume: move('resume'),
    stop: move('stop'),
  }
}

const micStates = ['idle', 'listening', 'wake', 'armed', 'holding', 'handsFree', 'finishing'] as const

export type MicStateName = (typeof micStates)[number]

export interface MicTimings {
  debounceMs: number
  holdMs: number
  finishMs: number
  wakeWindowMs: number
}

const micTimings: MicTimings = { debounceMs: 60, holdMs: 120, finishMs: 2500, wakeWindowMs: 4000 }

export interface MicState {
  readonly state: MicStateName
  transition(target: string, at?: number): boolean
  /** True when the microphone was not idle before. */
  reset(): boolean
  timings(): MicTimings
}

/**
 * Any state may follow any other. Only a second move into the same state within the debounce is bounce: holding back
 * the others too would swallow the release of a quick press and leave the microphone listening.
 */
export function createMicState(clock: () => number): MicState {
  let state: MicStateName = 'idle'
  const lastMoves = new Map<MicStateName, number>()
  const bounces = (target: MicStateName, at: number) => {
    const since = at - (lastMoves.get(target) ?? Number.NEGATIVE_INFINITY)
    // Below 0 the device's clock was set back, which must not lock the microphone until it catches up.
    return since >= 0 && since < micTimings.debounceMs
  }
  return {
    get state() {
      return state
    },
    transition(wanted, at) {
      const target = micStates.find((name) => name === wanted)
      const time = at || clock()
      if (!target || target === state || bounces(target, time)) return false
      state = target
      lastMoves.set(target, time)
      return true
    },
    reset() {
      const moved = state !== 'idle'
      state = 'idle'
      lastMoves.clear()
      return moved
    },
    timings: () => ({ ...micTimings }),
  }
}

export const MIC_TROUBLE: Readonly<Record<string, string>> = {
  'no-mic': 'No microphone was found on this device.',
  denied: 'Microphone access was declined — allow it in the browser settings to speak.',
  busy: 'Another app is using the microphone.',
  silent: 'The microphone heard nothing — try again in a quieter spot.',
  timeout: 'Listening timed out with no speech.',
  network: 'The transcription service did not answer.',
}

export function micTrouble(code?: string | null): { code: string; text: string } {
  const name = String(code || 'unknown')
  const text = Object.hasOwn(MIC_TROUBLE, name) ? MIC_TROUBLE[name]! : 'The microphone had a problem.'
  return { code: name, text }
}
