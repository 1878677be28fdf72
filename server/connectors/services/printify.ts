/*
 * Reads the shops, products and orders of a Printify account, and changes, publishes or deletes
 * its products. Apart from listShops, each operation works inside one shop, which shopOf settles
 * before the real request is made. getProduct and updateProduct both pass Printify's answer
 * through whole, so a product reads the same after a change as before it.
 */
import type { printify as leg } from '#connectors/operations/printify'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { listed } from '../entries'
import { asSignedIn } from '../named'
import { type Api, at, type Parameters, Refused, type Service } from '../service'
import { filled, rowsOf } from '../values'

export const printify: Service<typeof leg> = {
  base: 'https://api.printify.com/v1',
  headers: asSignedIn,
  probe: (api) => api.get(at`/shops.json`),
  ops: {
    listShops: async (api) => listed(await api.get(at`/shops.json`), ({ title }) => ({ title })),
    async listProducts(api, asked) {
      const { data } = recordOf(
        await api.get(at`/shops/${await shopOf(api, asked)}/products.json`, { page: asked.page }),
      )
      // Only a hidden product gets a mark.
      return listed(data, ({ title, visible }) => ({ title, name: visible ? '' : 'hidden' }))
    },
    async getProduct(api, asked) {
      return whole(await api.get(at`/shops/${await shopOf(api, asked)}/products/${asked.productId}.json`))
    },
    async listOrders(api, asked) {
      const { data } = recordOf(await api.get(at`/shops/${await shopOf(api, asked)}/orders.json`, { page: asked.page }))
      // The first ten characters of the time are its date: "2030-01-02 09:30:00" gives
      // "2030-01-02".
      return listed(data, ({ status, address_to: to, created_at: made }) => ({
        title: status,
        name: personIn(to),
        summary: textOf(made).slice(0, 10),
      }))
    },
    async getOrder(api, asked) {
      const found = recordOf(await api.get(at`/shops/${await shopOf(api, asked)}/orders/${asked.orderId}.json`))
      const { id, status, address_to: to, line_items: items, shipments } = found
      // Two mugs and a cap read as "2 × Mug, 1 × Cap".
      return filled({
        status,
        to: personIn(to),
        items: rowsOf(items)
          .map(({ quantity, metadata }) => `${quantity} × ${textOf(recordOf(metadata).title)}`)
          .join(', '),
        tracking: rowsOf(shipments)
          .map(({ url }) => url)
          .join(', '),
        id,
      })
    },
    // Taking title and description out leaves in asked what the path needs, and keeps the ids out
    // of the body.
    async updateProduct(api, { title, description, ...asked }) {
      const path = at`/shops/${await shopOf(api, asked)}/products/${asked.productId}.json`
      return whole(await api.put(path, filled({ title, description })))
    },
    async publishProduct(api, asked) {
      // Names the parts of the product that Printify is to publish.
      const all = { title: true, description: true, images: true, variants: true, tags: true }
      await api.post(at`/shops/${await shopOf(api, asked)}/products/${asked.productId}/publish.json`, all)
      return { publishing: asked.productId }
    },
    async deleteProduct(api, asked) {
      await api.delete(at`/shops/${await shopOf(api, asked)}/products/${asked.productId}.json`)
      return { deleted: asked.productId }
    },
  },
}

/**
 * Without a shopId this costs a request and takes the first shop that Printify lists, so with
 * several shops the order of that list decides.
 */
async function shopOf(api: Api, { shopId }: Parameters): Promise<unknown> {
  if (shopId) return shopId
  const [first] = rowsOf(await api.get(at`/shops.json`))
  if (!first) throw new Refused('not_found')
  return first.id
}

/**
 * The filter drops a missing half, so a lone first name gets no trailing space.
 */
function personIn(address: unknown): string {
  const { first_name: first, last_name: last } = recordOf(address)
  return [first, last].filter(Boolean).join(' ')
}

function whole(found: unknown): object {
  const { id, title, description, visible, variants } = recordOf(found)
  // Variants that are not enabled are left out of the price line.
  const sold = rowsOf(variants).filter(({ is_enabled: isSold }) => isSold)
  // Prices come in cents: 1999 for "Blue / L" gives "Blue / L: 19.99".
  const prices = sold.map(({ title, price }) => `${title}: ${(Number(price) / 100).toFixed(2)}`)
  return filled({ title, description, visible, variants: prices.join(', '), id })
}
