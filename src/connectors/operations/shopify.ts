/*
 * Describes the Shopify operations as constant data, grouped by permission text into products,
 * orders with customers, and product changes. Besides the key it asks for the shop's domain in
 * `extraFields`, as each shop has an address of its own. `status` can be given when a product is
 * updated, not when it is created.
 */
import type { Leg } from './leg'

export const shopify = {
  auth: 'apikey',
  keyHint:
    'The Admin API access token of an app that you have made for your shop, under Settings → Apps → Develop apps. It opens what you tick there.',
  extraFields: [{ name: 'shop', label: 'Shop domain', hint: 'Your shop domain, like lakes.myshopify.com.' }],
  ops: {
    listProducts: ['r', 'View your products', 'title', 'pageSize'],
    getProduct: ['r', 'View your products', 'productId*'],
    listCollections: ['r', 'View your products'],
    listOrders: ['r', 'View your orders and customers', 'status', 'pageSize'],
    getOrder: ['r', 'View your orders and customers', 'orderId*'],
    searchCustomers: ['r', 'View your orders and customers', 'query*', 'pageSize'],
    createProduct: ['w', 'Add and change products', 'title*', 'bodyHtml', 'productType', 'vendor'],
    updateProduct: ['w', 'Add and change products', 'productId*', 'title', 'bodyHtml', 'productType', 'status'],
  },
} as const satisfies Leg
