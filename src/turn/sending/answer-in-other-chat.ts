import type { Message } from '#core/records'
import { isFailed } from '#render/failure-answers'

/** What a turn has come to in a chat that is not on the screen. Only results of background jobs are ever "empty". */
export type TurnOutcome = 'success' | 'empty' | 'failure'

export function turnOutcome149(answer: Message): TurnOutcome {
  return isFailed(answer) ? 'failure' : 'success'
}

const texts: Readonly<Record<TurnOutcome, string>> = {
  success: 'Reply ready in another chat',
  empty: 'A reply came back empty in another chat',
  failure: 'A reply failed in another chat',
}

export function pillText149(outcome: TurnOutcome): string {
  return texts[outcome] ?? texts.success
}
