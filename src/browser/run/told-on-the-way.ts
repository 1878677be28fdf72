import { isOnlySecond } from '#browser/run/ask-model'
import type { Job } from '#browser/run/one-run'
import { sendingsIn } from '#browser/run/only-in-request'
import { wishIn } from '#browser/task/quotes'
import { plansDeed } from '#browser/task/what-was-sent'
import { letters } from '#rules/pages/read-request'
import { ownAmong, personalIn } from '#rules/pages/who-they-are'
import type { HeldSending } from '#rules/wire/live-view-routes'
import { untrusted } from '#rules/wire/model-calls'

/**
 * Many a site wants to hear a name and a telephone number as soon as they are typed, long before anything is ordered: its people call whoever has gone away
 * again. For an order that belongs to it, and the report says so where nothing comes of the order. Who only asks is asked first.
 */

/** Notes that this has left without a question. */
export function noteGiven({ task }: Job, { clue }: HeldSending): void {
  const known = task.given ?? []
  const news = givenIn(ownAmong(task.filled ?? []), clue).filter(
    ({ to, text }) => !known.some((one) => one.to === to && one.text === text),
  )
  if (news.length > 0) task.given = [...known, ...news]
}

/** Who only asks has told their name or their number, the page wants to pass that on, and the answer doesn't hang on it. */
export async function givesThemAway(job: Job, { clue }: HeldSending): Promise<boolean> {
  const { task } = job
  if (plansDeed(task)) return false
  // By a mere name nobody is reached, and many a list is searched by it.
  const given = givenIn(personalIn(task.filled ?? []).texts, clue).map(({ text }) => text)
  return given.length > 0 && !(await isOnlySecond(job, isLookedUp(wishIn(task), given)))
}

function givenIn(own: readonly string[], clue = ''): { to: string; text: string }[] {
  if (own.length === 0) return []
  return sendingsIn(clue).flatMap(([address = '', ...along]) => {
    const said = letters([address, ...along].join('\n'))
    const to = /^\S+ ([^/?]+)/.exec(address)?.[1] ?? ''
    return own.flatMap((text) => (said.includes(letters(text)) ? { to, text } : []))
  })
}

const isLookedUp = (wish: string, given: readonly string[]) => `Somebody only wants to know this: “${wish}”.
For that a web page is to hear this of them:
${untrusted(given.join('\n'), 'page')}
First: does any of it say who they are, where they live or how to reach them, though the answer would be the same without it?
Second: does the answer hang on all of it, as on the number of a parcel, the street that is looked up or the account that is signed in to?
Answer with two words, “yes no” or “no yes”. In doubt, “yes no”.`
