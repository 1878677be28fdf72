import { ensureConversationState20 } from '#builder/conversation'
import { isAble } from '#models/abilities'
import { logTurnEvent83 } from '#talk/events'
import type { Asked } from '#talk/given-to-branches'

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
  if (understanding.intent === 'schedule_reminder' && !isAble('reminders')) understanding.intent = 'chat'
  if (ordersBuild(asked)) understanding.intent = 'build_request'
}

/** The first message of a build chat describes what to build. */
function ordersBuild({ chat, understanding, hasAttachments }: Asked): boolean {
  const isFirst = chat.messages.filter(({ role }) => role === 'user').length === 1
  return chat.build === true && !hasAttachments && isFirst && understanding.intent === 'describe_write'
}
