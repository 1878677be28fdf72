/*
 * Answers a text with spoken audio, as Base64 in JSON. The text is trimmed and cut, then offered
 * to the named speech server if there is one, and after that to the voice that comes along.
 */
import { spokenLanguage } from '#rules/language/spoken'
import { recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'
import type { SpeechMade, TextToSay } from '#rules/wire/relay-routes'
import { sayThere } from '../voice/speech-server'
import { readJson } from './body'
import type { Capability } from './routes'

const longest = 4000

/** By the speech server that was named; without one, or when it is silent, by the voice that comes along. */
export const speak: Capability = (relay, { settings: { speech }, voice: brought }) => {
  relay.post('/tts', async (context) => {
    const said = recordOf(await readJson(context)) as Partial<TextToSay>
    // Trimming first keeps blanks at the start from using up the 4000, and leaves nothing of a
    // text made of blanks, which is then refused.
    const text = cut(textOf(said.text).trim(), longest)
    if (!text) return context.json({ ok: false, error: 'Text is sent as {text, voice}.' }, 400)
    const voice = textOf(said.voice) || 'Kore'
    const language = textOf(said.language).toLowerCase() || spokenLanguage(text)
    const { signal } = context.req.raw
    // A failure turns into null, so it leads on to the other voice instead of ending the request.
    const there = speech && (await sayThere(speech, text, voice, language, signal).catch(() => null))
    if (speech && !there) console.warn(`The speech server at ${speech.url} has said nothing.`)
    // When the caller has gone, the second voice isn't started, as nobody would hear it.
    const clip = there ?? (signal.aborted ? null : await brought.say(text, voice, language))
    if (!clip) return context.json({ ok: false, error: 'Nobody here speaks this language.' } satisfies SpeechMade)
    return context.json({ ok: true, audio: clip.toString('base64'), mime: 'audio/wav' } satisfies SpeechMade)
  })
}
