import { buildVerb20 } from '#builder/turn-shape'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { intentTextOf } from '#rules/asks/turn-text'
import { detectBrowserLifecycle, isBareUrlTurn } from '#rules/pages/urls'
import { anyOf, listed } from '#rules/phrases'
import { ensureConversationState20 } from '#talk/conversation'
import type { Understood } from '#talk/reading'
import type { Understanding } from '#wishes/intents'

/** "Don't!" becomes "dont". */
function plainWords(text: string): string {
  return text
    .toLowerCase()
    .replace(/['’]/g, '')
    .replace(/[^a-z]+/g, ' ')
    .trim()
}

const holdsBack = anyOf('no, not yet, dont, wait, hold on, stop, cancel, not now')
const approvalWords = listed(
  `yes, yeah, yep, yup, ok, okay, sure, go, ahead, build, it, run, do, start, building, now, for, please, proceed,
  confirm, approved, sounds, good, lets, let, us`,
)
const approves = anyOf(
  `yes, yeah, yep, yup, ok, okay, sure, go ahead, build it, run it, do it, start, proceed, confirm, approved,
  sounds good, lets go, go for it, please do, build now, start building`,
)

/** The whole message is a go-ahead: "Yes, but first …" is none. */
export function approvalShaped20(text: string): boolean {
  const message = plainWords(text)
  const words = message.split(' ')
  if (words.length > 6 || holdsBack.test(message)) return false
  return words.every((word) => approvalWords.includes(word)) && approves.test(message)
}

/** At the beginning or as a sentence of its own: "People do not build houses like that anymore" denies nothing. */
const denial =
  /^(?:(?:no|nope|stop|wait|hey|please|sorry|ok|but|it is|its|this) )*(?:is )?(?:not a build|dont build|do not build)(?![a-z])/
const deniesBuild = (text: string) =>
  text.split(/[.!?\n]+/).some((sentence, place) => {
    const words = plainWords(sentence)
    return denial.test(words) && (place === 0 || words.split(' ').length <= 6)
  })
/** "I don't build muscle" and "not a build error" speak of something else. */
const tellsOfBuild =
  /(?<!\w)(?:i|we|you|they|who|that|which|\w+s)\s+(?:don't|dont|do not)\s+build(?!\w)|(?<!\w)build\s+(?:up|on|upon)(?!\w)|(?<!\w)not a build\s+(?!request|order|job|task|project|and|but|just|so|please)\w/i

/** The user corrects an answer that was taken for a build. A model would read "build" and start one. */
export function negatedBuildTurn176(text: string, chat: Chat): boolean {
  if (!deniesBuild(text) || tellsOfBuild.test(text.replaceAll('’', "'")) || buildVerb20(text)) return false
  return chat.messages.some(({ role, content, hidden71 }) => role === 'assistant' && !hidden71 && content?.trim())
}

/** The message names a service or a maker of models that the user may have a key for. */
export function vaultSecondLook176(text: string): boolean {
  const words = text.toLowerCase().match(/[a-z0-9]+/g) ?? []
  const names = new Set(words.flatMap((word, index) => [word, `${word} ${words[index + 1] ?? ''}`.trim()]))
  const isKnown = (name: string) => Boolean(late.apiService88?.(name) || late.vaultProvider87?.(name))
  return guard('Looking for names of services', () => [...names].some(isKnown), false)
}

type Wish = Pick<Understanding, 'intent'> & Partial<Understanding>

/** What a message means by its words alone, in this order. */
const readings: ((text: string, chat: Chat) => Wish | false | null | undefined)[] = [
  (text, chat) => {
    const { stagedPlan20, stage } = ensureConversationState20(chat)
    return (
      stagedPlan20 && stage === 'AWAITING_PLAN_APPROVAL' && approvalShaped20(text) && { intent: 'build_authorization' }
    )
  },
  (text, chat) => {
    const verdict = detectBrowserLifecycle(text)
    if (!verdict) return null
    if (verdict.action === 'navigate') {
      const { action, url } = verdict
      return url ? { intent: 'browser_lifecycle', lifecycle: { action, url } } : null
    }
    return late.newestLiveBrowserMsg20?.(chat) && { intent: 'browser_lifecycle', lifecycle: verdict }
  },
  (text) => {
    const address = isBareUrlTurn(text)
    return address && { intent: 'url_read', url: address.url }
  },
  (text, chat) => {
    const isNew = Object.keys(chat.buildJob?.files ?? {}).length === 0
    if (!isNew || text.length > 2000 || !buildVerb20(intentTextOf(text))) return null
    const said = text.trim()
    const source = chat.messages.findLast(({ role }) => role === 'user')?.id20 ?? ''
    const proof = { claim: said, quote: said, source_message_id: source }
    return {
      intent: 'build_request',
      requirements: [{ claim_id: 'c1', type: 'purpose', polarity: 'POSITIVE', ...proof }],
    }
  },
]

/**
 * Reads a message without a model, where its words leave no doubt. It is for turns that no model has understood, and
 * permits nothing by itself.
 */
export function synthUnderstanding20(text: string, chat: Chat): Understood | null {
  const read = () => {
    for (const reading of readings) {
      const wish = reading(text, chat)
      if (wish) return wish
    }
    return null
  }
  const wish = guard('Reading a message by its words', read, null)
  return wish && { status: 'OK', understanding: { what_user_wants: text.trim(), requirements: [], ...wish } }
}
