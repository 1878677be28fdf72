import type { Leg } from './leg'

/** What Google knows of a café or a museum. A place goes by its id, or by words that find it. */
export const places = {
  auth: 'apikey',
  keyHint:
    'An API key from console.cloud.google.com → APIs & Services → Credentials, in a project where “Places API (New)” is on. Google bills that project for what is looked up.',
  ops: {
    searchPlaces: ['r', 'Search places', 'query*'],
    getPlace: ['r', 'View places and their photos', 'place*'],
    getPhotos: ['r', 'View places and their photos', 'place*'],
  },
} as const satisfies Leg
