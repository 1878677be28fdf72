import { guard } from '#core/guard'
import { isRecord, listOf, recordOf } from '#rules/record'
import { messageOf, textOf } from '#rules/text'

export { systemFallback } from '#agents/runtime/system-fallback'

export const HOOK_DOMAINS = ['session', 'tool', 'model', 'build'] as const
export type HookDomain = (typeof HOOK_DOMAINS)[number]

/** The only one whose listeners can refuse what is about to be done. */
export const VETO_HOOK = 'tool.execute.before'

export type Listener = (payload: unknown) => unknown

export interface Registration {
  seq: number
  domain: HookDomain
  event: string
  fn: Listener
  providerId: string | null
}

export interface HookOutcome {
  hook: string
  vetoed: boolean
  /** Who has refused, by `seq`. */
  vetoes: number[]
  errors: { seq: number; error: string }[]
  /** The first that a listener has put in the place of what was to be used. */
  substitute: Record<string, unknown> | null
}

export interface HookRegistry {
  readonly listeners: readonly Registration[]
  on(
    domain: string,
    event: string,
    listener: Listener,
    providerId?: string,
  ): { ok: true; id: number } | { ok: false; reason: 'unknown-domain' | 'not-a-function' }
  /** Settles when the last listener has answered: they are asked one after another. */
  trigger(domain: string, event: string, payload?: unknown, providerId?: string): Promise<HookOutcome>
}

export function createHookRegistry(): HookRegistry {
  const listeners: Registration[] = []
  return {
    listeners,
    on(domain, event, fn, providerId) {
      const known = HOOK_DOMAINS.find((name) => name === domain)
      if (!known) return { ok: false, reason: 'unknown-domain' }
      if (typeof fn !== 'function') return { ok: false, reason: 'not-a-function' }
      const seq = listeners.length + 1
      listeners.push({ seq, domain: known, event: textOf(event), fn, providerId: textOf(providerId) || null })
      return { ok: true, id: seq }
    },
    async trigger(domain, event, payload, providerId) {
      const hook = `${domain}.${event}`
      const outcome: HookOutcome = { hook, vetoed: false, vetoes: [], errors: [], substitute: null }
      const isFor = (provider: string | null) => !provider || !providerId || provider === textOf(providerId)
      const asked = listeners.filter((one) => `${one.domain}.${one.event}` === hook && isFor(one.providerId))
      for (const { seq, fn } of asked) {
        try {
          const answer = await fn(payload)
          if (hook === VETO_HOOK && answer === false) outcome.vetoes.push(seq)
          if (isRecord(answer) && isRecord(answer.substitute)) outcome.substitute ??= answer.substitute
        } catch (error) {
          // A guard that cannot tell refuses.
          if (hook === VETO_HOOK) outcome.vetoes.push(seq)
          else outcome.errors.push({ seq, error: messageOf(error) })
        }
      }
      return { ...outcome, vetoed: outcome.vetoes.length > 0 }
    },
  }
}

export interface LayeredValue<Value> {
  value: Value
  layer: 'chat' | 'team-file' | 'global'
}

const isSet = (value: unknown) => value !== undefined && value !== null && value !== ''

/** What the chat says goes before a team's file, and that before the setting for all. */
export function resolveLayered<Value>(chat: Value, teamFile: Value, global: Value): LayeredValue<Value> {
  if (isSet(chat)) return { value: chat, layer: 'chat' }
  return isSet(teamFile) ? { value: teamFile, layer: 'team-file' } : { value: global, layer: 'global' }
}

export function resolveSettingsLayered(
  chat: unknown,
  team: unknown,
  defaults: unknown,
  key: string,
): LayeredValue<unknown> {
  const [first, second, last] = [chat, team, defaults].map((layer) => {
    const settings = recordOf(layer)
    return Object.hasOwn(settings, key) ? settings[key] : undefined
  })
  return resolveLayered(first, second, last)
}

/** Messages as a provider may see them: without what the app has noted on them for itself. */
export function stripInternalMetadata(messages: unknown): unknown[] {
  const isOwn = (name: string) => name === 'metadata' || name === 'internal' || name.startsWith('_')
  return listOf(messages).map((message) =>
    isRecord(message) ? Object.fromEntries(Object.entries(message).filter(([name]) => !isOwn(name))) : message,
  )
}

export interface ResolvedModel {
  model: string
  provider: string
  cost: number | null
  /** In tokens. */
  limit: number | null
  via: 'hook' | 'default' | 'none'
  error?: 'no-model-resolved'
}

export interface ModelContext {
  providerId?: string
  provider?: string
}

/** The model of a turn: the one that a listener puts in its place, or else the usual one. None is ever made up. */
export async function resolveModel<Context extends ModelContext>(
  registry: Pick<HookRegistry, 'trigger'> | null | undefined,
  usual: ((context: Context) => unknown) | null | undefined,
  context: Context,
): Promise<ResolvedModel> {
  const ask = async () => registry?.trigger('model', 'resolve', context, context?.providerId)
  const outcome = await guard('Asking listeners for a model', ask, undefined)
  if (isRecord(outcome?.substitute)) return chosen(outcome.substitute, context, 'hook')
  const choice = recordOf(await usual?.(context))
  if (textOf(choice.model).trim()) return chosen(choice, context, 'default')
  return { model: '', provider: '', cost: null, limit: null, via: 'none', error: 'no-model-resolved' }
}

function chosen(choice: Record<string, unknown>, context: ModelContext, via: 'hook' | 'default'): ResolvedModel {
  return {
    model: textOf(choice.model),
    provider: textOf(choice.provider) || textOf(context?.provider),
    cost: numberOf(choice.cost),
    limit: numberOf(choice.limit),
    via,
  }
}

function numberOf(value: unknown): number | null {
  const number = isSet(value) ? Number(value) : Number.NaN
  return Number.isNaN(number) ? null : number
}
