/*
 * Connects a speech-to-text server from the page and remembers it. The object from openEars holds
 * no copy of its own: it reads the kept secret each time it is asked, so the routes show a change
 * at once. A POST passes the check of who may change it, then firstThatAnswers, which settles the
 * address and lets trial send a piece of silence there. What comes back is either a listener,
 * which is kept, or a refusal with a code, which is sent with status 422.
 */
import type { Context } from 'hono'
import { shape } from '#core/readers'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import type { ModelRefused, SpeechConnected } from '#rules/wire/model-routes'
import { PATIENCE } from '#rules/wire/patience'
import { isKey, typedKey } from '#rules/wire/typed'
import { isAtHome } from '../entry'
import { isListening } from '../pictures/maker'
import type { Secrets } from '../secrets'
import { stored } from '../stored'
import { wavOf } from '../voice/plain-wav'
import { readJson } from './body'
import { ModelFailure } from './failures'
import { plainAddress } from './legs'
import type { Capability } from './routes'
import { hear, type Listener, usualModel, withoutRoute } from './transcribe'

const secret = 'listener'
const readKept = shape<Omit<Listener, 'isOwn'>>(() => ({ url: '', key: '', model: '' }))

/** What turns speech into text: the server that was named where Vexora is started, else the one connected on the page. */
export interface Ears {
  now(): Listener | null
  isKept(): boolean
  keep(listener: Listener): void
  forget(): void
}

export function openEars(secrets: Secrets, usual: Listener | null): Ears {
  return {
    now() {
      // A server of one's own from the start settings wins, and the secret isn't even read then.
      // Any other usual one gives way to what was kept on the page, and is the fallback when that
      // has no address.
      const kept = usual?.isOwn ? null : stored(secrets.use(secret), readKept)
      return kept?.url ? { ...kept, isOwn: true } : usual
    },
    isKept: () => !usual?.isOwn && secrets.has(secret),
    // isOwn is left out, since now() sets it on whatever it reads back.
    keep: ({ url, key, model }) => secrets.put(secret, JSON.stringify({ url, key, model })),
    forget: () => void secrets.remove(secret),
  }
}

/** Whoever presses "Call" where nothing listens connects a speech-to-text server, and is heard from then on. */
export const connectListener: Capability = (relay, { ears, settings }) => {
  const isSet = settings.listener?.isOwn === true

  const present = (context: Context): SpeechConnected => {
    const { url = '', model: name = '', key } = ears.now() ?? {}
    // The order matters: a kept server has an address too, and would pass for one from the
    // environment if that were asked first.
    const from = ears.isKept() ? 'page' : url ? 'environment' : 'nowhere'
    return { ok: true, from, url, name, hasKey: Boolean(key), mayChange: !isSet && isAtHome(context, settings) }
  }
  const refusedHere = (context: Context): ModelRefused | null => {
    if (isSet) return refuse('SET_ELSEWHERE', 'It is set as TRANSCRIBE_URL where Vexora is started. Change it there.')
    if (isAtHome(context, settings)) return null
    return refuse('SET_ELSEWHERE', 'A speech server is connected on the computer that Vexora runs on.')
  }

  relay.get('/listener', (context) => context.json(present(context)))

  relay.post('/listener', async (context) => {
    const { url, key, name } = recordOf(await readJson(context))
    const refused = refusedHere(context)
    // This stands before the trial, so that a caller who may change nothing can't make this
    // computer call an address.
    if (refused) return context.json(refused, 403)
    const wanted = { key: typedKey(textOf(key)), model: textOf(name).trim() || usualModel }
    const found = await firstThatAnswers(textOf(url), wanted, context.req.raw.signal)
    if ('error' in found) return context.json(found, 422)
    // The address kept is the one that answered, which may have a `/v1` that nobody typed.
    ears.keep(found)
    return context.json(present(context))
  })

  relay.delete('/listener', (context) => {
    const refused = refusedHere(context)
    if (refused) return context.json(refused, 403)
    ears.forget()
    return context.json(present(context))
  })
}

function refuse(code: ModelRefused['code'], error: string): ModelRefused {
  return { ok: false, code, error }
}

/** People copy the address of a server as well as that of its interface, which most have at `/v1`. */
async function firstThatAnswers(
  typed: string,
  rest: Pick<Listener, 'key' | 'model'>,
  signal: AbortSignal,
): Promise<Listener | ModelRefused> {
  if (!isKey(rest.key))
    return refuse('KEY', 'There is a letter in the key that no key has. Copy it once more from where you got it.')
  const url = withoutRoute(plainAddress(typed))
  if (!url) return refuse('ADDRESS', 'The address has to look like http://127.0.0.1:8000/v1, without a key in it.')
  const listener = { url, ...rest, isOwn: true }
  const isWhole = new URL(url).pathname !== '/'
  const first = await trial(isWhole ? listener : { ...listener, url: `${url}/v1` }, signal)
  // A refusal for the key or the name means that a server was found there, so another address
  // would only hide the better answer.
  if (isWhole || !('error' in first) || first.code !== 'ADDRESS') return first
  return trial(listener, signal)
}

/**
 * 12,000 samples at 24,000 a second make half a second, and a new Float32Array is all zeros, which
 * is silence.
 */
const halfASecond = new Blob([new Uint8Array(wavOf(new Float32Array(12_000), 24_000))], { type: 'audio/wav' })

/** It is given a moment of silence. Whatever it makes of that, it has listened. */
async function trial(listener: Listener, caller: AbortSignal): Promise<Listener | ModelRefused> {
  const { url, key, model } = listener
  const limit = AbortSignal.timeout(PATIENCE.relay.trial)
  try {
    await hear(listener, halfASecond, '', AbortSignal.any([caller, limit]))
    return listener
  } catch (error) {
    // When the caller has gone, this throws and nothing is judged or kept.
    caller.throwIfAborted()
    // Asked before the time limit is looked at: an address where nothing listens may also run out
    // of time, and would otherwise be accepted as a server that is still loading.
    if (!(await isListening(url))) return refuse('ADDRESS', `Nothing answers at ${url}. Is the server running?`)
    // It may be loading its model, which can take minutes.
    if (limit.aborted) return listener
    // An error of another kind counts as PROVIDER_DOWN with status 0, passes all the checks below
    // and ends as an ADDRESS refusal.
    const { code = 'PROVIDER_DOWN', status = 0 } = error instanceof ModelFailure ? error : {}
    if (code === 'PROVIDER_AUTH')
      return refuse('KEY', key ? `The server at ${url} refuses this key.` : `The server at ${url} wants a key.`)
    if (status === 400 || status === 422) return refuse('NAME', `The server at ${url} has no model called "${model}".`)
    // Too many requests or an unpaid bill say nothing against the address, so the server is
    // accepted although it has transcribed nothing.
    if (code === 'RATE_LIMITED' || code === 'PAYMENT_REQUIRED') return listener
    return refuse('ADDRESS', `What answers at ${url} turns no speech into text.`)
  }
}
