import { dropSound, holdSound } from '#voice/call/left-over'
import type { SpeechMeter } from '#voice/call/meter'
import { type CallHeard, hasOwnEars, hearCallWords } from '#voice/transcribe/call'

/** What was said, and its sound where we have recorded it ourselves. */
export interface Said {
  text: string
  pieces: readonly Float32Array[]
}

/** Whoever listens tells this once, unless it is dropped before. */
export interface Listener {
  said(said: Said): void
  /** Nobody has spoken. With a line, somebody has, and that could not be written down. */
  nothing(line: string, pieces?: readonly Float32Array[]): void
  /** The sentence seems to be over, and its words are awaited; or it goes on after all. */
  waits(isOver: boolean): void
}

export interface Listening {
  /** Ends here, whoever still speaks. */
  finish(): void
  /** The user is gone. A sentence that was over by then is still written down, for whoever is named: then it is true. */
  leave(to: Listener): boolean
  drop(): void
}

/** In tenths of a second. What was said last is never lost, also when listening begins with it. */
const before = 10
/** As short as a "No". */
const leastSpeechMs = 200
const longestPieces = 3000

/**
 * In milliseconds of silence: when the words are looked for, and when what was said is over. Each breath costs a question
 * then, so a service that is slow, or counts them, is asked only when it most likely is over. A quick one writes while the
 * pause still goes on.
 */
const pauses = { quick: { ask: 100, full: 200 }, usual: { ask: 600, full: 700 }, open: 1200 }
const quickMs = 500
/** Whoever ends a call after it has said all. */
const breathMs = 300
/** How long the last answer took. */
let took = 0

/** With a stop at its end. Whoever breaks off leaves none, or three. */
const isFull = (text: string) => /(?<!\.\.)[.!?。！？]["”»)]?$/.test(text)

let latest: Float32Array[] = []

export function keepLastSecond(piece: Float32Array): void {
  latest.push(piece)
  latest = latest.slice(-before)
}

export const lastSecond = (): Float32Array[] => [...latest]

/** Records what somebody says until there is a pause that ends it, and has it written down. */
export class Take implements Listening {
  private asked: { stop: AbortController; heard: CallHeard | null; isKept: boolean } | null = null
  private hasSpeech: boolean
  private silenceMs = 0
  private isOver = false
  private isDropped = false

  constructor(
    private listener: Listener,
    /** What was heard before belongs to it. */
    private pieces: Float32Array[],
    private readonly options: {
      /** It ends when the button is let go, however long the pauses are. */
      isHeld?: boolean
      /** Somebody speaks already. */
      hasBegun?: boolean
      /** How often this user has gone on after a pause: the more, the longer it is waited. */
      pauses?: number
    } = {},
  ) {
    this.hasSpeech = options.hasBegun ?? false
  }

  hear(piece: Float32Array, isSpeech: boolean, { speechMs, silenceMs }: SpeechMeter): unknown {
    if (this.isDropped) return
    this.pieces.push(piece)
    this.hasSpeech ||= speechMs >= leastSpeechMs
    if (this.pieces.length >= longestPieces) return this.finish()
    if (this.options.isHeld) return
    if (!this.hasSpeech) {
      this.pieces = this.pieces.slice(-before)
      return
    }
    if (isSpeech && speechMs >= leastSpeechMs) this.goOn()
    this.silenceMs = silenceMs
    if (silenceMs >= this.pause().ask) this.ask()
    this.endWithPause()
    if (silenceMs >= pauses.quick.full) this.keep()
  }

  private pause(): { ask: number; full: number } {
    return hasOwnEars() && took < quickMs ? pauses.quick : pauses.usual
  }

  /** Each moment counts for whoever waits for an answer, so it looks again as soon as there are words. */
  private endWithPause(): void {
    const longer = 200 * (this.options.pauses ?? 0)
    const isSentence = isFull(this.asked?.heard?.text ?? '')
    const enough = isSentence ? Math.min(this.pause().full + longer, pauses.open) : pauses.open
    if (this.silenceMs >= enough) this.finish()
  }

  finish(): unknown {
    if (this.isOver || this.isDropped) return
    this.isOver = true
    if (!this.hasSpeech) {
      this.drop()
      return this.listener.nothing('')
    }
    this.listener.waits(true)
    this.ask()
    this.tell()
    this.keep()
  }

  leave(to: Listener): boolean {
    this.listener = to
    const isSaid = this.isOver || (this.hasSpeech && this.silenceMs >= breathMs)
    if (isSaid) this.finish()
    else this.drop()
    return isSaid
  }

  drop(): void {
    this.isDropped = true
    dropSound()
    this.asked?.stop.abort()
  }

  /** There is more: what was understood is only its beginning. */
  private goOn(): void {
    if (!this.asked) return
    this.asked.stop.abort()
    this.asked = null
    if (this.isOver) this.listener.waits(false)
    this.isOver = false
  }

  private ask(): void {
    if (this.asked) return
    const asked = { stop: new AbortController(), heard: null as CallHeard | null, isKept: false }
    this.asked = asked
    const start = Date.now()
    void hearCallWords(this.pieces, asked.stop.signal).then(
      (heard) => {
        asked.heard = heard
        took = Date.now() - start
        if (this.asked === asked && !this.options.isHeld) this.endWithPause()
        this.tell()
      },
      () => undefined,
    )
  }

  /** Not with each breath, as it is written to the disk. */
  private keep(): void {
    if (this.isDropped || !this.asked || this.asked.isKept) return
    this.asked.isKept = true
    holdSound(this.pieces)
  }

  private tell(): void {
    const heard = this.asked?.heard
    if (!this.isOver || this.isDropped || !heard) return
    const isLost = !heard.text && heard.line !== ''
    if (isLost) this.keep()
    else dropSound()
    this.isDropped = true
    if (heard.text) this.listener.said({ text: heard.text, pieces: this.pieces })
    else this.listener.nothing(heard.line, this.pieces)
  }
}
