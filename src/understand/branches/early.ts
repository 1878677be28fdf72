import { buildVerb20 } from '#builder/turn-shape'
import { guard } from '#core/guard'
import { intentTextOf } from '#rules/asks/turn-text'
import type { Asked } from '#talk/asked'
import { ensureConversationState20 } from '#talk/conversation'
import { logTurnEvent83 } from '#talk/events'

/** Also lets a build start in this turn, which only a turn that was understood may do. */
export function remember({ chat, generation, understanding }: Asked): void {
  const conversation = ensureConversationState20(chat)
  conversation.lastUnderstanding20 = understanding
  conversation.buildAuthTurn34 = { status: 'OK' }
  const { intent } = understanding
  logTurnEvent83(chat, generation.runId83, 'understanding', { title: 'reading prompt', intent })
}

/** Sets the intent right where the place of the message tells more than its words. */
export function settleIntent(asked: Asked): void {
  const { understanding } = asked
  if (understanding.intent === 'open_browser') {
    const { url, instruction, urls, choice } = understanding.browser ?? {}
    understanding.intent = 'browser_lifecycle'
    understanding.lifecycle = { action: 'open', url, instruction, urls: urls?.slice(0, 10), browserChoice: choice }
  }
  if (guard('Looking for an order to build', () => ordersBuild(asked), false)) understanding.intent = 'build_request'
}

/** The first message of a build chat describes what to build, and "make me an app" is no small talk there. */
function ordersBuild({ chat, text, understanding, hasAttachments }: Asked): boolean {
  if (!chat.build || hasAttachments) return false
  if (understanding.intent === 'describe_write') return chat.messages.filter(({ role }) => role === 'user').length === 1
  const isFinished = Object.keys(chat.buildJob?.files ?? {}).length > 0
  return understanding.intent === 'chat' && !isFinished && text.length <= 2000 && buildVerb20(intentTextOf(text))
}
