import type { Reading } from '#voice/read-aloud/reading'

const longest = 3500
/** Until its end is reported, a piece isn't over. */
const most = 0.97

/** Words stay whole, unless one is longer than a piece may be. */
export function ttsSplitLongChunk20(text: string): string[] {
  const pieces: string[] = []
  let rest = text.trim()
  while (rest.length > longest) {
    const blank = rest.lastIndexOf(' ', longest)
    const cut = blank > 0 ? blank : longest
    pieces.push(rest.slice(0, cut).trim())
    rest = rest.slice(cut).trim()
  }
  return [...pieces, rest].filter(Boolean)
}

/** The start of the word at that place. */
export function ttsSnapBack20(text: string, position: number): number {
  const at = Math.max(0, Math.min(text.length, Math.trunc(position) || 0))
  if (at === 0 || at === text.length || text[at] === ' ') return at
  return text.lastIndexOf(' ', at - 1) + 1
}

type Sounding = Pick<Reading, 'chunkStartedAt' | 'chunkEstimate'>

function elapsed({ chunkStartedAt, chunkEstimate }: Sounding): number {
  return chunkStartedAt ? Math.min(most, (Date.now() - chunkStartedAt) / (chunkEstimate || 1000)) : 0
}

/** How much of the piece was heard: by what the engine reports, else by the time that it has taken. */
export function ttsPausePosition20(reading: Reading): number {
  const { chunkPieceText, chunkPieceLen, chunkBoundaryChars } = reading
  const heard = chunkBoundaryChars > 0 ? chunkBoundaryChars : Math.floor(chunkPieceLen * elapsed(reading))
  return ttsSnapBack20(chunkPieceText, heard)
}

export function noteBoundary(reading: Reading, characters: number): void {
  const { chunkPieceLen } = reading
  if (chunkPieceLen === 0) return
  reading.chunkBoundaryChars = Math.max(reading.chunkBoundaryChars, characters)
  reading.chunkFraction = Math.min(most, Math.max(reading.chunkFraction, characters / chunkPieceLen))
}

/** From 0 to 1. It never goes back, unless the user does. */
export function ttsProgress20(reading: Reading | null): number {
  if (!reading || reading.chunks.length === 0) return 0
  const { chunks, i, chunkOffset, chunkPieceLen, chunkBoundaryChars, chunkFraction, paused } = reading
  const chunk = chunks[i]
  if (!chunk) return 1
  const length = chunk.text.length || 1
  const isGuessed = !paused && chunkBoundaryChars <= 0
  const fraction = Math.max(chunkFraction, isGuessed ? elapsed(reading) : 0)
  const inChunk = Math.min(
    most,
    (chunkOffset + fraction * (chunkPieceLen || Math.max(1, length - chunkOffset))) / length,
  )
  const progress = Math.min(1, (i + inChunk) / chunks.length)
  reading.progressHighWater = Math.max(reading.progressHighWater, progress)
  return reading.progressHighWater
}
