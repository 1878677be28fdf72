import type { Environment } from '../../environment'
import type { Server } from './chosen-server'
import { address, type Leg } from './model-addresses'

/**
 * What turns speech into text, with the usual form at `/audio/transcriptions`: `TRANSCRIBE_URL` with `TRANSCRIBE_KEY` and
 * `TRANSCRIBE_MODEL`; without it Groq, which has such a model as well.
 */
export function readListener(environment: Environment, legs: readonly Leg[]): Server | null {
  const text = (field: string) => environment[`TRANSCRIBE_${field}`]?.trim() ?? ''
  if (text('URL')) {
    const url = address('TRANSCRIBE_URL', text('URL')).replace(route, '')
    return { url, key: text('KEY'), model: text('MODEL') || usualModel, isSet: true }
  }
  const groq = legs.find(({ id }) => id === 'groq')
  return groq ? { ...groq, model: text('MODEL') || 'whisper-large-v3-turbo' } : null
}

export const usualModel = 'whisper-1'

/** People copy the whole address of the interface too. */
export const route = /\/audio\/transcriptions$/
