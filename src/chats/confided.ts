import { confidedIn, loginAlone, strikeOut, struck } from '#rules/safety/told-secrets'

/**
 * Passwords and codes that users write into their messages. They are struck out before the message enters its chat, so
 * nothing that is saved, searched or told to a model holds one. What they were is known to this page alone, for whoever is
 * to use them: the sign-in that they were said for, or the note that keeps them.
 */
const confided = new Map<string, readonly string[]>()
const mostMessages = 50

/** The text as everybody else may read it. Where a sign-in waits for the user, a login needs no words around it. */
export function withoutConfided(text: string, isAtSignIn = false): string {
  if (spared.has(text)) return text
  const { rest, out } = strikeOut(text, isAtSignIn ? [...confidedIn(text), ...loginAlone(text)] : confidedIn(text))
  // It need not be read again with each question.
  noteRead(rest)
  if (out.length === 0) return text
  confided.delete(rest)
  confided.set(rest, out)
  keepLatest(confided, mostMessages)
  return rest
}

/** What the user has said to be no secret: it goes to a model as it was written. */
const spared = new Set<string>()

/** The message as it was written, from now on for everybody. */
export function spare(message: string): string {
  const out = [...confidedTo(message)]
  const whole = message.replaceAll(struck, () => out.shift() ?? struck)
  spared.add(whole)
  return whole
}

/** What a model is told of a message, or of a part of it. One from before they were struck out may hold some still. */
export function withoutSecrets(text: string): string {
  const isSpared = [...spared].some((message) => message.includes(text))
  return isSpared ? text : strikeOut(text, confidedIn(text)).rest
}

/** What was struck out of a part of a message. Nothing when a page before this one has done it. */
export function confidedTo(message: string, part: string = message): readonly string[] {
  const count = (text: string) => text.split(struck).length - 1
  const first = count(message.slice(0, Math.max(0, message.indexOf(part))))
  return (confided.get(message) ?? []).slice(first, first + count(part))
}

/** Those of messages from before they were struck out, which may be in a summary or a title by now. */
const said = new Set<string>()
const known = new Set<string>()
const most = 200

/** With each message that is read again. */
export function noteConfided(text: string): void {
  if (known.has(text) || spared.has(text)) return
  noteRead(text)
  for (const secret of confidedIn(text)) said.add(secret)
  keepLatest(said, most)
}

function noteRead(text: string): void {
  known.add(text)
  keepLatest(known, most)
}

function keepLatest(all: Set<string> | Map<string, unknown>, most: number): void {
  for (const oldest of all.keys()) {
    if (all.size <= most) return
    all.delete(oldest)
  }
}

/** All that a model reads passes here. */
export const forModels = (text: string): string => (said.size > 0 ? strikeOut(text, said).rest : text)
