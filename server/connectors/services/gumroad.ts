/*
 * Reads products and sales from Gumroad, puts products on and off sale and marks sales as shipped.
 * Each answer passes through done before anything is taken from it, because the HTTP status
 * doesn't tell whether a request worked. Rows of a listing are then shaped by product or sale,
 * while a single product goes through whole.
 */
import type { gumroad as leg } from '#connectors/operations/gumroad'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { listed } from '../entries'
import { asSignedIn } from '../named'
import { at, Refused, type Service } from '../service'
import { filled } from '../values'

export const gumroad: Service<typeof leg> = {
  base: 'https://api.gumroad.com/v2',
  headers: asSignedIn,
  ops: {
    listProducts: async (api) => listed(done(await api.get(at`/products`)).products, product),
    getProduct: async (api, { productId }) => whole(done(await api.get(at`/products/${productId}`)).product),
    // The filters are renamed to what Gumroad calls them and go into the query as they are.
    async listSales(api, { email, productId: product_id, after, before }) {
      return listed(done(await api.get(at`/sales`, { email, product_id, after, before })).sales, sale)
    },
    async getSale(api, { orderId }) {
      const found = recordOf(done(await api.get(at`/sales/${orderId}`)).sale)
      // A single sale tells more than a row in the listing: whether it was shipped or refunded,
      // and its id.
      return filled({ ...sale(found), shipped: found.shipped, refunded: found.refunded, id: found.id })
    },
    enableProduct: async (api, { productId }) => whole(done(await api.put(at`/products/${productId}/enable`)).product),
    disableProduct: async (api, { productId }) =>
      whole(done(await api.put(at`/products/${productId}/disable`)).product),
    async markAsShipped(api, { orderId, url }) {
      const query = { tracking_url: url }
      // The tracking address travels in the query, so the place of the body stays undefined.
      const found = recordOf(done(await api.put(at`/sales/${orderId}/mark_as_shipped`, undefined, query)).sale)
      return { ...sale(found), shipped: found.shipped, id: found.id }
    },
  },
}

/** It says 200 also when it has done nothing. */
function done(answer: unknown): Record<string, unknown> {
  const said = recordOf(answer)
  // Anything but a true `success` counts as a refusal, an answer without that field included.
  // Gumroad's own message is passed on, cut to 300 characters.
  if (said.success !== true) throw new Refused('provider_refused', { detail: textOf(said.message).slice(0, 300) })
  return said
}

/**
 * The formatted price already carries its currency, so nothing is calculated here.
 */
const product = ({ name, formatted_price: price, published }: Record<string, unknown>) => ({
  name,
  subject: price,
  summary: published ? 'on sale' : 'not on sale',
})
/**
 * In here `at` is the time of the sale and hides the imported path helper. "2027-01-02T09:00:00Z"
 * is shortened to "2027-01-02".
 */
const sale = ({
  product_name: title,
  email,
  formatted_total_price: price,
  created_at: at,
}: Record<string, unknown>) => ({
  title,
  name: email,
  subject: price,
  summary: textOf(at).slice(0, 10),
})

/**
 * Picks a few fields under shorter names, the same for looking at a product as for switching it on
 * or off.
 */
function whole(found: unknown): object {
  const { id, name, formatted_price: price, published, sales_count: sales, short_url: url } = recordOf(found)
  return filled({ name, price, published, sales, url, id })
}
