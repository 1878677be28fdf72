import type { duffel as leg } from '#connectors/legs/duffel'
import { recordOf } from '#rules/record'
import { listed, notHere } from '../entries'
import { at, type Service } from '../service'
import { rowsOf } from '../values'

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
    searchCars: notHere,
    quoteCar: notHere,
    bookCar: notHere,
    bookingStatus: notHere,
    cancelBooking: notHere,
    async listBagServices(api, { offerId }) {
      const { data } = recordOf(await api.get(at`/air/offers/${offerId}`, { return_available_services: true }))
      const bags = rowsOf(recordOf(data).available_services).filter(({ type }) => type === 'baggage')
      return listed(bags, ({ metadata, total_amount: price, total_currency: currency }) => {
        const { type, maximum_weight_kg: weight } = recordOf(metadata)
        return { name: `${type} bag`, subject: weight && `up to ${weight} kg`, summary: `${price} ${currency}` }
      })
    },
    // An offer has no booking yet: with the bags, the flight itself would be bought.
    addBags: notHere,
  },
}
