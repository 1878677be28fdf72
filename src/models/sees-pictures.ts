import { guard } from '#core/guard'
import { late } from '#core/late'
import { isRecord } from '#core/readers'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { adapters } from '#models/ask-by-way'
import { pinnedModel76 } from '#models/catalogue'
import { customEndpointClean85 } from '#models/own-endpoint'
import { customConfigured85 } from '#models/own-endpoint-settings'
import type { Answer, Payload, ProviderFailure } from '#models/types'
import { effectiveModel85 } from '#models/ways'
import { withTimeout } from '#relay/deadline'
import { RELAY65 } from '#relay/deployment'
import { relayHeaders65 } from '#relay/request'
import { recordVisionCap, visionCap } from '#rules/media/model-sees'
import { modalitiesFor } from '#rules/wire/provider-catalogue'

/** Asks the model that answers a chat for something beside it. Nobody else stands in for it. */
export function askChosen(
  chat: Chat | null,
  payload: Payload,
  signal?: AbortSignal,
  named: string = '',
): Promise<Answer> {
  const model = named || effectiveModel85({ agentModel: '', chat })
  const vaultRef = late.vaultRefOfModel87?.(model)
  if (vaultRef) return adapters.vault({ payload, signal }, { vaultRef })
  if (model === 'custom') return adapters.custom({ payload, signal }, undefined)
  return adapters.relay({ payload, signal }, { model, pin: pinnedModel76() !== '', purpose: 'chat', effort: 'off' })
}

interface Known {
  /** What the device remembers it by; empty where nobody is there. */
  name: string
  sees: boolean | null
  /** To ask for this very model, where the relay has chosen it. */
  model?: string
}

/**
 * Whether the model that answers this chat can look at pictures. Where neither its server nor the device knows, it is shown
 * one with a number in it: many a server takes a picture, drops it without a word, and the model makes something up.
 */
export async function seesPictures(chat: Chat | null, signal?: AbortSignal): Promise<boolean> {
  const { name, sees, model } = await guard('Asking whether a model sees', () => whatIsKnown(chat), {
    name: '',
    sees: null,
  })
  if (sees !== null || !name) return sees ?? true
  const before = visionCap(localStorage, name, Date.now())
  if (before) return before === 'yes'
  const found = await passesTrial(chat, signal, model)
  if (found !== null) recordVisionCap(localStorage, name, found, Date.now())
  return found ?? true
}

async function whatIsKnown(chat: Chat | null): Promise<Known> {
  const model = effectiveModel85({ agentModel: '', chat })
  if (model === 'custom') {
    return { name: customConfigured85() ? `${customEndpointClean85()} ${state.customModelName85}` : '', sees: null }
  }
  if (late.vaultRefOfModel87?.(model)) return { name: model, sees: null }
  const route = late.answeringRoute?.(model)
  if (route) {
    const isTold = route.api === 'deepseek' || route.api === 'anthropic'
    return {
      name: route.model,
      sees: isTold ? route.api === 'anthropic' || modalitiesFor(route.model).includes('image') : null,
    }
  }
  const address = `${RELAY65}/sight?model=${encodeURIComponent(model)}`
  const response = await withTimeout(fetch(address, { headers: relayHeaders65() }), 8000)
  const told: unknown = response.ok ? await response.json() : null
  if (!isRecord(told) || typeof told.model !== 'string') return { name: '', sees: null }
  return { name: told.model, model: told.model, sees: typeof told.sees === 'boolean' ? told.sees : null }
}

/** Black digits on white. Whoever sees anything can read them, and nobody guesses them. */
const trial = {
  number: '7294',
  picture: {
    name: 'number.png',
    url: 'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAOAAAABgAQAAAAAs5kOUAAABhklEQVR42u3Vu5EjIRAG4KYw2iQEUrgMJqUzz9haERqhEAImBsW/6obZGxCz1jlXJRloxDdUQT8Q4YcPvfGN/w4bPcYwYSIiRiYnjx5A7a9cMJIFAjGA8oJEBBAZAHnF9sRHu8FKREfV5UhbLLIciCvKvJfh2OIn+UyfguGC4pwNgnsOctAVXbYILlkELweaMPpsEQe2F0wsKAOamTEcF6x2Rv2lmBzKPTIKT9j0+8TsJqwTpgWN7upEP2Gxir5jPCbMijQwLMi6Kz0sIzwmTKy7OpIVJEwYXS8rie0eM0FSxs3MKHl6Vg4yfRBXu8FoULSaFpTaANmOhV+xEUNKkLObUNunkpMa+LXFIsuJfnPyC549EChzPCasvQc0yGmL0YxIhqPp7gcWmQ92VHCg3k5XlMa+w6YNv8FsNGEjByva70tij0Uen2ENfoPZ9HJ5wfSNdiToEgQpIXkB2bQ99t7/o/M3SPdYz63scNxgt2hXjPz3duR7jD38ezzvy8f7v+yN/yt+AccvtrFC8zSmAAAAAElFTkSuQmCC',
  },
  question: 'Which number stands in this picture? Answer with the number alone.',
}

const refusals = ['BAD_REQUEST', 'CUSTOM_MESSAGES_BAD']

/** Null when it gave no answer: then nobody knows more than before. */
async function passesTrial(chat: Chat | null, signal?: AbortSignal, model?: string): Promise<boolean | null> {
  try {
    const question = { role: 'user', content: trial.question, pictures: [trial.picture] } as const
    const { text } = await askChosen(chat, [question], signal, model)
    return text.replace(/\D/g, '').includes(trial.number)
  } catch (error) {
    signal?.throwIfAborted()
    return refusals.includes((error as ProviderFailure).code72 ?? '') ? false : null
  }
}
