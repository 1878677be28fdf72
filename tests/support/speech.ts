import { writeFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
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

/** Takes the microphone's place in an open page: what is handed over is said at that moment. */
export async function speaker(page: Page): Promise<(sound: Buffer) => Promise<void>> {
  const air = await page.evaluateHandle(() => {
    const context = new AudioContext()
    const microphone = context.createMediaStreamDestination()
    navigator.mediaDevices.getUserMedia = async () => microphone.stream
    return { context, microphone }
  })
  return (sound) =>
    air.evaluate(async ({ context, microphone }, file) => {
      await context.resume()
      const { buffer } = Uint8Array.from(atob(file), (letter) => letter.charCodeAt(0))
      const source = new AudioBufferSourceNode(context, { buffer: await context.decodeAudioData(buffer) })
      source.connect(microphone)
      source.start()
    }, sound.toString('base64'))
}
