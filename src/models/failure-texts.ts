import { late } from '#core/late'
import { sessionState20 } from '#kit/notices'
import { questionPlace, statusNote72 } from '#models/earlier-messages'
import { effort68 } from '#models/effort'
import { modelsSays } from '#models/says'
import type { Attempt, Failure, FailureKind, Reply, Walk } from '#models/types'
import { appNames } from '#rules/app-names'
import { type Cases, firstMatch } from '#rules/first-match'
import { shorten } from '#rules/text'
import { errorSummary } from '#rules/wire/model-calls'
import { once } from '#rules/worked-out-once'
import { formatToolReply, groundedToolCtx33 } from '#tools/what-was-found'

/** What a walk comes to: its answer, or a failure with one plain sentence that says why there is none. */
export function close(walk: Walk): Reply {
  const { generation, attempts, result, context } = walk
  const errors = attempts.flatMap(({ err }) => (err ? [err] : []))
  console.info(`[vexora72] errors: ${errorSummary(errors).join(' | ')}`)
  console.info(`[vexora72] ${JSON.stringify({ attempts })}`)
  sessionState20().set('failed')
  if (generation) generation.attempts72 = attempts
  // A model that declines has answered, and better so than not at all.
  if (!result) return walk.declined ? { text: walk.declined } : firstMatch(closings, walk)!(walk)
  if (generation) {
    const isDeep = effort68() === 'deep'
    generation.statusNote72 =
      statusNote72(result.provider, result.level, isDeep, context.chat?.fileTainted === true) ?? undefined
  }
  // The relay has said how to connect one, which no model is to read as its own words.
  return { text: result.value, ...(result.finish === 'no_model' && { failure: { kind: 'settings' } }) }
}

const noKey =
  "Your custom model key isn't saved yet — open [Settings → Models → Custom model](vexora://custom-model) and paste it there, then send your message again."
const noEndpoint =
  'Your custom model has no endpoint set yet — open [Settings → Models → Custom model](vexora://custom-model) and add the endpoint address, then send your message again.'
const vaultCodes = ['VAULT_401', 'VAULT_402', 'VAULT_404', 'VAULT_NO_FILE', 'VAULT_NOT_VERIFIED']

const failed =
  (kind: FailureKind, text: string | ((walk: Walk) => string)) =>
  (walk: Walk): Reply => {
    const says = modelsSays(walk.chat ?? walk.context.question)
    return {
      text: says.retell('closing', typeof text === 'string' ? text : text(walk)),
      failure: { kind, ...latestFailure(walk) },
    }
  }

/** For the log and for whoever decides on it; the sentence beside it is the user's. */
function latestFailure({ attempts }: Walk): Omit<Failure, 'kind'> {
  const last = attempts.findLast(hasFailed)
  return last ? { service: nameOf(last.legs?.at(-1)?.leg ?? last.provider), status: last.status, said: last.err } : {}
}

const closings: Cases<Walk, (walk: Walk) => Reply> = [
  [
    ({ pinnedDown76 }) => pinnedDown76,
    failed(
      'settings',
      `Your chosen model isn't answering just now, so I won't switch to another one while “${appNames.sameModel}” is on. Try again in a bit, or turn it off in Settings and I'll use another model.`,
    ),
  ],
  [(walk) => ownModelText(walk) !== '', failed('settings', ownModelText)],
  [(walk) => remedy(walk) !== '', failed('settings', remedy)],
  [({ missingKey138 }) => missingKey138 === 'key', failed('settings', noKey)],
  [({ missingKey138 }) => missingKey138 === 'endpoint', failed('settings', noEndpoint)],
  [
    bringsFile,
    failed(
      'document',
      "I've got your document, but I can't read it just now — the service that reads it isn't answering. Please try again in a moment.",
    ),
  ],
  [(walk) => foundByTools(walk) !== '', (walk) => ({ text: foundByTools(walk), isUnwritten: true })],
  [() => true, failed('unanswered', nobodyAnswered)],
]

