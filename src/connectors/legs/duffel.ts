import type { Leg } from './leg'

/** Flights as airlines offer them, with their seats and bags, and the user's own bookings. A place is a city or the code of its airport. */
export const duffel = {
  label: 'Duffel',
  auth: 'apikey',
  keyHint: 'Your Duffel API token from your Duffel dashboard.',
  absent: ['searchCars', 'quoteCar', 'bookCar', 'bookingStatus', 'cancelBooking', 'addBags'],
  destructive: ['cancelBooking'],
  ops: {
    searchPlaces: ['r', 'Search airports and cities', 'query*'],
    searchFlights: [
      'r',
      'Search flights and their prices',
      'origin*',
      'destination*',
      'date*',
      'returnDate',
      'travellers',
      'cabin',
      'direct',
    ],
    searchCars: [
      'r',
      'Search rental cars',
      'pickupDate*',
      'pickupTime*',
      'dropoffDate*',
      'dropoffTime*',
      'pickupLocation*',
      'dropoffLocation*',
    ],
    quoteCar: ['r', 'View rental car quotes', 'searchId*', 'carId*'],
    bookCar: ['w', 'Reserve a rental car', 'quoteId*', 'passengers*'],
    bookingStatus: ['r', 'View your car bookings', 'id*'],
    cancelBooking: ['w', 'Cancel a car booking', 'id*'],
    getOffer: ['r', 'Search flights and their prices', 'offerId*'],
    getSeatMaps: ['r', 'View free seats and their prices', 'offerId*'],
    getOrder: ['r', 'View your flight bookings', 'orderId*'],
    getCancellationQuote: ['r', 'View your flight bookings', 'orderId*'],
    listBagServices: ['r', 'View paid bag options', 'offerId*'],
    addBags: ['w', 'Add paid bags to a flight booking', 'offerId*', 'serviceId*', 'passengers*'],
  },
} as const satisfies Leg
