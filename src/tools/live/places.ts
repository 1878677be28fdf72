import { state } from '#core/state'
import { userZone } from '#core/zone'
import { isPartOf } from '#rules/language/place-names'
import { regionOf } from '#rules/language/region'
import { listOf, recordOf } from '#rules/record'
import { textOf, withoutAccents } from '#rules/text'
import { askSource, type Miss, outside } from '#tools/outside/sources'
import { beginsPlace } from '#wishes/places'
import { said } from '#wishes/said'

export interface Place {
  /** As people write it: "Paris, Texas, United States". */
  called: string
  name: string
  region: string
  country: string
  countryCode: string
  latitude: number
  longitude: number
  zone: string
  people: number
}

export interface Located {
  place: Place | null
  /** What it was found by, of all that was asked for: "Paris", and "Paris, Texas" with what tells it from others. */
  name?: string
  asked?: string
  /** Large enough that they may be meant as well. */
  others: Place[]
  /** What of the words behind its name tells where it lies. */
  behind?: readonly string[]
  miss?: Miss
}

/**
 * "Paris, Texas" is looked for as Paris, and chosen by what stands behind it. What people write behind a town may also be
 * no part of it: "london rn", "münchen beim marathon".
 */
export async function findPlace(asked: string, signal?: AbortSignal): Promise<Located> {
  const [first = '', ...more] = asked.split(',').map((part) => part.trim())
  const words = first.split(/\s+/)
  let located: Located = { place: null, others: [] }
  // "Paris Texas" has no comma, and "The Graz" is no name.
  for (let kept = words.length; kept > 0 && kept > words.length - mostBehind; kept -= 1) {
    const hints = [...words.slice(kept), ...more]
    const name = words.slice(0, kept).join(' ')
    located = await lookFor(name, hints, signal)
    const plain = withoutAccents(name)
    if (!located.place && plain !== name) located = await lookFor(plain, hints, signal)
    if (located.place) return { ...located, name, asked: [name, ...(located.behind ?? [])].join(', ') }
    if (located.miss?.why !== 'nothing') break
  }
  return located
}

const mostBehind = 5

const letters: readonly [RegExp, string][] = [
  [/[\u3040-\u30FF]/, 'ja'],
  [/[\u4E00-\u9FFF]/, 'zh'],
  [/[\uAC00-\uD7AF]/, 'ko'],
]
const tongueOf = (name: string) => letters.find(([own]) => own.test(name))?.[1] ?? 'en'

async function lookFor(
  name: string,
  hints: string[],
  signal?: AbortSignal,
  language: string = tongueOf(name),
): Promise<Located> {
  const answer = await askSource(
    {
      name: 'Open-Meteo',
      ask: outside('places', '/v1/search', { query: { name, count: 10, language } }) ?? nobody,
      read: (said) => listOf(recordOf(said).results).flatMap(readPlace),
    },
    signal,
  )
  if ('miss' in answer) return { place: null, others: [], miss: answer.miss }
  const fitting = (hints: readonly string[]) =>
    answer.found.filter((found) => hints.every((hint) => isPartOf(found, hint)))
  let fits = fitting(hints)
  const [own = 'en'] = navigator.language.split('-')
  // "München, Bayern" lies in Bavaria for whoever is asked in English.
  if (fits.length === 0 && answer.found.length > 0 && language === 'en' && own !== 'en') {
    return lookFor(name, hints, signal, own)
  }
  // In small letters, what fits none of them names no region.
  const telling = hints.filter((hint) => !/^\p{Ll}/u.test(hint) || fitting([hint]).length > 0)
  if (fits.length === 0 && mayBeTown(name)) fits = fitting(telling)
  if (fits.length === 0) return { place: null, others: [], miss: { source: 'Open-Meteo', why: 'nothing' } }
  const [largest] = fits
  const home = regionOf(userZone(), navigator.languages)
  const near = fits.find(({ countryCode, name }) => countryCode === home && folded(name) === folded(largest!.name))
  // The one at home is meant, unless the other is far better known.
  const place = near && near.people * 10 >= largest!.people ? near : largest!
  const others = fits.filter((other) => {
    return other !== place && folded(other.name) === folded(place.name) && other.people * 20 >= place.people
  })
  return { place, behind: telling, others: telling.length > 0 ? [] : others.slice(0, 3) }
}

/** "The mountains" are none, though there may be a village called The. */
function mayBeTown(name: string): boolean {
  const [first] = said(name).pieces
  return first !== undefined && beginsPlace(first, name)
}

const nobody = () => Promise.reject(new Error('No service for places is set.'))
const folded = (text: string) => withoutAccents(text).toLowerCase()

function readPlace(found: unknown): Place | [] {
  const { name, admin1, country, country_code: code, latitude, longitude, timezone, population } = recordOf(found)
  if (typeof latitude !== 'number' || typeof longitude !== 'number') return []
  const region = textOf(admin1)
  return {
    called: [textOf(name), region === textOf(name) ? '' : region, textOf(country)].filter(Boolean).join(', '),
    ...{ name: textOf(name), region, country: textOf(country), countryCode: textOf(code), latitude, longitude },
    ...{ zone: textOf(timezone), people: typeof population === 'number' ? population : 0 },
  }
}

/** So that the answer can say which of them it speaks of. */
export function alsoCalledSo({ others }: Located): string {
  const names = others.map(({ called }) => called).join('; ')
  return names && `Other places of this name: ${names}.`
}

const atHome =
  /(?:the user (?:now )?(?:lives|is living|resides) in|(?<!\p{L})(?:i(?: now)? live|i(?:'m| am) living|ich (?:wohne|lebe)(?: jetzt)?|ich(?=\s+in \p{Lu}[\p{L} .-]* (?:wohne|lebe)\b)) in|(?<!\p{L})(?:(?:ahora )?vivo en|j['’]habite (?:à|en)|(?:abito|vivo) a|moro em)|我(?:住在|居住在)|(?:the user's )?(?:home ?town|home|city|location) is|(?:der|die) (?:nutzer|nutzerin|benutzer) (?:wohnt|lebt) in|(?:el usuario|la usuaria) vive en|l['’]utilisat(?:eur|rice) (?:habite|vit) (?:à|en)|(?:l'utente) (?:vive|abita) a|用户(?:住在|居住在)|ユーザーは)\s*(\p{Lu}[\p{L} .'-]{1,40}|[\u3040-\u30FF\u4E00-\u9FFF]{2,8}?(?=に住|$|[。，]))/iu

export const whichTown = 'It is not known where the user is. Ask them for the town, in one short sentence.'

/** Where the user lives, as far as they have said it. What was learnt last holds. */
export function homeTown(): string {
  const known = [state.longTerm.identity, ...state.facts]
  const towns = known.flatMap((fact) => atHome.exec(fact)?.[1] ?? [])
  // "I live in a flat" names none.
  const town = towns.findLast((name) => !/^\p{Ll}/u.test(name)) ?? ''
  return town
    .replace(
      /\s+(?:with|since|and|now|again|jetzt|ahora|maintenant|mit|seit|und|con|desde|y|wohne|lebe)(?:\s.*)?$/i,
      '',
    )
    .replace(/[. ]+$/, '')
}
