import type { Leg } from './leg'

/** Without a shop it is the first one. */
export const printify = {
  auth: 'apikey',
  keyHint: 'A personal access token from Printify → Account → Connections.',
  ops: {
    listShops: ['r', 'View your products and orders'],
    listProducts: ['r', 'View your products and orders', 'shopId', 'page'],
    getProduct: ['r', 'View your products and orders', 'productId*', 'shopId'],
    listOrders: ['r', 'View your products and orders', 'shopId', 'page'],
    getOrder: ['r', 'View your products and orders', 'orderId*', 'shopId'],
    updateProduct: ['w', 'Change your products', 'productId*', 'title', 'description', 'shopId'],
    publishProduct: ['w', 'Put products into your shop', 'productId*', 'shopId'],
    deleteProduct: ['w', 'Delete products', 'productId*', 'shopId'],
  },
  destructive: ['deleteProduct'],
} as const satisfies Leg
