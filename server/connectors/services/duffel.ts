/*
 * Answers questions about places, offers, seats, bags and bookings from Duffel's API, mostly as
 * finished text. The search and the wording of offers and routes come from the search module, so
 * an offer reads the same in a search and when fetched by its ID. The operations hand IDs on to
 * one another: `searchPlaces` gives codes that a search accepts, and a search gives the offer IDs
 * that `getOffer`, `getSeatMaps` and `listBagServices` need. Nothing here books or confirms.
 */
import type { duffel as leg } from '#connectors/operations/duffel'
import { recordOf } from '#rules/record'
import { listed } from '../entries'
import { at, type Service } from '../service'
import { rowsOf } from '../values'
import { offerLine, searchFlights, wayOf } from './duffel-search'

export const duffel: Service<typeof leg> = {
  base: 'https://api.duffel.com',
  headers: ({ key }) => ({ Authorization: `Bearer ${key}`, 'Duffel-Version': 'v2' }),
  // Asks for a single airline, as a small request that still needs a working key.
  probe: (api) => api.get(at`/air/airlines`, { limit: 1 }),
  ops: {
    async searchPlaces(api, { query }) {
      const { data } = recordOf(await api.get(at`/places/suggestions`, { query }))
      // The code serves as the ID because a search takes it as it is. An airport names its city
      // unless both are called the same.
      return listed(data, ({ name, type, iata_code: code, city_name: city }) => ({
        name,
        subject: type === 'airport' && city !== name ? `airport of ${city}` : type,
        id: code,
      }))
    },
    searchFlights,
    /** With the price that holds now: offers change, and end within the hour. */
    async getOffer(api, { offerId }) {
      const { data } = recordOf(await api.get(at`/air/offers/${offerId}`))
      return `• ${offerLine(recordOf(data), api.zone)}`
    },
    async getSeatMaps(api, { offerId }) {
      const { data } = recordOf(await api.get(at`/air/seat_maps`, { offer_id: offerId }))
      // An empty list of maps gives empty text, which is replaced by a sentence.
      return rowsOf(data).flatMap(cabinsOf).join('\n') || 'The airline shows no seats for this flight.'
    },
    async getOrder(api, { orderId }) {
      const order = recordOf(recordOf(await api.get(at`/air/orders/${orderId}`)).data)
      const { booking_reference: reference, slices, total_amount: price, total_currency: currency } = order
      const isUnpaid = recordOf(order.payment_status).awaiting_payment === true
      // A cancelled booking may still be marked as awaiting payment, so cancellation is looked at
      // first.
      const state = order.cancelled_at ? 'Cancelled' : isUnpaid ? 'Reserved, not paid yet' : 'Booked'
      const about = `${state}: ${recordOf(order.owner).name}, ${price} ${currency}, reference ${reference}`
      return [about, ...rowsOf(slices).map(wayOf)].join('\n')
    },
    /** A cancellation is done only when it is confirmed, which nobody does here. */
    async getCancellationQuote(api, { orderId }) {
      const asked = { data: { order_id: orderId } }
      const quote = recordOf(recordOf(await api.post(at`/air/order_cancellations`, asked)).data)
      const { refund_amount: amount, refund_currency: currency } = quote
      // The amount is text and has to be compared as a number: "60.00" would be given back, and
      // "0.00" reads as nothing.
      const back = Number(amount) > 0 ? `would give back ${amount} ${currency}` : 'would give nothing back'
      return `Cancelling this booking ${back}. Nothing has been cancelled.`
    },
    async listBagServices(api, { offerId }) {
      // Extra services are part of an offer only when they are asked for. Seats are among them, so
      // the next line keeps the baggage.
      const { data } = recordOf(await api.get(at`/air/offers/${offerId}`, { return_available_services: true }))
      const bags = rowsOf(recordOf(data).available_services).filter(({ type }) => type === 'baggage')
      return listed(bags, ({ metadata, total_amount: price, total_currency: currency }) => {
        const { type, maximum_weight_kg: weight } = recordOf(metadata)
        // Without a weight the subject stays empty instead of reading "up to undefined kg".
        return { name: `${type} bag`, subject: weight && `up to ${weight} kg`, summary: `${price} ${currency}` }
      })
    },
    // An offer has no booking yet: with the bags, the flight itself would be bought.
  },
}

/** "economy: 12A 20.00 EUR, 14C free of charge", with those seats alone that are still to be had. */
function cabinsOf({ cabins }: Record<string, unknown>): string[] {
  return rowsOf(cabins).map(({ cabin_class: name, rows }) => {
    // Seats lie in rows, then sections, then elements. The levels are flattened because the line
    // names the seats and not where they lie in the cabin.
    const sections = rowsOf(rows).flatMap((row) => rowsOf(row.sections))
    const seats = sections.flatMap(({ elements }) => rowsOf(elements)).flatMap(seatOf)
    return `${name}: ${seats.join(', ') || 'no seat is left'}`
  })
}

/**
 * Returns a list so that `flatMap` can drop what is no seat, such as a lavatory, and seats that
 * have no service left to buy. The first service sets the price.
 */
function seatOf({ type, designator, available_services: services }: Record<string, unknown>): string[] {
  const [offered] = rowsOf(services)
  if (type !== 'seat' || !offered) return []
  const { total_amount: price, total_currency: currency } = offered
  return [`${designator} ${Number(price) > 0 ? `${price} ${currency}` : 'free of charge'}`]
}
