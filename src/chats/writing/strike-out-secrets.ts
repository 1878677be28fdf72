import { keepLatest } from '#rules/keep-latest'
import { struck } from '#rules/safety/struck'

/**
 * Passwords and codes that users write into their messages. They are struck out before the message enters its chat, so
 * nothing that is saved, searched or told to a model holds one. What they were is known to this page alone, for whoever is
 * to use them: the sign-in that they were said for, or the note that keeps them.
 */
const confided = new Map<string, readonly string[]>()
const mostMessages = 50

export function confide(message: string, out: readonly string[]): void {
  confided.delete(message)
  confided.set(message, out)
  keepLatest(confided, mostMessages)
}

/** What was struck out of a part of a message. Nothing when a page before this one has done it. */
export function confidedTo(message: string, part: string = message): readonly string[] {
  const count = (text: string) => text.split(struck).length - 1
  const first = count(message.slice(0, Math.max(0, message.indexOf(part))))
  return (confided.get(message) ?? []).slice(first, first + count(part))
}

export const confidedSoFar = (): Set<string> => new Set([...confided.values()].flat())

/** What the user has said to be no secret: it goes to a model as it was written. */
export const spared = new Set<string>()

/** For nobody but this page. */
export function asWritten(message: string): string {
  const out = [...confidedTo(message)]
  return message.replaceAll(struck, () => out.shift() ?? struck)
}

/** The message as it was written, from now on for everybody. */
export function spare(message: string): string {
  const whole = asWritten(message)
  spared.add(whole)
  return whole
}
