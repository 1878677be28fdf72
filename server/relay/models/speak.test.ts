/*
 * Asks the speech route for clips and checks their sound, first with the voice that comes along
 * and then with a small HTTP server as speech server. `heard` is shared by both tests: it checks
 * the form of a clip and gives its length in seconds.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import { expect, onTestFinished, test } from 'vitest'
import { wavInfo } from '#rules/media/audio'
import { wavFile } from '#rules/media/wav'
import { localApp } from '../../../tests/support/local-app'

/** A clip in the one form that all clips have, which makes some sound throughout. */
function heard(audio: string): number {
  const clip = Buffer.from(audio, 'base64')
  expect(wavInfo(clip)).toMatchObject({ ok: true, sampleRate: 24_000, channels: 1, bitsPerSample: 16, partial: false })
  // In this form the word 'data' stands at byte 36 and the length of the sound at 40, right before
  // the samples. The length has to be the true one, so all bytes after the 44 of the header count.
  expect([clip.toString('latin1', 36, 40), clip.readUInt32LE(40)]).toEqual(['data', clip.length - 44])
  const samples = new Int16Array(clip.buffer, clip.byteOffset + 44, (clip.length - 44) / 2)
  // Only the first second is searched for a loud sample, which also shows that a clip does not
  // begin with long silence.
  expect(Math.max(...samples.slice(0, 24_000))).toBeGreaterThan(1000)
  return samples.length / 24_000
}

test('without any speech server, text is spoken in its own language, in voices that differ', async () => {
  const { ask } = localApp()
  const say = async (text: string, voice = 'Kore') =>
    (await (await ask('/relay/tts', { body: { text, purpose: 'chat', voice } })).json()) as { audio: string }
  const english = await say('The soup needs ten more minutes, so please “stir” it.')
  const german = await say('Die Suppe braucht noch zehn Minuten, bitte rühre sie um.')
  for (const { audio } of [english, german]) {
    const seconds = heard(audio)
    expect(seconds).toBeGreaterThan(2)
    expect(seconds).toBeLessThan(6)
  }
  expect((await say('The soup needs ten more minutes, so please “stir” it.', 'Fenrir')).audio).not.toBe(english.audio)
  // No voice here speaks Japanese, so the answer says no instead of reading it in a wrong one.
  expect(await say('スープはあと10分かかります。')).toMatchObject({ ok: false })
  expect((await ask('/relay/tts', { body: { text: ' ' } })).status).toBe(400)
})

test('a speech server that was named speaks, in any form and with the voices that it has', async () => {
  const asked: Record<string, string>[] = []
  // 96,000 samples in two channels are 48,000 for each, which at 48 kHz is one second.
  const wave = Int16Array.from({ length: 96_000 }, (_, at) => 8000 * Math.sin(at / 50))
  const stereo = Buffer.from(wavFile(wave, 48_000).buffer)
  // Byte 22 of the header holds the number of channels.
  stereo.writeUInt16LE(2, 22)
  // It is sent while it is made, so nobody knows its length yet.
  for (const at of [4, 40]) stereo.writeUInt32LE(0xffffffff, at)
  let isDown = false
  const server = createServer(async (request, response) => {
    if (isDown) return void response.writeHead(500).end()
    // The question for the voices is not noted in `asked`, which is to hold only what was to be
    // spoken.
    if (request.method === 'GET') return void response.end('{"voices":["af_heart","am_adam","ff_siwis"]}')
    asked.push((await json(request)) as Record<string, string>)
    // A wrong or missing key gives 401, so the clips below also prove that `SPEECH_KEY` was sent.
    response.writeHead(request.headers.authorization === 'Bearer k1' ? 200 : 401).end(stereo)
  })
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  onTestFinished(() => void server.close())
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1/audio/speech`
  const { ask } = localApp({ SPEECH_URL: url, SPEECH_KEY: 'k1', SPEECH_MODEL: 'kokoro' })
  const say = async (text: string, voice: string) =>
    ((await (await ask('/relay/tts', { body: { text, voice } })).json()) as { audio: string }).audio
  // Still one second long after becoming 24 kHz and one channel, so neither speed nor length has
  // suffered.
  expect(heard(await say('The soup needs ten more minutes.', 'Orus'))).toBeCloseTo(1)
  await say('La soupe a besoin de dix minutes.', 'Kore')
  // The voice follows the language as well as the name: French text asked for with 'Kore' goes to
  // 'ff_siwis', the French voice on the server's list.
  expect(asked).toEqual([
    { model: 'kokoro', input: 'The soup needs ten more minutes.', response_format: 'wav', voice: 'am_adam' },
    { model: 'kokoro', input: 'La soupe a besoin de dix minutes.', response_format: 'wav', voice: 'ff_siwis' },
  ])
  // With the server failing, the voice that comes along steps in. A clip longer than 1.2 seconds
  // cannot be the server's, which lasts one.
  isDown = true
  expect(heard(await say('The soup needs ten more minutes.', 'Orus'))).toBeGreaterThan(1.2)
})
