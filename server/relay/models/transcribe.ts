/*
 * Takes a recording in Base64 from the page and has the connected speech-to-text server write it
 * down. The route checks the input and turns whatever goes wrong into a coded refusal, while
 * hear() speaks to the server and waits when it asks for a short rest. The server is looked up
 * anew for each request, so one connected meanwhile is used without a restart.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import type { RouteNotSetUp, SpeechHeard } from '#rules/wire/model-routes'
import { PATIENCE } from '#rules/wire/patience'
import { askOwnServer } from '../../outside/own-servers'
import type { Capability } from '../ground'
import { readJson } from '../read-json'
import type { Server } from './chosen-server'
import { failureOf, ModelFailure, refused } from './failures'
import { keyHeader, watchOver } from './model-server'

const notSetUp: RouteNotSetUp = {
  ok: false,
  code: 'NO_GROQ_KEY',
  error: 'No speech-to-text server is connected. Connect one under Settings → Voice.',
}

export const transcribe: Capability = (relay, { ears }) => {
  relay.post('/groq/transcribe', async (context) => {
    const listener = ears.now()
    // Comes before the body is read, so the page learns that nothing is connected whatever it
    // sent.
    if (!listener) return context.json(notSetUp, 401)
    const { audio, mimeType, language } = recordOf(await readJson(context))
    if (typeof audio !== 'string' || !audio) {
      return context.json({ ok: false, error: 'Sound is sent as {audio, mimeType}, in Base64.' }, 400)
    }
    const type = textOf(mimeType) || 'audio/webm'
    const sound = new Blob([Buffer.from(audio, 'base64')], { type })
    try {
      const text = await hear(listener, sound, textOf(language), context.req.raw.signal)
      return context.json({ text } satisfies SpeechHeard)
    } catch (error) {
      // A broken connection or a reply that isn't JSON throws errors of other kinds. They count as
      // the server being down, and their own words stay here.
      const failure = error instanceof ModelFailure ? error : new ModelFailure('PROVIDER_DOWN')
      return refused(context, [{ leg: 'transcribe', url: listener.url, failure }])
    }
  })
}

export async function hear(
  { url, key, model }: Server,
  sound: Blob,
  language: string,
  caller: AbortSignal,
): Promise<string> {
  const form = new FormData()
  // Servers tell the kind of sound by the name.
  form.set('file', sound, `speech.${endings[sound.type.replace(/;.*/, '')] ?? 'webm'}`)
  form.set('model', model)
  form.set('response_format', 'json')
  // They know "fr", and not "fr-ca".
  if (language) form.set('language', language.split('-')[0]!)
  const watch = watchOver(caller)
  // Set once, outside the loop, so repeated attempts and the pauses between them share one span.
  watch.expectWithin(PATIENCE.relay.transcript)
  try {
    for (;;) {
      const response = await askOwnServer(`${url}/audio/transcriptions`, {
        method: 'POST',
        headers: keyHeader({ key }),
        body: form,
        signal: watch.signal,
      })
      if (response.ok) {
        const { text } = recordOf(await response.json())
        // An empty text passes too, as a recording may hold no speech. Only a reply without a text
        // is a failure.
        if (typeof text === 'string') return text.trim()
        throw new ModelFailure('PROVIDER_DOWN')
      }
      const failure = await failureOf(response)
      // A long recording comes in many pieces, and free services take only so many a minute.
      if (!failure.restMs || failure.restMs > PATIENCE.relay.transcript / 2) throw failure
      // The signal ends the pause as well, so nobody waits for a caller who has gone.
      await pause(failure.restMs, undefined, { signal: watch.signal })
    }
  } finally {
    watch.end()
  }
}

/**
 * Looked up without parameters: "audio/webm;codecs=opus" is cut to "audio/webm" and gives "webm",
 * which is also the ending for a type not listed.
 */
const endings: Readonly<Record<string, string>> = {
  'audio/wav': 'wav',
  'audio/webm': 'webm',
  'audio/ogg': 'ogg',
  'audio/mp4': 'm4a',
  'audio/mpeg': 'mp3',
}
