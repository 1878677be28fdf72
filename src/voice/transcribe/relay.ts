/*
 * Sends a Base64 recording to the relays and returns the words heard, or an empty text with a
 * reason. Gemini is asked first and the speech-to-text server second, unless a relay's health
 * reports a transcriber of its own, which turns the order round. Both ways go through the usable
 * relay bases in order and stop at the first text. Their requests share `ask`, which turns a
 * failed request into an `Answer` with status 0, so the callers compare values and catch nothing.
 */
import { unifiedLegAvailable76 } from '#models/is-set-up'
import { deadline } from '#relay/deadline'
import { state as fleet, relayBases76 } from '#relay/nodes'
import { relayHeaders65 } from '#relay/request'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import type { SpeechToHear } from '#rules/wire/model-routes'
import { PATIENCE } from '#rules/wire/patience'

/** Why there is no text. "groq-empty": somebody has listened, and nobody speaks. */
export type WhyNot =
  | ''
  | `groq-${'no-key' | 'rate-limited' | 'bad-key' | 'empty' | 'down' | 'error' | 'timeout' | 'network'}`
  | 'gemini-down'
  | 'gemini-budget'
  | 'both-down'

export interface RelayHeard {
  text: string
  why: WhyNot
}

/** What is said in a recording, by a speech-to-text server that the relay knows. It never fails. */
export async function transcribeAudioGroq65(
  audio: string,
  mimeType: string = '',
  language: string = '',
  signal?: AbortSignal,
): Promise<RelayHeard & { down: boolean }> {
  const body: SpeechToHear = { audio, mimeType: mimeType || 'audio/webm', ...(language && { language }) }
  // This reason stands when no base offers transcription, since the loop then has nothing to do.
  // Otherwise the last base asked decides.
  let why: WhyNot = 'groq-no-key'
  let down = false
  for (const base of basesWith('transcribe')) {
    const answer = await ask(`${base}/groq/transcribe`, body, signal)
    const text = answer.ok ? textOf(answer.body.text).trim() : ''
    if (text) return { text, why: '', down: false }
    why = whyNot(answer)
    // This remembers an outage across bases. If the first answers 503 and the second 429, `why`
    // ends as 'groq-rate-limited' while `down` stays true.
    down ||= why === 'groq-down'
  }
  return { text: '', why, down }
}

/** The same by Gemini, and by the speech-to-text server where that has nothing to say. One that was named is first. */
export async function transcribeAudioRelay65(
  audio: string,
  mimeType: string = '',
  language: string = '',
  geminiOnly: boolean = false,
  signal?: AbortSignal,
): Promise<RelayHeard> {
  const isOwn = !geminiOnly && Object.values(fleet.health).some(({ providers }) => providers?.ownTranscribe === true)
  const own = isOwn ? await transcribeAudioGroq65(audio, mimeType, language, signal) : null
  // Silence counts as an answer here, so Gemini isn't asked to listen again. After any other
  // failure it still gets its turn.
  if (own && (own.text || own.why === 'groq-empty')) return own
  const gemini = await askGemini(audio, mimeType, language, signal)
  // Where Gemini alone is set up, that the other one isn't is no news.
  const isAlone = basesWith('transcribe').length === 0 && basesWith('gemini').length > 0
  if (gemini.text || geminiOnly || isAlone) return gemini
  // An `own` result is used again, so a server that has just failed isn't sent the same large
  // recording twice.
  const { text, why, down } = own ?? (await transcribeAudioGroq65(audio, mimeType, language, signal))
  if (text) return { text, why: '' }
  // With Gemini at 503 and the other at 502 this gives 'both-down'. With Gemini at 503 and the
  // other at 429 it gives 'groq-rate-limited', as the second service's reason goes first.
  return { text, why: down && gemini.why === 'gemini-down' ? 'both-down' : why || gemini.why }
}

