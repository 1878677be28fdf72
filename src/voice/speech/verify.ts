import { DEVICE_HEARING } from '#core/config'
import { audioFileToMono16k65 } from '#files/transcripts'
import { transcribeSamplesLocal117 } from '#voice/transcribe/local-model'

const STOPWORDS117 = new Set(
  'a an the and or of to in with that is it me i want like please voice sound sounds sounding someone who very really kind sort bit more most'.split(
    ' ',
  ),
)

/** What a text is about: each word once, in the order of the text. */
export function contentWords117(text: string): string[] {
  const words = text.toLowerCase().match(/[\p{L}\p{M}\p{N}'’-]+/gu) ?? []
  return Array.from(new Set(words.filter((word) => /^\p{L}{3,}$/u.test(word) && !STOPWORDS117.has(word))))
}

export interface Verification {
  match: boolean
  /** The part of the wanted words that was heard. */
  score: number
  /** Nobody could listen, so this says nothing of the sound. */
  error?: string
}

const enough = 0.8

export function verifyWords117(expected: string, transcript: string): Verification {
  const wanted = contentWords117(expected)
  const heard = new Set(contentWords117(transcript))
  const score = wanted.length === 0 ? 1 : wanted.filter((word) => heard.has(word)).length / wanted.length
  return { match: score >= enough, score }
}

/** Whether a clip says what it should, as far as a model on this device can listen to it. */
export async function verifyRendered117(clip: Blob, expected: string): Promise<Verification> {
  if (!DEVICE_HEARING) return { match: false, score: 0, error: 'no-audio-or-pipeline' }
  try {
    const { samples } = await audioFileToMono16k65(clip)
    return verifyWords117(expected, (await transcribeSamplesLocal117(samples)).text)
  } catch {
    return { match: false, score: 0, error: 'verify-failed' }
  }
}
