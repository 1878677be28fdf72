import { buildingFor, countCall } from '#builder/job/activity'
import { writerPrompt54 } from '#builder/plan/agreed-description'
import { isPrivateTalk } from '#chats/private-talk'
import type { Chat } from '#core/records'
import { adapters } from '#models/ask-by-way'
import { ESSENTIAL72 } from '#models/date-and-rules'
import { askWithin, writeCall } from '#models/small-calls'
import type { Adapters } from '#models/types'

/** In characters. A shorter answer to most questions of a build is none. */
const leastLength = 11

/** Has a model write, repair or review files. Empty when no service answered. */
export function buildCall(
  prompt: string,
  system: string,
  stop?: AbortSignal,
  services?: Adapters,
  least: number = leastLength,
): Promise<string> {
  return ask(prompt, system, writerPrompt54(prompt), least, stop, services)
}

const planEnd = 1400

/** Has a model plan files. Empty when no service answered. */
export function buildCallPlan(
  prompt: string,
  system: string,
  stop?: AbortSignal,
  services?: Adapters,
  chat?: Chat,
): Promise<string> {
  return ask(prompt, system, prompt.slice(-planEnd), leastLength, stop, services, chat)
}

/** Without any sign of the service. */
const limitMs = 90_000
const keyless = ['broken', 'curious', 'prexzy'] as const

/** `short` is what fits into an address, in which the public services get their question. */
async function ask(
  prompt: string,
  system: string,
  short: string,
  least: number,
  stop?: AbortSignal,
  services: Adapters = adapters,
  chat = buildingFor(),
): Promise<string> {
  countCall()
  // An app is often made of a file that was sent, and what that says goes to nobody who stands in for the chosen model.
  const isPrivate = isPrivateTalk(chat)
  const answer = await writeCall(prompt, system, { silenceMs: limitMs, leastLength: least, stop, services, isPrivate })
  if (answer || isPrivate) return answer
  const payload = `${ESSENTIAL72}\n\n${short}`
  for (const leg of keyless) {
    if (stop?.aborted) break
    const text = await askWithin(limitMs, stop, (own) =>
      services.keyless({ payload }, leg, { ...own, asWritten: true }),
    ).catch(() => '')
    if (text.trim().length >= least) return text
  }
  return ''
}
