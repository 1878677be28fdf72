import { changed } from '#chats/changed'
import { switchChat } from '#chats/chat'
import { vexoChatOfMsg70 } from '#chats/message'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { genStop } from '#core/running'
import { state } from '#core/state'
import { notify20, sessionState20 } from '#kit/notices'
import { statusNote72 } from '#models/turn-context'
import type { Attempt, Walk } from '#models/types'
import { type Cases, firstMatch } from '#rules/first-match'
import { errorSummary } from '#rules/model-calls'

/** What a walk comes to: its answer, or one plain sentence that says why there is none. */
export function close(walk: Walk): string {
  const { generation, attempts, result, context } = walk
  const errors = attempts.flatMap(({ err }) => (err ? [err] : []))
  console.info(`[vexora72] errors: ${errorSummary(errors).join(' | ')}`)
  console.info(`[vexora72] ${JSON.stringify({ attempts })}`)
  sessionState20().set('failed')
  if (generation) generation.attempts72 = attempts
  // A model that declines has answered, and better so than not at all.
  if (!result) return walk.declined || firstMatch(closings, walk)!(walk)
  if (generation) {
    const isDeep = late.effort68?.() === 'deep'
    generation.statusNote72 = statusNote72(result.provider, result.level, isDeep, context.chatTainted) ?? undefined
  }
  return result.value
}

/** Others know a failed answer by these openings. */
export const noAnswer = 'That answer could not come through'
export const noDocument = "I've got your document, but I can't read it just now"

const noKey =
  "Your custom model key isn't saved yet — open Settings → Custom model and paste it there, then send your message again."
const noEndpoint =
  'Your custom model has no endpoint set yet — open Settings → Custom model and add the endpoint address, then send your message again.'
const vaultCodes = ['VAULT_401', 'VAULT_402', 'VAULT_404', 'VAULT_NO_FILE', 'VAULT_NOT_VERIFIED']

const closings: Cases<Walk, (walk: Walk) => string> = [
  [
    ({ pinnedDown76 }) => pinnedDown76,
    () =>
      "Your chosen model isn't answering just now, so I won't switch to another one while 'Same brain every turn' is on. Try again in a bit, or turn it off in Settings and I'll use another model.",
  ],
  [(walk) => ownModelText(walk) !== '', ownModelText],
  [({ missingKey138 }) => missingKey138 === 'key', () => noKey],
  [({ missingKey138 }) => missingKey138 === 'endpoint', () => noEndpoint],
  [
    ({ context }) => context.fileCtx !== '',
    () => `${noDocument} — the service that reads it isn't answering. Please try again in a moment.`,
  ],
  [(walk) => foundByTools(walk) !== '', foundByTools],
  [() => true, everyoneMissedIt],
]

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

/** The results that were there for the answer are better than none. */
function foundByTools({ context: { toolCtx } }: Walk): string {
  if (toolCtx.length <= 40) return ''
  return (late.groundedToolCtx33?.(toolCtx) ?? '').replace(/\[TOOL RESULTS[^\]]*\]\n?/g, '').trim()
}

function everyoneMissedIt({ attempts }: Walk): string {
  const reasons = legReasons114(attempts)
  return `${noAnswer} just now — every answering service missed it${reasons && ` (${reasons})`}. Your message is kept right above; tap "Try again" below in a moment and I will pick it straight back up.${late.retryLine131?.(attempts) ?? ''}`
}

const customErrors: Cases<{ code: string; status: number }, string> = [
  [({ code }) => code === 'CUSTOM_KEY_MISSING', noKey],
  [
    ({ code, status }) => code === 'CUSTOM_MODEL_FORBIDDEN' || status === 403,
    'Your custom model key cannot use that model — pick another model from the picker, one your plan includes, or check which models your plan allows on the provider site.',
  ],
  [
    ({ code, status }) => code === 'CUSTOM_KEY_REFUSED' || status === 401,
    'Your custom model key was refused by the service — check it in Settings → Custom model and save a fresh one.',
  ],
  [
    ({ code }) => code === 'CUSTOM_ENDPOINT_BAD',
    "Your custom model endpoint isn't reachable — check the address in Settings → Custom model.",
  ],
  [
    ({ code }) => code === 'CUSTOM_MODEL_BAD',
    "The service doesn't know that model name — check it in Settings → Custom model.",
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
  vault87: 'your vaulted model',
}

const reasons: Cases<string, string> = [
  [(error) => /insufficient|quota|balance|budget|payment/i.test(error), 'ran out of budget'],
  [(error) => /rate.?limit|429|too many requests/i.test(error), 'rate-limited me'],
  [(error) => /401|403|unauthori[sz]ed|invalid key|bad key|forbidden|access denied/i.test(error), 'refused the key'],
  [() => true, "didn't answer"],
]

/** For each service that was asked its latest failure, in the order in which they were asked first. */
export function legReasons114(attempts: readonly Pick<Attempt, 'provider' | 'outcome' | 'err'>[]): string {
  const failed = attempts.filter(({ outcome }) => outcome !== 'ok' && outcome !== 'skipped')
  const latest = new Map(failed.map(({ provider, err = '' }) => [provider, err]))
  return [...latest].map(([leg, error]) => `${labels[leg] ?? leg} ${firstMatch(reasons, error)}`).join('; ')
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

/** Try again: the notice goes, and the message before it runs once more with its own files. */
export function rescue87(button: HTMLButtonElement, notice: Message): void {
  const chat = state.chats[vexoChatOfMsg70(notice) ?? '']
  const place = chat?.messages.indexOf(notice) ?? -1
  const question = chat?.messages.slice(0, Math.max(0, place)).findLast(({ role }) => role === 'user')
  if (!chat || !question) {
    const why =
      place < 0 ? 'That reply could not be found in any chat' : 'There is no message of yours before that reply'
    notify20('fail', `${why}, so there is nothing to answer again — send the message once more.`)
    return
  }
  button.disabled = true
  button.textContent = 'Answering…'
  if (chat.id !== state.currentChatId) switchChat(chat.id)
  chat.messages.splice(place, 1)
  changed(chat)
  genStop(chat.id)
  late.retrySend20?.(question)
}
