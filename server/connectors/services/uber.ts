import type { uber as leg } from '#connectors/legs/uber'
import { recordOf } from '#rules/record'
import { asMeant, notHere } from '../entries'
import { type Api, at, type Path, type Raw, Refused, type Service } from '../service'

export const uber: Service<typeof leg> = {
  base: 'https://api.uber.com/v1/customers',
  hosts: ['auth.uber.com'],
  headers: () => ({}),
  ops: {
    getDeliveryQuote: (api, { pickupAddress, dropoffAddress, pickupPhone, dropoffPhone }) => {
      return ask(api, 'POST', at`/delivery_quotes`, {
        pickup_address: pickupAddress,
        dropoff_address: dropoffAddress,
        ...(pickupPhone ? { pickup_phone_number: pickupPhone } : {}),
        ...(dropoffPhone ? { dropoff_phone_number: dropoffPhone } : {}),
      })
    },
    // A courier needs the names and numbers of both people, for which the table has no place.
    createDelivery: notHere,
    getDelivery: (api, { deliveryId }) => ask(api, 'GET', at`/deliveries/${deliveryId}`),
    cancelDelivery: (api, { deliveryId }) => ask(api, 'POST', at`/deliveries/${deliveryId}/cancel`, {}),
  },
}

/** Each time with a token of its own, which the id and secret of the app open. */
async function ask(api: Api, method: Raw['method'], path: Path, body?: object): Promise<unknown> {
  const { clientId, clientSecret } = recordOf(asMeant(api.credential.key))
  if (!clientId || !clientSecret) throw new Refused('token_invalid')
  const { bytes: opened } = await api.send(at`/oauth/v2/token`, {
    method: 'POST',
    base: 'https://auth.uber.com',
    headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
    body: new URLSearchParams({
      client_id: String(clientId),
      client_secret: String(clientSecret),
      grant_type: 'client_credentials',
      scope: 'eats.deliveries',
    }).toString(),
  })
  const { access_token: token } = recordOf(asMeant(opened.toString()))
  if (typeof token !== 'string') throw new Refused('token_invalid')
  const { bytes } = await api.send((at`/${api.credential.extras.customerId}` + path) as Path, {
    method,
    headers: { Authorization: `Bearer ${token}`, ...(body && { 'Content-Type': 'application/json' }) },
    ...(body && { body: JSON.stringify(body) }),
  })
  return asMeant(bytes.toString())
}
