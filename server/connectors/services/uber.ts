/*
 * Quotes, orders, reads and cancels deliveries under the path of one Uber customer. The token
 * comes from a different host than the deliveries: exchange asks auth.uber.com for it, while the
 * operations use the base built from the customer id. Requests are put into Uber's field names
 * here, and its answers are returned as they come.
 */
import type { uber as leg } from '#connectors/operations/uber'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { at, Refused, type Service } from '../service'
import { answerIn, filled, listIn } from '../values'

export const uber: Service<typeof leg> = {
  // A function because the customer id is part of the path; encoding keeps a slash or question
  // mark in it from changing which address is called.
  base: ({ extras }) => `https://api.uber.com/v1/customers/${encodeURIComponent(extras.customerId ?? '')}`,
  hosts: ['api.uber.com', 'auth.uber.com'],
  headers: ({ key }) => ({ Authorization: `Bearer ${key}` }),
  async exchange(ask) {
    // The empty defaults matter because URLSearchParams would write a missing value as the word
    // "undefined".
    const { clientId = '', clientSecret = '' } = ask.credential.extras
    const answer = await ask.send(at`/oauth/v2/token`, {
      method: 'POST',
      base: 'https://auth.uber.com',
      headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
      body: new URLSearchParams({
        client_id: clientId,
        client_secret: clientSecret,
        grant_type: 'client_credentials',
        scope: 'eats.deliveries',
      }).toString(),
    })
    const { access_token: token } = recordOf(answerIn(answer))
    // An answer without a token in text counts as a failed sign-in, so nothing but a string is
    // ever returned as one.
    if (typeof token !== 'string') throw new Refused('token_invalid')
    return token
  },
  ops: {
    // For a quote the phone numbers are optional and left out when empty, whereas createDelivery
    // insists on both.
    getDeliveryQuote: (api, { pickupAddress, dropoffAddress, pickupPhone, dropoffPhone }) =>
      api.post(at`/delivery_quotes`, {
        pickup_address: pickupAddress,
        dropoff_address: dropoffAddress,
        ...(pickupPhone ? { pickup_phone_number: pickupPhone } : {}),
        ...(dropoffPhone ? { dropoff_phone_number: dropoffPhone } : {}),
      }),
    async createDelivery(api, asked) {
      // Checked before anything is sent. The first gap in this order is the one named: with a
      // blank pickupName and no dropoffPhone, the refusal says pickupName. Blanks alone count as
      // missing.
      const needed = ['pickupAddress', 'dropoffAddress', 'pickupName', 'pickupPhone', 'dropoffName', 'dropoffPhone']
      const missing = needed.find((name) => !textOf(asked[name]).trim())
      if (missing) throw new Refused('invalid_request', { missing })
      return api.post(
        at`/deliveries`,
        filled({
          quote_id: asked.quoteId,
          pickup_name: asked.pickupName,
          pickup_address: asked.pickupAddress,
          pickup_phone_number: asked.pickupPhone,
          dropoff_name: asked.dropoffName,
          dropoff_address: asked.dropoffAddress,
          dropoff_phone_number: asked.dropoffPhone,
          dropoff_notes: asked.dropoffNotes,
          manifest_items: itemsIn(asked.manifest),
        }),
      )
    },
    getDelivery: (api, { deliveryId }) => api.get(at`/deliveries/${deliveryId}`),
    cancelDelivery: (api, { deliveryId }) => api.post(at`/deliveries/${deliveryId}/cancel`, {}),
  },
}

/** As Uber takes them, or the name of the one thing that is sent. */
function itemsIn(manifest: unknown): unknown[] {
  // A list, or JSON of one, is passed on untouched. Plain words such as "Two books" are no JSON
  // and become one small item of that name; with no manifest it is called "Parcel".
  const items = listIn(manifest)
  return items.length > 0 ? items : [{ name: textOf(manifest) || 'Parcel', quantity: 1, size: 'small' }]
}
