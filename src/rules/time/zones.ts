/*
 * Turns what someone writes for a place or a clock into an IANA zone name, or undefined where
 * nothing fits. zoneCalled tries the forms in a fixed order: an offset from UTC, a short form, a
 * full zone name with a slash, and last a map of towns and other names. That map is built by
 * allNames on the first lookup that gets so far, and is then kept in names. Its keys and the text
 * looked up both pass through folded, and they only meet as long as both do.
 */
import { listed } from '#rules/phrases'
import { safely, withoutAccents } from '#rules/text'

/** As they are written behind an hour. Where summer has letters of its own, both mean the clock of the place. */
export const shortZones: Readonly<Record<string, string>> = {
  ...{ UTC: 'UTC', GMT: 'UTC', BST: 'Europe/London', WET: 'Europe/Lisbon', MSK: 'Europe/Moscow' },
  ...{ CET: 'Europe/Berlin', CEST: 'Europe/Berlin', MEZ: 'Europe/Berlin', MESZ: 'Europe/Berlin' },
  ...{ EET: 'Europe/Athens', EEST: 'Europe/Athens', SAST: 'Africa/Johannesburg', BRT: 'America/Sao_Paulo' },
  ...{ ET: 'America/New_York', EST: 'America/New_York', EDT: 'America/New_York' },
  ...{ CST: 'America/Chicago', CDT: 'America/Chicago', MST: 'America/Denver', MDT: 'America/Denver' },
  ...{ PT: 'America/Los_Angeles', PST: 'America/Los_Angeles', PDT: 'America/Los_Angeles' },
  ...{ AKST: 'America/Anchorage', AKDT: 'America/Anchorage', HST: 'Pacific/Honolulu' },
  ...{ IST: 'Asia/Kolkata', PKT: 'Asia/Karachi', SGT: 'Asia/Singapore', HKT: 'Asia/Hong_Kong' },
  ...{ JST: 'Asia/Tokyo', KST: 'Asia/Seoul', NZST: 'Pacific/Auckland', NZDT: 'Pacific/Auckland' },
  ...{ AEST: 'Australia/Sydney', AEDT: 'Australia/Sydney', ACST: 'Australia/Adelaide', AWST: 'Australia/Perth' },
}

/** Countries with one clock, as things of them are called too, and towns that go by other names than their zone. */
const called: Readonly<Record<string, string>> = {
  'America/New_York': `eastern, eastern standard, eastern daylight, us eastern, east coast, ostküsten, del este, l’est, ny, nyc, new york city, nueva york,
    nova york, boston, washington, dc, miami, atlanta, philadelphia`,
  'America/Toronto': 'montreal, montréal, québec, quebec, ottawa',
  'America/Chicago': 'central, central standard, central daylight, us central, dallas, houston, austin',
  'America/Denver': 'mountain, mountain standard, mountain daylight, us mountain',
  'America/Los_Angeles': `pacific, pacific standard, pacific daylight, us pacific, west coast, westküsten, california, california’s, la, sf, san francisco,
    seattle, san diego, las vegas, kalifornisch`,
  'America/Argentina/Buenos_Aires': 'argentina, argentinien, argentinisch, argentine',
  'America/Bogota': 'colombia, colombiana, kolumbien, colombie',
  'America/Lima': 'peru, peruana, pérou',
  'America/Sao_Paulo': 'brasília, rio de janeiro, rio',
  'America/Mexico_City': 'ciudad de méxico, cdmx, mexiko-stadt',
  'Europe/London': `uk, united kingdom, britain, british, england, english, britisch, englisch, londres, londra, reino unido, inglaterra, británica, inglesa, royaume-uni,
    angleterre, britannique, anglaise, inglese`,
  'Europe/Berlin': `germany, german, deutschland, deutsch, alemania, alemana, allemagne, allemande, tedesca, alemã, munich, münchen, münchn, frankfurt, hamburg,
    köln, cologne, central european, mitteleuropäisch, berlín`,
  'Europe/Madrid':
    'spain, spanish, spanien, spanisch, españa, española, peninsular, espagne, espagnole, spagnola, barcelona, barcelone',
  'Europe/Paris':
    'france, french, frankreich, französisch, francia, francesa, française, francese, parís, parigi, lyon, marseille',
  'Europe/Rome':
    'italy, italian, italien, italienisch, italia, italiana, italie, italienne, roma, rom, milan, milano, mailand',
  'Europe/Lisbon':
    'portugal, portuguese, portugiesisch, portuguesa, portugaise, lisboa, lissabon, lissabonn, lisbonne, lisbona, porto',
  'Europe/Vienna': 'austria, austrian, österreich, österreichisch, autriche, wien, viena, vienne, graz',
  'Europe/Zurich':
    'switzerland, swiss, schweiz, schweizer, suiza, suisse, zürich, zürch, geneva, genf, genève, ginebra, basel, bern',
  'Europe/Amsterdam': 'netherlands, dutch, niederlande, holland',
  'Europe/Brussels': 'belgium, brüssel, bruxelles, bruselas',
  'Europe/Dublin': 'ireland, irish, irland, irisch',
  'Europe/Athens': 'greece, greek, griechenland, griechisch, athen, atenas, athènes',
  'Europe/Istanbul': 'turkey, turkish, türkei, türkisch, istambul',
  'Europe/Moscow': 'moskau, moscú, moscou, mosca',
  'Europe/Warsaw': 'poland, polish, polen, polnisch, warschau, varsovia, varsovie',
  'Europe/Prague': 'prag, praga',
  'Europe/Kyiv': 'ukraine, kyiv, kiew, kiev',
  'Asia/Tokyo':
    'japan, japanese, japanisch, japón, japonesa, japon, japonaise, giappone, tokio, tokiot, tóquio, osaka, 东京, 日本',
  'Asia/Shanghai': 'china, chinese, chinesisch, chine, beijing, peking, pekín, pékin, 北京, 上海, 中国',
  'Asia/Kolkata':
    'india, indian, indien, indisch, inde, delhi, new delhi, mumbai, bangalore, bengaluru, kolkata, indian standard',
  'Asia/Seoul': 'korea, korean, koreanisch, corea, corée, seúl, séoul',
  'Asia/Singapore': 'singapur, singapour, 新加坡',
  'Asia/Hong_Kong': 'hongkong, 香港',
  'Asia/Dubai': 'abu dhabi, uae, dubái',
  'Australia/Sydney': 'sídney, canberra',
  'Pacific/Auckland':
    'auckland, wellington, new zealand, nz, neuseeland, nueva zelanda, nouvelle-zélande, nuova zelanda, nova zelândia',
  'Pacific/Honolulu': 'honolulu, hawaii, hawái, hawaï',
  UTC: 'greenwich, greenwich mean, zulu',
}

