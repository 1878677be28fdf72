import { lastSaid } from '#chats/messages/latest-answer'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { listener } from '#core/when'
import { exactSum } from '#rules/answers/sums'
import { conversionIn } from '#rules/answers/units'
import { tellingOf } from '#rules/language/languages'

/** What comes out of a message that is a sum, or asks for an amount in another unit, and nothing else. */
export function reckoned(text: string, chat: Chat): string | null {
  const { content = '' } = lastSaid(chat) ?? {}
  // What was measured, where a reminder to do so has come, here or in another chat. Something else may have been asked since.
  const hasCome = chat.messages.some(({ id20 = '', ts = 0 }) => id20.startsWith('due-') && ts > Date.now() - anHour)
  if (isReading.test(text) && (hasCome || late.remindersAbove?.(chat))) return null
  const mayAnswer = /[?？]\s*$/.test(content)
  const { locale } = listener(tellingOf(text, chat.messages))
  return exactSum(text, mayAnswer, locale) ?? conversionIn(text, locale)
}

const anHour = 3_600_000

/** "13.1 / 8", of a blood pressure, and "3.9 / -19", of a fridge and its freezer */
const isReading = /^\s*-?\d+(?:[.,]\d)?\s*\/\s*-?\d+(?:[.,]\d)?\W*$/
