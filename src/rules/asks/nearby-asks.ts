import { asksForLanguage } from '#rules/language/languages'
import { listed } from '#rules/phrases'

/** What people look for in a town. Models know none of it, or places that have closed since. */
const places = listed(
  `restaurants?, caf[eé]s?, coffee, pizza, pizzeria, burgers?, sushi, brunch, breakfast, kebab, ice cream, bars?, pubs?, clubs?, hotels?, hostels?,
  museums?, cinemas?, gyms?, parks?, playgrounds?, bakery, bakeries, supermarkets?, pharmacy, pharmacies, dentists?, doctors?, hairdressers?,
  plumbers?, mechanics?, gas stations?, gas prices?, petrol prices?, spritpreise, atms?, parking, museen, museum, kinos?, apotheken?, ärzte, arzt, ärztin, zahnärzt\\p{L}*, zahnarzt,
  friseure?, bäckerei(?:en)?, tankstellen?, frühstück, schnitzel, eis, gasthäuser, gasthaus, wirtshaus, spielplätze?, restaurantes?, cafeter[ií]as?,
  tapas, bares, hoteles, museos?, cines?, farmacias?, dentistas?, m[eé]dicos?, peluquer[ií]as?, gasolineras?, pharmacies?, boulangeries?`,
).join('|')
const place = new RegExp(
  `(?<!\\p{L})(?:${places})(?!\\p{L})|餐厅|餐廳|饭店|咖啡馆|咖啡店|酒店|药店|超市|加油站|医院|牙医|电影院|博物馆`,
  'iu',
)

const near =
  /(?<!\p{L})(?:near(?:by| me| here)|around here|close to me|in my area|in (?:meiner|der) nähe|in der umgebung|hier in der gegend|cerca de (?:mí|mi|aquí|aqui)|por aquí|près (?:de moi|d'ici))(?!\p{L})|附近|近くの/iu

/** "In Graz", "en Madrid": a name, and no language of programs that has a library of restaurants. */
const inTown = /(?<!\p{L})(?:in|near|around|en|à|bei|nahe) \p{Lu}\p{L}+/u
const chooses =
  /^(?:(?:find|show|recommend|suggest|give|tell) (?:me |us )?)?(?:(?:a|an|the|some|any) )?(?:good|best|nice|cheap|top|great|gute[nrs]?|beste[nrs]?|nette[nrs]?|günstige[nrs]?|(?:los |las |el |la )?mejor(?:es)?|buen(?:os|as|a)?|where (?:can|could|should) (?:i|we)|wo (?:gibt es|kann man|kann ich|können wir)|dónde)(?!\p{L})/iu
const looks =
  /^(?:i need|i(?:'m| am) looking for|find|search|any|is there|are there|ich (?:suche|brauche)|gibt es|such|finde|necesito|busco|busca|hay|je cherche)(?!\p{L})/iu
const longest = 100

/** "Restaurants near me": it can be looked for once the town is known. */
export function asksNearby(message: string): boolean {
  if (message.length > longest || !near.test(message) || !place.test(message)) return false
  return (
    /[?？]\s*$|附近|近くの/.test(message) || message.search(place) === 0 || chooses.test(message) || looks.test(message)
  )
}

const ofTheirOwn = /(?<!\p{L})(?:my|our|meine?[nrms]?|unsere?[nrms]?|mis?|nuestr[oa]s?|mon|ma|notre)(?!\p{L})/iu

export function asksForPlaces(message: string): boolean {
  if (message.length > longest || !place.test(message) || !inTown.test(message)) return false
  if (ofTheirOwn.test(message) || asksForLanguage(message)) return false
  return chooses.test(message) || message.split(' ').length <= 4
}

/** The same with the town in the place of "near me". */
export function inTheTown(query: string, town: string): string {
  return /附近|近くの/.test(query) ? query.replace(near, town) : query.replace(near, `in ${town}`)
}
