import type { Message } from '#core/records'
import { findId } from '#kit/page'
import { ttsBridge20 } from '#voice/read-aloud/device-voices'
import type { Engine, Speaking } from '#voice/speech/speak'

export interface Chunk {
  text: string
  speaker: string | null
  language: string
}

/** A message that is being read aloud. Positions count characters of the chunk that is spoken. */
export interface Reading {
  msg: Message
  btn: HTMLElement
  chunks: Chunk[]
  i: number
  /** In the order in which they were first heard. Empty unless it is a dialogue. */
  speakers105: string[]
  /** Whoever reads what no speaker says. */
  voice: string
  /** Who may speak, the best first. Who has failed is gone. */
  engines: Engine[]
  speaking: Speaking | null
  paused: boolean
  /** Where the piece that is spoken begins: always at a word. */
  chunkOffset: number
  chunkPieceText: string
  chunkPieceLen: number
  /** How far in the piece the engine says that it is; -1 while it says nothing. */
  chunkBoundaryChars: number
  /** Of the piece, as reported. */
  chunkFraction: number
  /** 0 until it is heard. */
  chunkStartedAt: number
  chunkEstimate: number
  progressHighWater: number
}

/** There is one at a time. */
export const reader: { current: Reading | null; tick: ReturnType<typeof setInterval> | undefined } = {
  current: null,
  tick: undefined,
}

export function markButton({ btn }: Reading, isOn: boolean): void {
  btn.setAttribute('aria-pressed', String(isOn))
  btn.classList.toggle('voted63', isOn)
}

/** Ends the reading, and silences whatever the Android app says. */
export function ttsStop20(): void {
  const { current, tick } = reader
  reader.current = null
  clearInterval(tick)
  if (current) {
    current.speaking?.stop()
    markButton(current, false)
  }
  ttsBridge20()?.stop?.()
  findId('ttsPlayerBar20')?.classList.add('hidden')
}
