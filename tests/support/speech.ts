import { writeFileSync } from 'node:fs'
import { onTestFinished } from 'vitest'
import { wavFile } from '#rules/media/wav'
import { BroughtVoice } from '../../server/voice/brought'
import { microphoneFile } from './app'

const rate = 24_000
const header = 44

/** Somebody speaks: texts, and between them pauses in seconds. */
export async function speech(parts: readonly (string | number)[], language = 'en'): Promise<Buffer> {
  const voice = new BroughtVoice()
  onTestFinished(() => voice.close())
  const sounds = []
  for (const part of parts) {
    const clip = typeof part === 'number' ? null : await voice.say(part, 'Kore', language)
    sounds.push(clip ? clip.subarray(header) : Buffer.alloc(Math.round(Number(part) * rate) * 2))
  }
  const samples = Buffer.concat(sounds)
  return Buffer.from(wavFile(new Int16Array(new Uint8Array(samples).buffer), rate).buffer)
}

/** Puts it before the microphone, which hears it once it is opened. */
export async function say(parts: readonly (string | number)[], language?: string): Promise<void> {
  writeFileSync(microphoneFile, await speech(parts, language))
}
