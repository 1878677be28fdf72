import { intentTextOf } from '#rules/asks/turn-text'
import type { AnsweringTurn, Outcome } from '#talk/turn-record'
import { reckoned } from '#tools/sums-and-units'
import { endWith } from '#turn/end-with-answer'

/** Models make up the digits of long numbers. The device reckons with all of them, at once. */
export function answerSum(turn: AnsweringTurn): Outcome {
  const { text, chat, readable, plainChat, answered } = turn
  const sum = answered || !plainChat || chat.build || readable.length > 0 ? null : reckoned(intentTextOf(text), chat)
  return sum ? endWith(turn, sum) : 'next'
}
