/*
 * Puts the end of a browser task into words for the chat. The status picks the wording: a failure
 * gives a reason and a next step, a completed task its findings with their source or a plain
 * "Done", and any other status the partial wording. Where the task isn't completed and the site
 * has already accepted something, a warning follows as a paragraph of its own. These functions
 * only build strings from the task and leave it unchanged.
 */
import { allTaken } from '#browser/task/ask-goals'
import { lvTaskNeedsResult10 } from '#browser/task/errand'
import { lvUnmetNames24 } from '#browser/task/evidence'
import type { BrowserTask } from '#browser/task/record'
import { literal } from '#rules/language/literal'
import { lvScrub14 } from '#rules/pages/engine-names'
import { oneLine } from '#rules/text'
import { storeName106 } from '#rules/time/watches'

/** What is said in the chat at the end of a task. */

export interface Told {
  /** Lines of the page. */
  found: readonly string[]
  /** The same as an answer: whole, or in a few sentences. */
  answer?: string | null
  /** Sentences that stand for themselves, in the user's language. */
  isComplete?: boolean
}

export function replyOf(task: BrowserTask, told: Told): string {
  const reply = outcomeOf(task, told)
  const taken = allTaken(task)
  return task.status === 'completed' || taken.length === 0 ? reply : `${reply}\n\n${accepted(taken)}`
}

/** Whoever reads that a task isn't done has it done again, and orders twice. */
function accepted(taken: readonly string[]): string {
  // Keeps only the label in curly quotes that opens the question: “Order” sends this to
  // shop.example… gives “Order”. A question that opens otherwise gets the general words. The Set
  // below then names a repeated label once.
  const names = taken.map((question) => /^“[^”]+”/.exec(question)?.[0] ?? 'what you were asked about')
  return `The site has accepted this, though: ${literal([...new Set(names)].join(', '))}. Please look there before it is done again.`
}

function outcomeOf(task: BrowserTask, told: Told): string {
  const { status, instruction = '', host, goals = [], invalidCompletionReason14: why } = task
  const { found, answer, isComplete } = told
  // An answer goes in as it stands, while page lines become bullets and pass through literal. With
  // neither, this is an empty string, and the replies without findings are used.
  const block = answer || found.map((line) => `- ${literal(line)}`).join('\n')
  const paragraphs = (...parts: (string | false | undefined)[]) => parts.filter(Boolean).join('\n\n')
  if (status === 'failed') return failure(task)
  if (status === 'completed') {
    if (block) return paragraphs(!isComplete && `Here is what I found for "${instruction}":`, block, source(task))
    const address = (task.finalSnapUrl21 || task.url || '').replace(/^https?:\/\//, '') || host || 'the page'
    if (!lvTaskNeedsResult10(instruction)) return `Done — "${instruction}" was verified on ${address}.`
    return `Done — I verified the requested result on ${address}. The Browser card above has the full trail.`
  }
  if (block)
    return paragraphs(
      `Partially complete — I could not verify the whole task for "${instruction}", but here is the evidence I found:`,
      block,
      why && `Not confirmed: ${why}`,
      'The Browser card above shows the task trail.',
    )
  const done = goals.filter(({ state }) => state === 'done').map(({ desc }) => desc)
  // The recorded reason wins over the names of unmet goals. Its closing full stop is cut below,
  // because the sentence brings its own.
  const open = why || lvUnmetNames24(task).join('; ') || 'the final steps'
  return `Partially complete — I could not finish everything for "${instruction}". Done: ${done.join(', ') || 'nothing I could verify'}. Not confirmed: ${open.replace(/\.$/, '')}. The browser card above shows exactly where it stopped.`
}

function source({ liveCheck106, finalSnapUrl21, host }: BrowserTask): string {
  if (!liveCheck106) return `(Source: ${host || 'the page'}, via the browser - the card above keeps the full trail.)`
  const store = storeName106(finalSnapUrl21 || host || '')
  return `(Source: ${store} — I read ${store}'s product page just now. The card above keeps the full trail.)`
}

const troubles = /couldn|failed|stuck|not answering|busy|stopped unexpectedly/i
/** What the page said is no reason of ours. */
const quoted = /^(?:Found: |✓ )/

function failure(task: BrowserTask): string {
  // The latest line that tells of trouble is the reason. "Found: a failed state" contains "failed"
  // but is skipped, as it repeats the page. With no such line the sentence drops out.
  const reason = task.lines?.findLast((line) => troubles.test(line) && !quoted.test(line))
  // The next step is withheld once something was accepted, or the reply would say "try again"
  // right before warning against it.
  const parts = [
    `I couldn't finish "${task.instruction ?? ''}".`,
    reason && lvScrub14(oneLine(reason)),
    'The Browser card above shows how far I got.',
    allTaken(task).length === 0 && lvNextStep145(task),
  ]
  return parts.filter(Boolean).join(' ')
}

const openAnew = 'Say "try again" and I\'ll open a fresh browser.'

const nextSteps: [RegExp, string][] = [
  [/^blocked$/, "Try a different address, or ask me to open the site's home page instead."],
  [/^mychrome$/, 'Check the extension is connected in Settings under Browser, then say "try again".'],
  [/budget spent/i, 'The browser budget resets at 03:00 — say "try again" after then.'],
  [/^(?:no session|crashed)$/, openAnew],
]

/** What the user can do after a failure. */
export function lvNextStep145({ failReason }: BrowserTask): string {
  // The first match wins, and a missing reason counts as empty text, which matches no row and so
  // gets the general advice.
  const step = nextSteps.find(([reason]) => reason.test(failReason ?? ''))
  return step?.[1] ?? 'Say "try again" to retry, or tell me what to do differently.'
}