async function askGemini(audio: string, mimeType: string, language: string, signal?: AbortSignal): Promise<RelayHeard> {
  const order = `Transcribe this audio exactly, word for word${language && ` in ${language}`}. Reply with only the transcription, nothing else.`
  const inlineData = { mimeType: mimeType || 'audio/webm', data: audio }
  const body = { contents: [{ parts: [{ text: order }, { inlineData }] }] }
  let isBroke = false
  let isDown = false
  for (const base of basesWith('gemini')) {
    const answer = await ask(`${base}/gemini/v1beta/models/gemini-2.5-flash:generateContent`, body, signal)
    const text = answer.ok ? textOfCandidate(answer.body) : ''
    if (text) return { text, why: '' }
    // The code is looked at before the status, so a spent budget isn't taken for an outage even if
    // it comes with a status of 500 or more.
    if (answer.code === 'BUDGET_EXCEEDED') isBroke = true
    else if (isProviderDown(answer)) isDown = true
  }
  // Where the bases differ, an outage outweighs a spent budget.
  return { text: '', why: isDown ? 'gemini-down' : isBroke ? 'gemini-budget' : '' }
}

/**
 * Joins the parts of the first candidate without a separator and trims only the result: "Hel" and
 * "lo. " become "Hello.". A missing or misshapen level ends in an empty text instead of an
 * exception.
 */
function textOfCandidate({ candidates }: Record<string, unknown>): string {
  const { content } = recordOf(Array.isArray(candidates) ? candidates[0] : null)
  const { parts } = recordOf(content)
  const texts = Array.isArray(parts) ? parts.map((part) => textOf(recordOf(part).text)) : []
  return texts.join('').trim()
}

/** Recordings are large: nobody is sent one who has said that it can't listen. */
function basesWith(service: string): string[] {
  return relayBases76().filter((base) => unifiedLegAvailable76(service, fleet.health[base]?.providers).available)
}

interface Answer {
  ok: boolean
  /** 0 when none came: in time, or at all. */
  status: number
  code: string
  isLate: boolean
  body: Record<string, unknown>
}

async function ask(url: string, sent: object, caller?: AbortSignal): Promise<Answer> {
  const limit = deadline(PATIENCE.page.transcript, caller)
  try {
    const headers = relayHeaders65({ 'Content-Type': 'application/json' })
    const response = await fetch(url, { method: 'POST', headers, body: JSON.stringify(sent), signal: limit.signal })
    // A body that isn't JSON is caught here and not by the outer `catch`, so the status is kept: a
    // 502 with an HTML page still counts as an outage.
    const body = recordOf(await response.json().catch(() => null))
    const code = textOf(body.code) || textOf(body.code72)
    return { ok: response.ok, status: response.status, code, isLate: false, body }
  } catch {
    // An abort by the caller ends here too, as a plain value. Whoever passed the signal has to
    // check it afterwards.
    return { ok: false, status: 0, code: '', isLate: limit.timedOut(), body: {} }
  } finally {
    limit.met()
  }
}

/**
 * Without a response the status is 0, so a broken connection doesn't count as an outage of the
 * provider.
 */
const isProviderDown = ({ ok, status, code }: Answer) => !ok && (status >= 500 || code === 'PROVIDER_DOWN')

/** The first that holds. */
const reasons: [(answer: Answer) => boolean, WhyNot][] = [
  [({ ok, body }) => ok && typeof body.text === 'string', 'groq-empty'],
  // A page in place of an answer is no silence.
  [({ ok }) => ok, 'groq-error'],
  [({ isLate }) => isLate, 'groq-timeout'],
  [({ status }) => status === 0, 'groq-network'],
  [({ code }) => code === 'NO_GROQ_KEY', 'groq-no-key'],
  [({ status, code }) => status === 429 || code === 'RATE_LIMITED', 'groq-rate-limited'],
  [({ status, code }) => [401, 403].includes(status) || code === 'PROVIDER_AUTH', 'groq-bad-key'],
  [({ code }) => code === 'EMPTY_RESPONSE', 'groq-empty'],
  [isProviderDown, 'groq-down'],
  [() => true, 'groq-error'],
]

function whyNot(answer: Answer): WhyNot {
  // The last entry holds for everything, so `find` can't come back empty. Order matters: a late
  // request also has status 0, and is 'groq-timeout' only because that entry stands before
  // 'groq-network'.
  return reasons.find(([holds]) => holds(answer))![1]
}
