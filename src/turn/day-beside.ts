import { tellsAhead } from '#memory/learn-by-model'
import { contentWords104 } from '#rules/language/titles'
import { statesMore } from '#wishes/answers'
import type { Ordered } from '#wishes/read'

/** "Ordered, 64 together, pick-up on Sunday at 10": no order has taken the pick-up. */
export function tellsDayBeside(text: string, done: readonly string[]): boolean {
  const taken = contentWords104(done.join(' '))
  const isLeft = (part: string) => {
    const words = [...contentWords104(part)].filter((word) => !/\d/.test(word))
    // "Done, I'm in on the 21st" has only its date to itself.
    const isDated = (part.match(/\d+/g) ?? []).some((figure) => !done.some((one) => one.includes(figure)))
    return (words.length > 0 || isDated) && !words.some((word) => taken.has(word))
  }
  return text.split(/[,;\n]|(?<=\p{L})[.!]\s/u).some((part) => isLeft(part) && tellsAhead(part))
}

/**
 * "Rang them, it's 45 euro, due Friday", to a reminder: that is done, and whoever tells what has come of it wants to hear more than that. What is to
 * be answered, or nothing.
 */
export function toldWhenDone(text: string, wanted: readonly Ordered[]): string {
  const isDone = wanted.length > 0 && wanted.every(({ found }) => found.way === 'done')
  const ordered = wanted.flatMap(({ found }) => Object.values(found).flatMap((value) => value ?? []))
  return isDone && statesMore(text) && tellsDayBeside(text, ordered) ? `${text.replace(/[\s.!]+$/, '')}.` : ''
}
