import type { duffel as leg } from '#connectors/legs/duffel'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { listed } from '../entries'
import { type Api, at, type Service } from '../service'
import { asFlag, asNumber, filled, rowsOf, wanted } from '../values'

export const duffel: Service<typeof leg> = {
  base: 'https://api.duffel.com',
  headers: ({ key }) => ({ Authorization: `Bearer ${key}`, 'Duffel-Version': 'v2' }),
  probe: (api) => api.get(at`/air/airlines`, { limit: 1 }),
  ops: {
    async searchPlaces(api, { query }) {
      const { data } = recordOf(await api.get(at`/places/suggestions`, { query }))
      return listed(data, ({ name, type, iata_code: code, city_name: city }) => ({
        name,
        subject: type === 'airport' && city !== name ? `airport of ${city}` : type,
        id: code,
      }))
    },
    /** What airlines offer just now, the cheapest first. Nothing is reserved by asking. */
    async searchFlights(api, { origin, destination, date, returnDate, travellers, cabin, direct }) {
      const [from, to] = await Promise.all([airport(api, origin, 'origin'), airport(api, destination, 'destination')])
      const slice = (origin: string, destination: string, day: unknown, name: string) => {
        const departure_date = textOf(day).slice(0, 10)
        if (!/^\d{4}-\d\d-\d\d$/.test(departure_date)) throw wanted(`${name} as YYYY-MM-DD`)
        return { origin, destination, departure_date }
      }
      const there = slice(from, to, date, 'date')
      const slices = returnDate ? [there, slice(to, from, returnDate, 'returnDate')] : [there]
      const passengers = Array.from({ length: Math.min(Math.max(1, asNumber(travellers) ?? 1), 9) }, () => ({
        type: 'adult',
      }))
      const cabin_class = cabins.find((name) => name === textOf(cabin).toLowerCase().replace(/\W+/g, '_'))
      const data = filled({ slices, passengers, cabin_class, max_connections: asFlag(direct) ? 0 : undefined })
      const found = await api.post(at`/air/offer_requests`, { data }, { return_offers: true, supplier_timeout: 20_000 })
      const offers = rowsOf(recordOf(recordOf(found).data).offers)
      const cheapest = offers.sort((one, other) => Number(one.total_amount) - Number(other.total_amount)).slice(0, 10)
      return listed(
        cheapest.map(({ slices, ...offer }) => ({ ...offer, ways: rowsOf(slices).map(wayOf) })),
        offerShown,
      )
    },
    /** With the price that holds now: offers change, and end within the hour. */
    async getOffer(api, { offerId }) {
      const { data } = recordOf(await api.get(at`/air/offers/${offerId}`))
      const { slices, ...offer } = recordOf(data)
      return listed([{ ...offer, ways: rowsOf(slices).map(wayOf) }], offerShown)
    },
    async getSeatMaps(api, { offerId }) {
      const { data } = recordOf(await api.get(at`/air/seat_maps`, { offer_id: offerId }))
      return rowsOf(data).flatMap(cabinsOf).join('\n') || 'The airline shows no seats for this flight.'
    },
    async getOrder(api, { orderId }) {
      const order = recordOf(recordOf(await api.get(at`/air/orders/${orderId}`)).data)
      const { booking_reference: reference, slices, total_amount: price, total_currency: currency } = order
      const isUnpaid = recordOf(order.payment_status).awaiting_payment === true
      const state = order.cancelled_at ? 'Cancelled' : isUnpaid ? 'Reserved, not paid yet' : 'Booked'
      const about = `${state}: ${recordOf(order.owner).name}, ${price} ${currency}, reference ${reference}`
      return [about, ...rowsOf(slices).map(wayOf)].join('\n')
    },
    /** A cancellation is done only when it is confirmed, which nobody does here. */
    async getCancellationQuote(api, { orderId }) {
      const asked = { data: { order_id: orderId } }
      const quote = recordOf(recordOf(await api.post(at`/air/order_cancellations`, asked)).data)
      const { refund_amount: amount, refund_currency: currency } = quote
      const back = Number(amount) > 0 ? `would give back ${amount} ${currency}` : 'would give nothing back'
      return `Cancelling this booking ${back}. Nothing has been cancelled.`
    },
    async listBagServices(api, { offerId }) {
      const { data } = recordOf(await api.get(at`/air/offers/${offerId}`, { return_available_services: true }))
      const bags = rowsOf(recordOf(data).available_services).filter(({ type }) => type === 'baggage')
      return listed(bags, ({ metadata, total_amount: price, total_currency: currency }) => {
        const { type, maximum_weight_kg: weight } = recordOf(metadata)
        return { name: `${type} bag`, subject: weight && `up to ${weight} kg`, summary: `${price} ${currency}` }
      })
    },
    // An offer has no booking yet: with the bags, the flight itself would be bought.
  },
}

const cabins = ['economy', 'premium_economy', 'business', 'first']

/** People name cities, which have codes as well as their airports. */
async function airport(api: Api, place: unknown, name: string): Promise<string> {
  const query = textOf(place).trim()
  if (/^[A-Z]{3}$/.test(query)) return query
  const [found] = rowsOf(recordOf(await api.get(at`/places/suggestions`, { query })).data)
  if (!found) throw wanted(`${name}: there is no airport called ${query}`)
  return textOf(found.iata_city_code || found.iata_code)
}

/** "NBO 14:20 → DXB 20:25 on 2027-01-05, 1 stop" */
function wayOf({ segments }: Record<string, unknown>): string {
  const all = rowsOf(segments)
  const [first, last] = [recordOf(all[0]), recordOf(all.at(-1))]
  const [leaves, lands] = [textOf(first.departing_at), textOf(last.arriving_at)]
  const code = (place: unknown) => textOf(recordOf(place).iata_code)
  const stops = all.length - 1
  const how = stops === 0 ? 'direct' : `${stops} ${stops === 1 ? 'stop' : 'stops'}`
  const isLater = lands.slice(0, 10) !== leaves.slice(0, 10)
  const end = `${code(last.destination)} ${lands.slice(11, 16)}${isLater ? ` (${lands.slice(0, 10)})` : ''}`
  return `${leaves.slice(0, 10)}: ${code(first.origin)} ${leaves.slice(11, 16)} → ${end}, ${how}`
}

/** "economy: 12A 20.00 EUR, 14C free of charge", with those seats alone that are still to be had. */
function cabinsOf({ cabins }: Record<string, unknown>): string[] {
  return rowsOf(cabins).map(({ cabin_class: name, rows }) => {
    const sections = rowsOf(rows).flatMap((row) => rowsOf(row.sections))
    const seats = sections.flatMap(({ elements }) => rowsOf(elements)).flatMap(seatOf)
    return `${name}: ${seats.join(', ') || 'no seat is left'}`
  })
}

function seatOf({ type, designator, available_services: services }: Record<string, unknown>): string[] {
  const [offered] = rowsOf(services)
  if (type !== 'seat' || !offered) return []
  const { total_amount: price, total_currency: currency } = offered
  return [`${designator} ${Number(price) > 0 ? `${price} ${currency}` : 'free of charge'}`]
}

function offerShown({ owner, total_amount: price, total_currency: currency, ways }: Record<string, unknown>) {
  const [there, back] = ways as string[]
  return { title: `${price} ${currency}, ${recordOf(owner).name}`, name: there, subject: back }
}