/** Their clocks are no whole hours away, and not every browser knows them by the difference. */
const halves: Readonly<Record<string, string>> = {
  ...{ '+330': 'Asia/Tehran', '+430': 'Asia/Kabul', '+530': 'Asia/Kolkata', '+545': 'Asia/Kathmandu' },
  ...{ '+630': 'Asia/Yangon', '+930': 'Australia/Darwin', '-930': 'Pacific/Marquesas' },
}

/**
 * Shared by all calls and never rebuilt; undefined until a text is neither an offset, a short form
 * nor a name with a slash.
 */
let names: ReadonlyMap<string, string> | undefined

/**
 * Used for keys and lookups alike, so a change here reaches both. "L’est" and "l'est" end up as
 * one key, since the curly apostrophe becomes a straight one.
 */
const folded = (name: string) => withoutAccents(name).replaceAll('’', "'").trim().toLowerCase()

/** Of a zone such as "Europe/Madrid" the town is known. Islands in other seas are called Christmas, Easter and Wake. */
function allNames(): ReadonlyMap<string, string> {
  // "America/New_York" gives the pair "new york" and "America/New_York".
  const towns = Intl.supportedValuesOf('timeZone').flatMap((zone) => {
    // A zone of three parts, such as "America/Indiana/Knox", leaves "Knox" in more and adds no
    // town.
    const [part = '', town = '', ...more] = zone.split('/')
    // Zones of the Pacific, Atlantic and Indian oceans fail this, so "auckland" and "honolulu" are
    // found only because the table above lists them.
    const isTown = more.length === 0 && /^(?:Africa|America|Asia|Australia|Europe)$/.test(part)
    return isTown ? [[folded(town.replaceAll('_', ' ')), zone] as const] : []
  })
  const others = Object.entries(called).flatMap(([zone, all]) =>
    listed(all).map((name) => [folded(name), zone] as const),
  )
  // The later pair wins in a Map, so a name in the table above overrides a town of the same name
  // from the platform.
  return new Map([...towns, ...others])
}

/** The clock of a place, where its name alone tells it: "New York", "Japan", "UTC+2", "Europe/Madrid". */
export function zoneCalled(name: string): string | undefined {
  const text = name.trim()
  // "GMT+05:30" gives "+", "5" and "30": the leading zero is dropped because neither the Etc zones
  // nor the keys of halves have one. "UTC+530" works too, as the hours give a digit back to the
  // minutes. Without a match hours stays empty, and both branches for offsets are passed over.
  const [, sign = '', hours = '', minutes = '00'] = /^(?:UTC|GMT)\s?([+−-])0?(\d{1,2})(?::?(\d\d))?$/i.exec(text) ?? []
  // The hyphen and the true minus sign both become "-", the one that the keys of halves use.
  // "UTC+2" has "+" here and ends as "Etc/GMT-2".
  const ahead = sign === '+' ? '+' : '-'
  // There the sign is the other way round.
  if (hours && minutes === '00')
    return Number(hours) === 0 ? 'UTC' : Number(hours) <= 12 ? `Etc/GMT${ahead === '+' ? '-' : '+'}${hours}` : undefined
  // Offsets with minutes are known only if listed: "+545" is Asia/Kathmandu, while "UTC+5:15"
  // gives undefined. The names further down aren't tried for them.
  if (hours) return halves[`${ahead}${hours}${minutes}`]
  // Any case will do, so "pst" is found. This comes before the platform is asked, so "EST" follows
  // the clock of New York through summer as well. A plain "UTC" is answered here too, since the
  // pattern for offsets needs a sign.
  if (Object.hasOwn(shortZones, text.toUpperCase())) return shortZones[text.toUpperCase()]
  // A slash settles it: the text is a zone or nothing. It is returned as typed, so "europe/madrid"
  // keeps its small letters, which Intl accepts.
  if (text.includes('/')) return isZone(text) ? text : undefined
  names ??= allNames()
  return names.get(folded(text))
}

/**
 * Intl.DateTimeFormat throws a RangeError for a zone it doesn't know, and that becomes false here.
 */
const isZone = (zone: string) => safely(() => Boolean(new Intl.DateTimeFormat('en', { timeZone: zone })), false)
