import { ledgerGet127, ledgerKey127, ledgerSet127 } from '#connectors/changes/sent-already'
import { oneLine } from '#rules/text'
import { type Found, readingValue, searchAllOnce125 } from '#understand/branches/mail-search'

/** As much of a mail as tells it from others. */
export interface Sent {
  to: readonly { address: string }[]
  subject: string
  body: string
  account?: string
}

/** One whose answer was lost. */
interface Lost extends Sent {
  since: number
}

/** Clocks differ. */
const leeway = 60_000
const longest = 200
/** Gmail lists what was sent a moment later. */
const waits = [0, 2000]

/** The same mail, and the same order: a model may word it anew. */
const keysOf = ({ to, subject, body, account = '' }: Sent, order: string) => {
  const people = to.map(({ address }) => address.toLowerCase()).join()
  return [
    ledgerKey127('gmail', 'send', { people, subject, body, account }),
    ...(order ? [ledgerKey127('gmail', 'send', { people, order: oneLine(order) })] : []),
  ]
}

/**
 * For a mail of which nobody knows whether it left: whether it stands among those that were sent. It's kept in mind, so that
 * the same order doesn't send it a second time.
 */
export async function hasLeft(mail: Sent, order: string, since: number): Promise<boolean> {
  const lost: Lost = { ...mail, since }
  for (const wait of waits) {
    if (wait > 0) await new Promise((goOn) => setTimeout(goOn, wait))
    if (await isUnderSent(lost)) return true
  }
  for (const key of keysOf(mail, order)) ledgerSet127(key, 'uncertain', lost)
  return false
}

/** Whether the same was sent before without an answer, and has arrived. Null when nobody can look now. */
export async function hasLeftBefore(mail: Sent, order: string): Promise<boolean | null> {
  const keys = keysOf(mail, order)
  const earlier = keys.map(ledgerGet127).find((entry) => entry?.outcome === 'uncertain')
  if (!earlier) return false
  const lost = earlier.before as Lost
  const isThere = await isUnderSent(lost)
  // Whoever orders it once more wants it twice.
  if (isThere) for (const key of [...keys, ...keysOf(lost, order)]) ledgerSet127(key, 'ok')
  return isThere
}

async function isUnderSent({ to, subject, body, account, since }: Lost): Promise<boolean | null> {
  // Who may not look leaves it to the user, who is asked anyway.
  if (readingValue() !== 'allow') return false
  const after = Math.floor((since - leeway) / 1000)
  const found: Found = await searchAllOnce125(`in:sent to:${to[0]!.address} after:${after}`, { account })
  if (!found.ok || found.savedAt) return null
  const start = (text: string) => oneLine(text).slice(0, longest)
  return found.messages.some(
    (mail) => oneLine(mail.subject) === oneLine(subject) && start(mail.body).startsWith(start(body)),
  )
}
