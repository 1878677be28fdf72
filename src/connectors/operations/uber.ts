import type { Leg } from './leg'

/** Couriers who bring parcels. */
export const uber = {
  auth: 'oauth_s2s',
  keyHint:
    'Your Uber Direct client ID and secret, plus your customer ID. The token is exchanged fresh each time it is used. The cancellation fee is shown after cancelling — Uber has no pre-cancel estimate.',
  extraFields: [{ name: 'customerId', label: 'Customer ID', hint: 'your Uber Direct customer ID' }],
  destructive: ['cancelDelivery'],
  ops: {
    getDeliveryQuote: [
      'r',
      'View courier delivery estimates',
      'pickupAddress*',
      'dropoffAddress*',
      'pickupPhone',
      'dropoffPhone',
      'dropoffNotes',
    ],
    /** Without a quote, at the price of the moment. Couriers call both people by their names and numbers. */
    createDelivery: [
      'w',
      'Book a courier delivery',
      'quoteId',
      'pickupAddress',
      'dropoffAddress',
      'manifest',
      'pickupName',
      'pickupPhone',
      'dropoffName',
      'dropoffPhone',
      'dropoffNotes',
    ],
    getDelivery: ['r', 'View a courier delivery', 'deliveryId*'],
    cancelDelivery: ['w', 'Cancel a courier delivery', 'deliveryId*', 'reason'],
  },
} as const satisfies Leg