/** Those of earlier messages ride along too, and would explain nothing. */
function bringsFile({ chat, generation, context }: Walk): boolean {
  const asked = chat?.messages[questionPlace(chat, generation)]
  return context.fileCtx !== '' && (!asked || Boolean(asked.files?.length))
}

/** What only the user can put right about a model of their own. Nothing when the failure is a passing one. */
function ownModelText({ ownFailure }: Walk): string {
  if (!ownFailure) return ''
  const { leg, code72, status } = ownFailure
  if (leg === 'custom') return customErrorText138(code72, status)
  const text = late.vaultErrorText87?.(code72) ?? ''
  if (code72 === 'VAULT_403' || !text) return text
  if (!vaultCodes.includes(code72)) return ''
  return `${text} Pick another model from the picker, or remove this one and add it again with a new key.`
}

/** Only the latest failure counts: another service may have been asked after the one that wants something. */
function remedy({ attempts }: Walk): string {
  return attempts.findLast(hasFailed)?.remedy ?? ''
}

/** The results that were there for the answer are better than none. */
function foundByTools({ chat, generation, context: { toolCtx, question } }: Walk): string {
  if (toolCtx.length <= 40) return ''
  // What tells a model where strangers' words begin and end tells a reader nothing.
  const bare = toolCtx.replace(/<<<(?:UNTRUSTED source=[\w-]+|END UNTRUSTED)>>>/g, '')
  const found = groundedToolCtx33(bare)
  const asked = chat?.messages[questionPlace(chat, generation)]?.content ?? question
  return found && formatToolReply(found, shorten(asked, 200))
}

const clock = once(() => new Intl.DateTimeFormat('en-GB', { hour: '2-digit', minute: '2-digit' }))

function nobodyAnswered({ attempts, chat, context }: Walk): string {
  const { told = '', restsUntil = 0 } = attempts.findLast(hasFailed) ?? {}
  // With one service the relay says best what happened; of several, each has its reason.
  const isOne = new Set(attempts.filter(hasFailed).map(({ provider }) => provider.replace('-stream', ''))).size === 1
  const reasons = isOne && told ? told[0]!.toLowerCase() + told.slice(1).replace(/\.$/, '') : legReasons114(attempts)
  const isLong = restsUntil - Date.now() > 60_000
  const says = modelsSays(chat ?? context.question)
  const after = isLong ? clock().format(restsUntil) : ''
  if (says.tongue === 'en') return `${says('unanswered', { reasons, after })}${retryLine131(attempts)}`
  // The relay says one sentence for each server, and each service has a reason of its own.
  const eachReason = reasons.split(/; |\. (?=The )/).map((one) => says.retell('failure', one.replace(/^The /, 'the ')))
  return says('unanswered', { reasons: eachReason.join('; '), after })
}

/** How often the relay itself has tried again. Nothing when it hasn't. */
export function retryLine131(attempts: readonly Pick<Attempt, 'retries72'>[]): string {
  const count = attempts.reduce((sum, { retries72 = 0 }) => sum + retries72, 0)
  return count > 0 ? ` Retried ${count} time${count === 1 ? '' : 's'} before giving up.` : ''
}

const customErrors: Cases<{ code: string; status: number }, string> = [
  [({ code }) => code === 'CUSTOM_KEY_MISSING', noKey],
  [
    ({ code, status }) => code === 'CUSTOM_MODEL_FORBIDDEN' || status === 403,
    'Your custom model key cannot use that model — pick another model from the picker, one your plan includes, or check which models your plan allows on the provider site.',
  ],
  [
    ({ code, status }) => code === 'CUSTOM_KEY_REFUSED' || status === 401,
    'Your custom model key was refused by the service — check it in [Settings → Models → Custom model](vexora://custom-model) and save a fresh one.',
  ],
  [
    ({ status }) => status === 402,
    'Your credit with the service of your custom model is used up — add some on its site, or pick another model.',
  ],
  [
    ({ code }) => code === 'CUSTOM_ENDPOINT_BAD',
    "Your custom model endpoint isn't reachable — check the address in [Settings → Models → Custom model](vexora://custom-model).",
  ],
  [
    ({ code }) => code === 'CUSTOM_MODEL_BAD',
    "The service doesn't know that model name — check it in [Settings → Models → Custom model](vexora://custom-model).",
  ],
  [
    ({ code }) => code === 'CUSTOM_MESSAGES_BAD',
    'The service refused the messages for this turn — try a shorter message.',
  ],
]

