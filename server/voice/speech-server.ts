/*
 * Has a text spoken by a server that the environment names. The settings give its address, key and
 * model; the voice is then matched to a name from the server's own list, the text is posted, and
 * the answer goes through plainWav, so that it can be joined to other clips. The list is kept for
 * each address as long as the process runs.
 */
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { PATIENCE } from '#rules/wire/patience'
import type { Environment } from '../environment'
import { askOwnServer } from '../outside/own-servers'
import { address } from '../relay/models/model-addresses'
import { keyHeader, watchOver } from '../relay/models/model-server'
import { plainWav } from './plain-wav'

/** A server that turns text into speech, with the usual form at `/audio/speech`. */
export interface SpeechServer {
  /**
   * Ends before `/audio/speech`, since that path and `/audio/voices` are both added to it.
   */
  url: string
  key: string
  model: string
}

/**
 * Null without SPEECH_URL, whatever else is set. The key may be empty, and the model falls back to
 * a default.
 */
export function readSpeechServer(environment: Environment): SpeechServer | null {
  const text = (field: string) => environment[`SPEECH_${field}`]?.trim() ?? ''
  if (!text('URL')) return null
  const url = address('SPEECH_URL', text('URL')).replace(/\/audio\/speech$/, '')
  return { url, key: text('KEY'), model: text('MODEL') || 'tts-1' }
}

/** Our nine voices, by the names that most servers know. */
const usual: Readonly<Record<string, { name: string; isMan?: true }>> = {
  Kore: { name: 'nova' },
  Sulafat: { name: 'shimmer' },
  Laomedeia: { name: 'coral' },
  Orus: { name: 'echo', isMan: true },
  Iapetus: { name: 'ash', isMan: true },
  Algieba: { name: 'fable', isMan: true },
  Umbriel: { name: 'alloy', isMan: true },
  Achernar: { name: 'sage' },
  Fenrir: { name: 'onyx', isMan: true },
}

/** What a server calls its voices, asked once. Empty where it doesn't tell. */
const known = new Map<string, Promise<string[]>>()

/** A WAV file in our form, or null when the server gives none. */
export async function sayThere(
  server: SpeechServer,
  text: string,
  voice: string,
  language: string,
  caller: AbortSignal,
): Promise<Buffer | null> {
  const watch = watchOver(caller)
  watch.expectWithin(PATIENCE.relay.speech)
  // The promise is kept, not its result, so texts that come while the list is still on its way
  // share one request.
  if (!known.has(server.url)) known.set(server.url, voicesOf(server))
  const name = nameOf(voice, language, await known.get(server.url)!)
  const ask = (body: object) =>
    askOwnServer(`${server.url}/audio/speech`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', ...keyHeader(server) },
      body: JSON.stringify({ model: server.model, input: text, response_format: 'wav', ...body }),
      signal: watch.signal,
    })
  try {
    const first = await ask({ voice: name })
    // Some know one voice alone, and refuse every name.
    const answer = [400, 404, 422].includes(first.status) ? await ask({}) : first
    // The body is awaited inside the try, so the watch lasts until all of it has arrived. Sound
    // that plainWav can't read gives null as well.
    return answer.ok ? plainWav(Buffer.from(await answer.arrayBuffer())) : null
  } finally {
    watch.end()
  }
}

async function voicesOf(server: SpeechServer): Promise<string[]> {
  try {
    // A limit of its own instead of the caller's signal: others may be waiting for the same list
    // when one caller leaves.
    const signal = AbortSignal.timeout(PATIENCE.relay.list)
    const answer = await askOwnServer(`${server.url}/audio/voices`, { headers: keyHeader(server), signal })
    const said: unknown = answer.ok ? await answer.json() : null
    // The list may be the whole answer or stand under "voices", and its entries may be names or
    // objects with an id or a name.
    const list = Array.isArray(said) ? said : recordOf(said).voices
    if (!Array.isArray(list)) return []
    return list.map((one) => (typeof one === 'string' ? one : textOf(recordOf(one).id ?? recordOf(one).name)))
  } catch {
    // After a failure the next text asks again, whereas an answer without a list is kept as an
    // empty one.
    known.delete(server.url)
    return []
  }
}

/** Names such as "af_heart" begin with the language and with who speaks. */
const languageLetters: Readonly<Record<string, string>> = {
  en: 'ab',
  es: 'e',
  fr: 'f',
  hi: 'h',
  it: 'i',
  ja: 'j',
  pt: 'p',
  zh: 'z',
}

/**
 * The usual name wins if the server has it or lists nothing. Otherwise Orus in English, with
 * af_heart, am_adam and am_michael on offer, narrows to the two men, and place 3 % 2 = 1 picks
 * am_michael.
 */
function nameOf(voice: string, language: string, names: string[]): string {
  const { name, isMan } = usual[voice] ?? usual.Kore!
  if (names.length === 0 || names.includes(name)) return name
  const letters = languageLetters[language.split('-')[0]!] ?? languageLetters.en
  // Tried in order: the language with the same sex, then the language alone. If neither matches,
  // the whole list serves.
  const fitting = [`^[${letters}]${isMan ? 'm' : 'f'}_`, `^[${letters}][fm]_`]
    .map((pattern) => names.filter((one) => new RegExp(pattern).test(one)))
    .find((found) => found.length > 0)
  // An unknown voice gives -1, which is raised to 0 below and so takes the place of Kore.
  const place = Object.keys(usual).indexOf(voice)
  const choice = fitting ?? names
  return choice[Math.max(0, place) % choice.length]!
}
