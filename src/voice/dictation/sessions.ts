import { readDevice, writeDevice } from '#core/device-store'
import { rowsLike } from '#core/readers'
import type { SpokenPiece } from '#voice/dictation/kept'
import { addToText, joinTranscripts117 } from '#voice/transcribe/chunks'

/** What was said in one go. Times count in seconds from the beginning of its dictation. */
export interface DictationChunk {
  index: number
  start: number
  end: number
  secs: number
  text: string
  /** It begins with the last words of the chunk before, which ended so. */
  overlapText?: string
}

export interface DictationSession {
  id: string
  chunks: DictationChunk[]
  totalSecs: number
  /** When it began. */
  at: number
}

const key = 'vexora_dictation105_v1'
const most = 5
const overlapLength = 80

const readSessions = rowsLike((): DictationSession => ({ id: '', chunks: [], totalSecs: 0, at: 0 }), ['chunks'])
const stored = () => readDevice(key, (value) => readSessions(value) ?? [])
/** What was said in temporary chats, until the page ends. */
let inMemory: DictationSession[] = []

/** One of the last dictations, as it was heard: the message box holds what its user has made of it. */
export function getSession105(id: string): DictationSession | null {
  return [...inMemory, ...stored()].find((one) => one.id === id) ?? null
}

export function noteWords({ of: id, at, until, overlaps, isTemporary }: SpokenPiece, text: string): void {
  const known = getSession105(id) ?? { id, chunks: [], totalSecs: 0, at }
  const last = known.chunks.at(-1)
  const [start, end] = [at - known.at, until - known.at].map((ms) => ms / 1000) as [number, number]
  const chunk: DictationChunk = { index: known.chunks.length, start, end, secs: end - start, text }
  if (overlaps && last) chunk.overlapText = last.text.slice(-overlapLength)
  const now = { ...known, chunks: [...known.chunks, chunk], totalSecs: end }
  const withNow = (all: DictationSession[]) => [now, ...all.filter((one) => one.id !== id)].slice(0, most)
  if (isTemporary) inMemory = withNow(inMemory)
  else writeDevice(key, withNow(stored()))
}

/** All that was said, and nothing of it twice. */
export function joinChunks105(chunks: readonly Pick<DictationChunk, 'text' | 'overlapText'>[]): string {
  return chunks.reduce(
    (all, { text, overlapText }) => (overlapText ? joinTranscripts117([all, text]).text : addToText(all, text)),
    '',
  )
}
