import { isOnlySecond } from '#browser/run/ask-model'
import type { Job } from '#browser/run/one-run'
import { sendingsIn } from '#browser/run/only-in-request'
import { wishIn } from '#browser/task/quotes'
import { plansDeed } from '#browser/task/what-was-sent'
import type { BrowserTask } from '#chats/browser-cards'
import { letters } from '#rules/pages/read-request'
import { ownAmong, personalIn } from '#rules/pages/who-they-are'
import type { HeldSending } from '#rules/wire/live-view-routes'
import { untrusted } from '#rules/wire/model-calls'

type Given = NonNullable<BrowserTask['given']>[number]

/**
 * Many a site wants to hear a name and a telephone number as soon as they are typed, long before anything is ordered: its people call whoever has gone away
 * again. For an order that belongs to it, and the report says so where nothing comes of the order. Who only asks is asked first.
 */

/** Notes what a site knows of the user by now. The report tells of what has left without a yes. */
export function noteGiven(job: Job, { clue }: HeldSending, isAgreed = false): void {
  const { task } = job
  const given = givenIn(ownAmong(task.filled ?? []), clue)
  job.known = [...(job.known ?? []), ...given]
  const known = task.given ?? []
  const news = isAgreed ? [] : given.filter((one) => !isAmong(known, one))
  if (news.length > 0) task.given = [...known, ...news]
}

/** Who only asks has told their name or their number, the page wants to pass that on, and the answer doesn't hang on it. */
export async function givesThemAway(job: Job, { clue, isGivenAway }: HeldSending): Promise<boolean> {
  const { task, known = [] } = job
  // What would go to another site has a question of its own.
  if (plansDeed(task) || isGivenAway) return false
  const { filled = [] } = task
  const sent = givenIn([...new Set(filled.map(([, text]) => text))], clue)
  // Many a page sends all of its form again with each field.
  const news = sent.filter((one) => !isAmong(known, one)).map(({ text }) => text)
  // By a mere name nobody is reached, and many a list is searched by it.
  const { texts } = personalIn(filled.filter(([, text]) => news.includes(text)))
  return texts.length > 0 && !(await isOnlySecond(job, isLookedUp(wishIn(task), texts)))
}

const isAmong = (known: readonly Given[], { to, text }: Given) =>
  known.some((one) => one.to === to && one.text === text)

function givenIn(own: readonly string[], clue = ''): Given[] {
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
