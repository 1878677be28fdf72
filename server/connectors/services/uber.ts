import type { uber as leg } from '#connectors/legs/uber'
import { recordOf } from '#rules/record'
import { notHere } from '../entries'
import { at, Refused, type Service } from '../service'
import { answerIn } from '../values'

export const uber: Service<typeof leg> = {
  base: ({ extras }) => `https://api.uber.com/v1/customers/${encodeURIComponent(extras.customerId ?? '')}`,
  hosts: ['api.uber.com', 'auth.uber.com'],
  headers: ({ key }) => ({ Authorization: `Bearer ${key}` }),
  async exchange(ask) {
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
    if (typeof token !== 'string') throw new Refused('token_invalid')
    return token
  },
  ops: {
    getDeliveryQuote: (api, { pickupAddress, dropoffAddress, pickupPhone, dropoffPhone }) =>
      api.post(at`/delivery_quotes`, {
        pickup_address: pickupAddress,
        dropoff_address: dropoffAddress,
        ...(pickupPhone ? { pickup_phone_number: pickupPhone } : {}),
        ...(dropoffPhone ? { dropoff_phone_number: dropoffPhone } : {}),
      }),
    // A courier needs the names and numbers of both people, for which the table has no place.
    createDelivery: notHere,
    getDelivery: (api, { deliveryId }) => api.get(at`/deliveries/${deliveryId}`),
    cancelDelivery: (api, { deliveryId }) => api.post(at`/deliveries/${deliveryId}/cancel`, {}),
  },
}