export function customErrorText138(code: string, status: number): string {
  return firstMatch(customErrors, { code, status }) ?? ''
}

const labels: Record<string, string> = {
  local: 'the model server',
  unified: 'the model server',
  'unified-stream': 'the model server',
  'pollinations-stream': 'Pollinations',
  gemini: 'Gemini',
  groq: 'Groq',
  pollinations: 'Pollinations',
  toptools: 'Top Tools',
  tokenharbor: 'TokenHarbor',
  zai: 'Zai',
  openrouter: 'OpenRouter',
  nvidia: 'NVIDIA',
  opencode: 'OpenCode',
  coarena: 'Coarena',
  workersai: 'Workers AI',
  deepseek: 'DeepSeek',
  openai: 'OpenAI',
  anthropic: 'Anthropic',
  custom: 'your custom model',
  vault87: 'your own model',
}

const nameOf = (leg: string) => labels[leg] ?? leg

const unknownModel = /MODEL_NOT_ALLOWED|404/
const reasons: Cases<string, string> = [
  [(error) => /insufficient|quota|balance|budget|payment/i.test(error), 'has no budget left'],
  [(error) => /rate.?limit|429|too many requests/i.test(error), 'takes no more questions for the moment'],
  [(error) => /401|403|auth|invalid key|bad key|forbidden|access denied/i.test(error), 'refused the key'],
  [(error) => unknownModel.test(error), "doesn't know the model"],
  [(error) => /BAD_REQUEST|http 4/.test(error), 'refused the question'],
  [(error) => /^(?:empty|notice|refusal81)$/.test(error), 'gave no usable answer'],
  [(error) => error === 'streamclosed', 'broke off'],
  [(error) => /PROVIDER_DOWN|http 5/.test(error), 'ran into an error'],
  [() => true, "didn't answer"],
]

type Tried = Pick<Attempt, 'provider' | 'outcome' | 'err' | 'legs'>

const hasFailed = ({ outcome }: Pick<Attempt, 'outcome'>) => !['ok', 'skipped', 'cancelled'].includes(outcome)

/** For each service that was asked its latest failure, in the order in which they were asked first. */
export function legReasons114(attempts: readonly Tried[]): string {
  const failures = attempts.filter(hasFailed).flatMap(({ provider, err = '', legs = [] }) => {
    const reported = legs.filter(({ leg, id }) => leg || id)
    if (reported.length === 0) return [[nameOf(provider), err] as const]
    return reported.map(({ leg, id, code = err }) => [nameOf(leg || id || ''), code] as const)
  })
  // Who has no such service need not hear of it, unless there is no other.
  const asked = failures.filter(([, error]) => !unknownModel.test(error))
  return [...new Map(asked.length > 0 ? asked : failures)]
    .map(([service, error]) => `${service} ${firstMatch(reasons, error)}`)
    .join('; ')
}

const overriding = 'it tried to override how I work'
const moderationReasons = new Map([
  ['instruction-override', overriding],
  ['prompt-reveal', 'it asked for my hidden instructions'],
  ['jailbreak-attempt', 'it tried to switch me into an unrestricted mode'],
])

/** The fixed reply to a message that the relay has stopped. */
export function moderationText157(kind: string = ''): string {
  const reason = moderationReasons.get(kind) ?? overriding
  return `A safety check stopped this message — ${reason}, so no model saw it. This reply is a fixed message, not a model's answer.`
}
