import { recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'
import type { SpeechMade } from '#rules/wire/model-routes'
import { sayThere } from '../../voice/speech-server'
import type { Capability } from '../ground'
import { readJson } from '../read-json'

const longest = 4000
/** Who has kept silent isn't waited for again at once: each sentence of an answer would take as long. */
const restMs = 60_000
const silentMs = 3000

/** By the speech server that was named; without one, or when it is silent, by the voice that comes along. */
export const speak: Capability = (relay, { settings: { speech }, voice: brought }) => {
  let restsUntil = 0
  relay.post('/tts', async (context) => {
    const said = recordOf(await readJson(context))
    const text = cut(textOf(said.text).trim(), longest)
    if (!text) return context.json({ ok: false, error: 'Text is sent as {text, voice}.' }, 400)
    const voice = textOf(said.voice) || 'Kore'
    const language = textOf(said.language).toLowerCase() || (await languageOf(text))
    const { signal } = context.req.raw
    const start = Date.now()
    const server = start < restsUntil ? null : speech
    const there = server && (await sayThere(server, text, voice, language, signal).catch(() => null))
    if (server && !there) {
      if (Date.now() - start > silentMs && !signal.aborted) restsUntil = Date.now() + restMs
      console.warn(`The speech server at ${server.url} has said nothing.`)
    }
    const clip = there ?? (signal.aborted ? null : await brought.say(text, voice, language))
    if (!clip) return context.json({ ok: false, error: 'Nobody here speaks this language.' } satisfies SpeechMade)
    return context.json({ ok: true, audio: clip.toString('base64'), mime: 'audio/wav' } satisfies SpeechMade)
  })
}

/** What knows languages is large, and a page mostly says which it is. */
async function languageOf(text: string): Promise<string> {
  const { spokenLanguage } = await import('#rules/language/spoken')
  return spokenLanguage(text)
}
