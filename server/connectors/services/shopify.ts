/*
 * Reads a Shopify shop's products, collections, orders and customers, and creates or changes
 * products. The shop typed by the user becomes the host of the base address, and the key goes
 * along in a header. Lists are cut down to a few common fields by listed, while single products
 * pass through productIn. Orders share one mapping between the list and the single view.
 */
import type { shopify as leg } from '#connectors/operations/shopify'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { listed } from '../entries'
import { at, type Service } from '../service'
import { atMost, filled, rowsOf } from '../values'

export const shopify: Service<typeof leg> = {
  // What the user typed becomes part of the host, so the hosts list below must stay. With
  // "evil.example#" the rest of this address would turn into a fragment and the host would be
  // evil.example, which has to end in blocked_host.
  base: ({ extras }) => `https://${shopOf(extras.shop)}.myshopify.com/admin/api/2025-07`,
  hosts: ['.myshopify.com'],
  headers: ({ key }) => ({ 'X-Shopify-Access-Token': key }),
  probe: (api) => api.get(at`/shop.json`),
  ops: {
    async listProducts(api, { title, pageSize }) {
      const { products } = recordOf(await api.get(at`/products.json`, { title, limit: atMost(pageSize) }))
      return listed(products, ({ title, status, vendor }) => ({ title, name: status, subject: vendor }))
    },
    async getProduct(api, { productId }) {
      return productIn(await api.get(at`/products/${productId}.json`))
    },
    // Shopify keeps hand-made and rule-based collections at two addresses. Both are asked at once,
    // and if either request fails the whole call fails. The answers are merged at their top level,
    // so a name found in both would keep the value of the smart ones.
    async listCollections(api) {
      const [own, smart] = await Promise.all([
        api.get(at`/custom_collections.json`),
        api.get(at`/smart_collections.json`),
      ])
      return { ...recordOf(own), ...recordOf(smart) }
    },
    async listOrders(api, { status, pageSize }) {
      // Shopify lists only open orders when no status is sent, hence "any" for a missing or empty
      // one.
      const query = { status: status || 'any', limit: atMost(pageSize) }
      const { orders } = recordOf(await api.get(at`/orders.json`, query))
      return listed(orders, order)
    },
    async getOrder(api, { orderId }) {
      const found = recordOf(recordOf(await api.get(at`/orders/${orderId}.json`)).order)
      const items = rowsOf(found.line_items).map(({ quantity, title }) => `${quantity} × ${title}`)
      // The list gets its ID from listed, but here nothing adds it, so it is set by hand. Two
      // pairs of skates and a cap read "2 × Skates, 1 × Cap".
      return filled({ ...order(found), email: found.email, items: items.join(', '), id: found.id })
    },
    async searchCustomers(api, { query, pageSize }) {
      const { customers } = recordOf(await api.get(at`/customers/search.json`, { query, limit: atMost(pageSize) }))
      // A customer without a name is titled by the email address. A count of 0 leaves the summary
      // empty instead of saying "0 orders".
      return listed(customers, ({ first_name: first, last_name: last, email, orders_count: count }) => ({
        title: [first, last].filter(Boolean).join(' ') || email,
        name: email,
        summary: count ? `${count} orders` : '',
      }))
    },
    // Customers see it once the shop's owner has looked at it.
    createProduct: async (api, asked) =>
      productIn(await api.post(at`/products.json`, { product: { ...fieldsOf(asked), status: 'draft' } })),
    // Unlike a new product, a changed one may get the status that was asked for. fieldsOf doesn't
    // pass it on, so it is added separately.
    updateProduct: async (api, { productId, ...asked }) =>
      productIn(
        await api.put(at`/products/${productId}.json`, {
          product: { id: productId, ...fieldsOf(asked), ...filled({ status: asked.status }) },
        }),
      ),
  },
}

/** "lakes", "lakes.myshopify.com" and the link to it are the same shop. */
function shopOf(typed: unknown): string {
  const [host = ''] = textOf(typed)
    .trim()
    .toLowerCase()
    .replace(/^https?:\/\//, '')
    .split('/')
  return host.replace(/\.myshopify\.com$/, '')
}

/**
 * Renames to the names Shopify uses and lets through these four fields alone. A new field of the
 * operation reaches Shopify only once it is named here.
 */
const fieldsOf = ({ title, bodyHtml, productType, vendor }: Readonly<Record<string, unknown>>) =>
  filled({ title, body_html: bodyHtml, product_type: productType, vendor })

function productIn(answer: unknown): object {
  const {
    id,
    title,
    status,
    vendor,
    product_type: type,
    body_html: text,
    variants,
  } = recordOf(recordOf(answer).product)
  // Each variant becomes one piece of text, such as "Small: 12.00 (3 left)".
  const prices = rowsOf(variants).map(
    ({ title, price, inventory_quantity: left }) => `${title}: ${price} (${left} left)`,
  )
  return filled({ title, status, vendor, type, text, variants: prices.join(', '), id })
}

/**
 * Serves as the row mapping of listOrders and as the start of getOrder. The day is cut from the
 * timestamp as text, so it stays the day in the zone that Shopify wrote: "2026-12-01T10:00:00Z"
 * gives "2026-12-01".
 */
const order = ({
  name,
  created_at: made,
  total_price: price,
  currency,
  financial_status: paid,
}: Record<string, unknown>) => ({
  title: name,
  name: `${price} ${currency}`,
  subject: paid,
  summary: textOf(made).slice(0, 10),
})
