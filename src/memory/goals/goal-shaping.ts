import type { Told } from '#core/says'
import { memorySays } from '#memory/says'

/** The message that a talk about a new goal begins with, in the language of that talk. */
export function shapingMessage(kind: string, told: Told): string {
  const says = memorySays(told)
  return `${says.oneOf('shape', kind)} ${says('shape.asks')}`
}

/** Such a talk is to end in a goal that is kept. */
export function shapesGoal(message: string): boolean {
  return memorySays.inEach('shape.asks').some((asks) => message.includes(asks))
}
