/*
 * Cuts the text of an episode into pieces short enough to be spoken, and joins clips of sound into
 * one WAV. Joining reads each clip's form and length at fixed places in its header, then copies
 * the samples behind a single header. Nothing is converted, so one clip in another form fails the
 * whole.
 */
import { bad } from '#voice/podcast/catalogue'

/** In characters: a little less than the relay speaks at once. */
const longest = 3900
const shortest = 500
const headerBytes = 44

/** The spoken text of an episode in pieces that end with a sentence, or at least with a word. */
export function splitEpisodeChunks117(spoken: string): string[] {
  const chunks: string[] = []
  let rest = spoken
  while (rest.length > longest) {
    const ends = [rest.lastIndexOf('. ', longest - 1), rest.lastIndexOf(' ', longest - 1)]
    // A sentence end goes before a word end, but either counts only from index 500 on, so that no
    // piece except the last is tiny. With a sentence end at 320 and a space at 3890, the cut
    // follows the space; with neither in range, the piece is 3900 characters.
    const end = ends.find((at) => at >= shortest) ?? longest - 1
    chunks.push(rest.slice(0, end + 1))
    rest = rest.slice(end + 1).trimStart()
  }
  return rest ? [...chunks, rest] : chunks
}

export interface WavFacts {
  channels: number
  sampleRate: number
  bits: number
  dataLen: number
  headerLen: 44
}

export function wavInfo117(clip: ArrayBuffer): WavFacts | null {
  if (clip.byteLength < headerBytes) return null
  const view = new DataView(clip)
  // The marks are read big-endian, the default of DataView; the numbers below are little-endian.
  if (view.getUint32(0) !== 0x52494646 || view.getUint32(8) !== 0x57415645) return null
  return {
    channels: view.getUint16(22, true),
    sampleRate: view.getUint32(24, true),
    bits: view.getUint16(34, true),
    // Never more than there is.
    dataLen: Math.min(view.getUint32(40, true), clip.byteLength - headerBytes),
    headerLen: headerBytes,
  }
}

/** One clip of several in the same form, sample for sample. */
export function concatWav117(
  clips: readonly (ArrayBuffer | null)[],
): { ok: true; buffer: ArrayBuffer; bytes: number } | { ok: false; error: string } {
  const full = clips.filter((clip) => clip !== null && clip.byteLength > headerBytes) as ArrayBuffer[]
  if (full.length === 0) return bad('No audio came back, so there is nothing to join.')
  const facts = full.map(wavInfo117)
  const form = (one: WavFacts | null | undefined) => one && `${one.channels} ${one.sampleRate} ${one.bits}`
  if (!facts[0]) return bad('The audio came back in a format I cannot join — the episode was not assembled.')
  // An unreadable clip has no form and so differs from the first: past this check, no entry is
  // null.
  if (facts.some((one) => form(one) !== form(facts[0]))) {
    return bad('The audio chunks came back in different formats, so they cannot be joined into one episode.')
  }
  const total = facts.reduce((sum, one) => sum + one!.dataLen, 0)
  const joined = new Uint8Array(headerBytes + total)
  joined.set(new Uint8Array(full[0]!, 0, headerBytes))
  let at = headerBytes
  for (const [place, clip] of full.entries()) {
    const { dataLen } = facts[place]!
    joined.set(new Uint8Array(clip, headerBytes, dataLen), at)
    at += dataLen
  }
  const view = new DataView(joined.buffer)
  // The header is a copy of the first clip's, so both sizes must be written anew. For 6000 bytes
  // of samples they are 6036 and 6000.
  view.setUint32(4, headerBytes - 8 + total, true)
  view.setUint32(40, total, true)
  return { ok: true, buffer: joined.buffer, bytes: joined.length }
}
