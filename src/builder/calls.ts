import { writerPrompt54 } from '#builder/spec'
import { adapters } from '#models/adapters'
import { ESSENTIAL72 } from '#models/context-lines'
import { askWithin, auxCall79 } from '#models/small-calls'
import type { Adapters } from '#models/types'

/** Calls of all builds since the page was loaded. A build notes the number at its start, and so knows its own. */
export let buildCallsTotal75 = 0

/** Has a model write, repair or review files. Empty when no service answered. */
export function buildCall(prompt: string, system: string, stop?: AbortSignal, services?: Adapters): Promise<string> {
  return ask(prompt, system, writerPrompt54(prompt), stop, services)
}

const planEnd = 1400

/** Has a model plan files. Empty when no service answered. */
export function buildCallPlan(
  prompt: string,
  system: string,
  stop?: AbortSignal,
  services?: Adapters,
): Promise<string> {
  return ask(prompt, system, prompt.slice(-planEnd), stop, services)
}

const limitMs = 90_000
const leastLength = 11
const keyless = ['broken', 'curious', 'prexzy'] as const

/** `short` is what fits into an address, in which the public services get their question. */
async function ask(
  prompt: string,
  system: string,
  short: string,
  stop?: AbortSignal,
  services: Adapters = adapters,
): Promise<string> {
  buildCallsTotal75 += 1
  const answer = await auxCall79(prompt, system, limitMs, leastLength, undefined, stop, services)
  if (answer) return answer
  const payload = `${ESSENTIAL72}\n\n${short}`
  for (const leg of keyless) {
    if (stop?.aborted) break
    const text = await askWithin(limitMs, stop, (own) => services.keyless({ payload }, leg, own)).catch(() => '')
    if (text.trim().length >= leastLength) return text
  }
  return ''
}
