/*
 * Describes a shop reached by signing in: one permission covers reading products and sales,
 * another switches products on and off, a third marks sales as shipped. `getSale` and
 * `markAsShipped` both name a sale by `orderId`.
 */
import type { Leg } from './leg'

export const gumroad = {
  auth: 'oauth',
  ops: {
    listProducts: ['r', 'View your products and sales'],
    getProduct: ['r', 'View your products and sales', 'productId*'],
    listSales: ['r', 'View your products and sales', 'email', 'productId', 'after', 'before'],
    getSale: ['r', 'View your products and sales', 'orderId*'],
    enableProduct: ['w', 'Put products on sale and take them off', 'productId*'],
    disableProduct: ['w', 'Put products on sale and take them off', 'productId*'],
    markAsShipped: ['w', 'Mark sales as shipped', 'orderId*', 'url'],
  },
} as const satisfies Leg
