import { listed } from '#rules/phrases'
import { isForAll } from '#rules/safety/reach'

/** Where pages get scripts, letters, pictures, maps, rates and the weather. Nobody can leave anything there for others to read. */
const forPages = listed(
  `cdn.jsdelivr.net, unpkg.com, cdnjs.cloudflare.com, esm.sh, cdn.tailwindcss.com, code.jquery.com, fonts.googleapis.com,
  fonts.gstatic.com, open-meteo.com, wttr.in, frankfurter.dev, tile.openstreetmap.org, nominatim.openstreetmap.org, upload.wikimedia.org,
  images.unsplash.com, picsum.photos, placehold.co, open.er-api.com, restcountries.com, api.coingecko.com, pokeapi.co, dog.ceo,
  api.dictionaryapi.dev, opentdb.com, openlibrary.org, themealdb.com, date.nager.at, jsonplaceholder.typicode.com, www.youtube-nocookie.com`,
)

/** Under these names each site belongs to somebody else. */
const shared = listed(
  `pages.dev, workers.dev, web.app, firebaseapp.com, firebaseio.com, supabase.co, herokuapp.com, onrender.com, fly.dev, surge.sh, glitch.me, replit.app,
  ngrok.io, ngrok.app, azurewebsites.net, amazonaws.com, s3.amazonaws.com, cloudfront.net, webhook.site`,
)
const isShared = (site: string) =>
  isForAll(site) || shared.includes(site) || /^(?:co|com|net|org|ac|gov|edu)\.[a-z]{2}$/.test(site)

/** All hosts with which a page may speak that strangers may have had a say in. A star stands for every part of a site. */
export const hostsForPage = (sites: readonly string[]): string[] => [
  ...sites.flatMap((site) => (isShared(site) ? [site, `www.${site}`, `api.${site}`] : [site, `*.${site}`])),
  ...forPages.flatMap((site) => [site, `*.${site}`]),
]

/** `hosts` as above. */
export const isOpenTo = (host: string, hosts: readonly string[]): boolean =>
  hosts.some((one) => (one.startsWith('*') ? host.endsWith(one.slice(1)) : one === host))
