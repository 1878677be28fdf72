import { rewordBrought } from '#chats/writing/composer'
import { confide, confidedSoFar, confidedTo, spared } from '#chats/writing/strike-out-secrets'
import { late } from '#core/late'
import { state } from '#core/state'
import { keepLatest } from '#rules/keep-latest'
import { signsIn } from '#rules/safety/secret-names'
import { has, isStrong, namesSite, wordsIn } from '#rules/safety/secret-shapes'
import { strikeOut } from '#rules/safety/struck'
import { confidedIn, loginAlone } from '#rules/safety/told-secrets'

/** What takes the place of a secret in the message before. Only who has just told one needs the words that say so. */
export function mendedAfter(before: string, text: string): readonly string[] | Promise<readonly string[]> {
  const secrets = confidedTo(before)
  if (secrets.length === 0 || !/\d/.test(text)) return []
  return import('#chats/writing/mended-secret').then(({ toldAnew }) => toldAnew(text, secrets, before))
}

/**
 * The text as everybody else may read it. Where a sign-in waits for the user, a login needs no words around it. `anew` takes the place of a
 * secret that they have told before.
 */
export function withoutConfided(text: string, isAtSignIn = false, anew: readonly string[] = []): string {
  if (spared.has(text)) return text
  const said = [...confidedIn(text, confidedAgain(text)), ...(isAtSignIn ? loginAlone(text) : [])]
  // Of "9043, not 9034" the old one opens nothing any more, and only the new one is to be kept.
  const told = anew.length > 0 ? anew : said
  const { rest, out } = strikeOut(text, told)
  // It need not be read again with each question.
  noteRead(rest)
  if (out.length === 0) return text
  confide(rest, out)
  rewordBrought((passage) => strikeOut(passage, out).rest)
  return rest
}

/** "Still ann with sunflower": whoever signs in again names it in whatever way, and elsewhere it may be a flower. */
function confidedAgain(text: string): string[] {
  const isSpared = (secret: string) => [...spared].some((message) => message.includes(secret))
  const again = [...confidedSoFar()].filter((secret) => text.includes(secret) && !isSpared(secret))
  if (again.length === 0) return again
  const isAtSite = namesSite(text) || has(signsIn, text)
  const words = new Set(wordsIn(text).map(({ word }) => word))
  return again.filter((secret) => words.has(secret) && (isAtSite || isStrong(secret)))
}

/** What a model is told of a message, or of a part of it. One from before they were struck out may hold some still. */
export function withoutSecrets(text: string): string {
  const isSpared = [...spared].some((message) => message.includes(text))
  return isSpared ? text : strikeOut(text, confidedIn(text)).rest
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

/** Before a model is asked: reminders and tasks tell the user their codes, and nobody else. */
export function noteKept(): void {
  const reminders = (late.schedulerMirrorRead20?.() ?? []).map(({ text = '' }) => text)
  for (const one of [...reminders, ...state.tracked104.list.map(({ title }) => title)])
    if (/\d/.test(one)) noteConfided(one)
}

/** All that a model reads passes here. */
export const forModels = (text: string): string => (said.size > 0 ? strikeOut(text, said).rest : text)
