import type { Found } from '#files/attachment'
import type { ReadOrder } from '#files/readers/reader'
import { type Transcript, transcribeMediaAudio65 } from '#files/transcripts'
import { extractVideoFrames } from '#files/video-frames'

/** A longer video is looked at, not listened to. */
const longestHeard = 300

export async function readVideo({ file, signal, tell }: ReadOrder): Promise<Found> {
  const { frames, duration } = await extractVideoFrames(file, signal)
  const found: Found = { videoFrames: frames, videoDuration: duration, dataUrl: frames[0] ?? null }
  if (duration > longestHeard) return { ...found, audioSkipped65: 'long' }
  if (duration <= 0) return found
  tell('Listening…')
  const heard = asFound(await transcribeMediaAudio65(file, signal, tell))
  // A browser that shows its pictures plays its sound as well: then there is none.
  if (heard.audioFailed65 && !heard.audioError117) return found
  return { ...found, ...heard, ...(heard.text && { videoTranscript65: true }) }
}

export async function readAudio({ file, signal, tell }: ReadOrder): Promise<Found> {
  tell('Listening…')
  const heard = asFound(await transcribeMediaAudio65(file, signal, tell))
  return { audio: true, ...heard, ...(heard.audioFailed65 && { warn: 'no transcript' }) }
}

/** Silence is no failure: then there is nothing to say. */
function asFound({ text, failed, incomplete117, error, needsServer }: Transcript): Found {
  if (text) return { text }
  if (error) return { audioFailed65: true, audioError117: error, ...(needsServer && { needsEars: true }) }
  if (incomplete117) return { audioTranscribing117: true }
  return failed ? { audioFailed65: true } : {}
}
