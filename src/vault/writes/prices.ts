/*
 * Works out what a domain costs at Vercel and words the answer. Before quotePrice calls the
 * connector, a name must be given, the permission must not be `deny`, and anything other than
 * `allow` needs a yes in the chat. Both prices then go through formatPrice126, whose null marks a
 * price that can't be told.
 */
import { askOnce74 } from '#chats/ask-once'
import { connectorCall } from '#connectors/call'
import { permissionValue } from '#connectors/gate'
import { vercel } from '#connectors/legs/vercel'
import { connectorRecord } from '#connectors/records'
import type { Chat } from '#core/records'
import { appNames } from '#rules/app-names'
import { isRecord, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { writeErrorLine127 } from '#vault/writes/lines'

/** An amount as people write it. Nothing where the price isn't known: none is ever made up. */
export function formatPrice126(price: unknown): string | null {
  if (typeof price === 'number') return Number.isFinite(price) ? `$${price.toFixed(2)}` : null
  if (!isRecord(price)) return null
  // The first of the two that is a number wins, amount before price; a number held as text is
  // passed over.
  const amount = [price.amount, price.price].find((value) => typeof value === 'number')
  if (typeof amount !== 'number' || !Number.isFinite(amount)) return null
  const currency = textOf(price.currency)
  // `{ amount: 12.5, currency: 'EUR' }` gives "EUR 12.50"; without a currency it gives "$12.50".
  return `${!currency || currency === 'USD' ? '$' : `${currency} `}${amount.toFixed(2)}`
}

/** What a domain would cost. Nothing is bought. */
export async function quotePrice(chat: Chat, { domain, years: asked }: Record<string, unknown> = {}): Promise<string> {
  const name = textOf(domain).trim()
  if (!name) return 'I still need the domain to do that — tell me and I will go ahead.'
  const permission = permissionValue(connectorRecord('vercel'), vercel.ops.getDomainPrice[1])
  if (permission === 'deny')
    return `Viewing Vercel domain prices is turned off. Turn it back on in Settings → ${appNames.services} → Vercel, then ask me again.`
  if (permission !== 'allow') {
    const buttons = [
      { id: 'allow', label: 'Check it' },
      { id: 'deny', label: 'Don’t' },
    ]
    const answer = await askOnce74(chat, { kind: 'vercel-price', text: `Check the price of ${name}?`, buttons })
    if (answer !== 'allow') return 'I did not check the price.'
  }
  // Years that are missing, zero or not numeric become 1.
  const wanted = Number(asked) || 1
  const { ok, result, error, detail } = await connectorCall('vercel', 'getDomainPrice', { domain: name, years: wanted })
  if (!ok) return writeErrorLine127(error, detail)
  const { purchasePrice, renewalPrice, years: told } = recordOf(result)
  const [purchase, renewal] = [formatPrice126(purchasePrice), formatPrice126(renewalPrice)]
  // One known price is enough to answer: a missing purchase price shows as a dash, a missing
  // renewal drops its brackets.
  if (!purchase && !renewal) return `Vercel did not list a price for ${name}.`
  // A count of years in the result wins over the one asked for.
  const years = typeof told === 'number' ? told : wanted
  return `${name} costs ${purchase ?? '—'} to buy${years > 1 ? ` for ${years} years` : ''}${
    renewal ? ` (${renewal} a year to renew)` : ''
  }. That is only the price — I have not bought anything.`
}
