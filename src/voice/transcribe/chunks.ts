import { unspacedLetter } from '#rules/language/without-blanks'
import { wavFile } from '#rules/media/wav'

/** Samples a second, of one channel: what speech recognition takes. */
export const speechRate = 16_000

/** A whole file of 16 bits a sample. */
export function speechWav(samples: Float32Array): Uint8Array<ArrayBuffer> {
  // `Int16Array.from` takes ten times as long, and in a call somebody waits.
  const rounded = new Int16Array(samples.length)
  for (let at = 0; at < samples.length; at += 1) {
    rounded[at] = Math.round(Math.max(-1, Math.min(1, samples[at]!)) * 32_767)
  }
  return wavFile(rounded, speechRate)
}

export const CHUNK_LENGTHS117 = [15, 30, 60] as const
export const DEFAULT_CHUNK_SECONDS117 = 30
/** Each piece begins this long before the last one ends, so that no word is lost in a cut. */
const STRIDE_SECONDS117 = 5

export interface Chunk {
  index: number
  startSample: number
  /** Exclusive. */
  endSample: number
  /** A view of the recording: it may fill half the memory by itself. */
  samples: Float32Array
}

export function chunkLength(seconds: unknown): number {
  return CHUNK_LENGTHS117.find((length) => length === seconds) ?? DEFAULT_CHUNK_SECONDS117
}

export function chunkSamples117(samples: Float32Array, chunkSeconds: number): Chunk[] {
  const seconds = chunkLength(chunkSeconds)
  const size = seconds * speechRate
  const step = (seconds - STRIDE_SECONDS117) * speechRate
  const chunks: Chunk[] = []
  for (let start = 0; start < samples.length; start += step) {
    const end = Math.min(start + size, samples.length)
    chunks.push({ index: chunks.length, startSample: start, endSample: end, samples: samples.subarray(start, end) })
    if (end === samples.length) break
  }
  return chunks
}

/** Where two pieces meet. */
export interface Boundary {
  /** The place of the later piece among those with words. */
  index: number
  /** No words were found in both, so some may stand there twice. */
  disputed: boolean
  shared: number
}

/** Five seconds of quick speech. */
const MAX_JOIN_WORDS117 = 30
const MIN_JOIN_WORDS117 = 2

/** How many words at the end of the first piece begin the second one as well. */
export function sharedRun117(earlier: readonly string[], later: readonly string[]): number {
  const ending = earlier.slice(-MAX_JOIN_WORDS117).map(cleanWord117)
  const beginning = later.slice(0, MAX_JOIN_WORDS117).map(cleanWord117)
  for (let run = Math.min(ending.length, beginning.length); run >= MIN_JOIN_WORDS117; run -= 1) {
    const from = ending.length - run
    if (beginning.slice(0, run).every((word, place) => word === ending[from + place])) return run
  }
  return 0
}

/** The cut may go through a word: then the piece ends or begins with half of it, which isn't in the other one. */
const tries = [
  { lastLeft: 0, firstLeft: 0, least: MIN_JOIN_WORDS117 },
  { lastLeft: 1, firstLeft: 0, least: 3 },
  { lastLeft: 0, firstLeft: 1, least: 3 },
  { lastLeft: 1, firstLeft: 1, least: 3 },
]

/** Makes one text of the pieces. What two of them say, it says once. */
export function joinTranscripts117(chunkTexts: readonly string[]): { text: string; boundaries: Boundary[] } {
  const [first = '', ...others] = chunkTexts.map((text) => text.trim()).filter(Boolean)
  let text = first
  let earlier = wordsOf(first)
  const boundaries = others.map((piece, place): Boundary => {
    const later = wordsOf(piece)
    const [found] = tries.flatMap(({ lastLeft, firstLeft, least }) => {
      const run = sharedRun117(earlier.slice(0, earlier.length - lastLeft), later.slice(firstLeft))
      return run >= least ? { lastLeft, run, dropped: firstLeft + run } : []
    })
    if (found?.lastLeft) text = text.slice(0, -wordsOf(text).at(-1)!.length).trimEnd()
    text = joined(text, later.slice(found?.dropped ?? 0))
    earlier = later
    return { index: place + 1, disputed: !found, shared: found?.run ?? 0 }
  })
  return { text, boundaries }
}

/** Where words are written without blanks, each sign counts as one. */
function wordsOf(text: string): string[] {
  return text.match(new RegExp(`${unspacedLetter.source}|(?:(?!${unspacedLetter.source})\\S)+`, 'gu')) ?? []
}

const joined = (text: string, words: readonly string[]): string => words.reduce(addToText, text)

/** With a blank between them, where the language has any. */
export function addToText(text: string, more: string): string {
  const isClose =
    unspacedLetter.test(more[0] ?? '') || unspacedLetter.test(text.at(-1) ?? '') || /^[，。、？！：；]/.test(more)
  return text + (isClose || !text || /\s$/.test(text) ? '' : ' ') + more
}

/** For comparing alone. A mark by itself stays what it is, or any two of them would count as shared. */
function cleanWord117(word: string): string {
  const lower = word.toLowerCase()
  return lower.replace(/^[^\p{L}\p{N}]+|[^\p{L}\p{N}]+$/gu, '') || lower
}
