/*
 * Tells what a domain costs at Vercel, once the look-up is allowed. quotePrice ends early where
 * the name is missing, the connector is closed, the user doesn't agree or the call fails. What
 * comes back goes through formatPrice126, and if neither price can be read, the user is told so.
 */
import { askOnce74 } from '#chats/ask-once'
import { connectorCall } from '#connectors/ask-service'
import { whyClosed } from '#connectors/changes/may-change'
import { changesSays, failureIn } from '#connectors/changes/says'
import { permissionValue } from '#connectors/may-do'
import { vercel } from '#connectors/operations/vercel'
import { connectorRecord } from '#connectors/records'
import type { Chat } from '#core/records'
import { isRecord, recordOf } from '#rules/record'
import { textOf } from '#rules/text'

/** An amount as people write it. Nothing where the price isn't known: none is ever made up. */
export function formatPrice126(price: unknown): string | null {
  if (typeof price === 'number') return Number.isFinite(price) ? `$${price.toFixed(2)}` : null
  if (!isRecord(price)) return null
  // The field amount goes before price, and a number written as text doesn't count.
  const amount = [price.amount, price.price].find((value) => typeof value === 'number')
  if (typeof amount !== 'number' || !Number.isFinite(amount)) return null
  const currency = textOf(price.currency)
  // Without a currency, dollars are assumed: 12 gives $12.00, and 12 with EUR gives EUR 12.00.
  return `${!currency || currency === 'USD' ? '$' : `${currency} `}${amount.toFixed(2)}`
}

/** What a domain would cost. Nothing is bought. */
export async function quotePrice(chat: Chat, { domain, years: asked }: Record<string, unknown> = {}): Promise<string> {
  const name = textOf(domain).trim()
  const says = changesSays(chat)
  if (!name) return says('write.needs', { what: says.retell('card', 'the domain') })
  const [, looking] = vercel.ops.getDomainPrice
  const closed = await whyClosed('vercel', looking, chat, says, false)
  if (closed) return closed
  // Unless the permission is a standing allow, the user is asked first, and only a yes leads on to
  // the call.
  if (permissionValue(connectorRecord('vercel'), looking) !== 'allow') {
    const buttons = [
      { id: 'allow', label: says.retell('card', 'Check it') },
      { id: 'deny', label: says('write.no') },
    ]
    const answer = await askOnce74(chat, {
      kind: 'vercel-price',
      text: says.retell('card', `Check the price of ${name}?`),
      buttons,
    })
    if (answer !== 'allow') return says.retell('card', 'I did not check the price.')
  }
  // Missing, zero or unreadable years count as one.
  const wanted = Number(asked) || 1
  const { ok, result, error, detail } = await connectorCall('vercel', 'getDomainPrice', { domain: name, years: wanted })
  if (!ok) return failureIn(says, error, detail)
  const { purchasePrice, renewalPrice, years: told } = recordOf(result)
  const [purchase, renewal] = [formatPrice126(purchasePrice), formatPrice126(renewalPrice)]
  if (!purchase && !renewal) return says.retell('card', `Vercel did not list a price for ${name}.`)
  // The years in the answer go before those asked for, as the price belongs to them.
  const years = typeof told === 'number' ? told : wanted
  return says('write.price', { name, price: purchase ?? '—', years, renewal })
}
