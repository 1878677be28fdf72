import { listed } from '#rules/phrases'
import { safely } from '#rules/text'

/** The newer browsers know which time zones a country has. */
type WithZones = Intl.Locale & { timeZones?: string[]; getTimeZones?(): string[] | undefined }

/** Where its reader seems to be: the language of a browser is often another country's, the clock seldom is. */
export function regionOf(zone: string, languages: readonly string[]): string {
  const spoken = languages.flatMap((language) => safely(() => new Intl.Locale(language).region, undefined) ?? [])
  const all = Object.keys(currencies)
  return [...spoken, ...all].find((region) => zonesOf(region).includes(zone)) ?? regionNamed(zone) ?? spoken[0] ?? ''
}

/** The others call its clock by the country: “Germany Time”. */
function regionNamed(zone: string): string | undefined {
  const clock = new Intl.DateTimeFormat('en', { timeZone: zone || 'UTC', timeZoneName: 'shortGeneric' })
  const name = clock.formatToParts(0).find(({ type }) => type === 'timeZoneName')?.value
  const names = new Intl.DisplayNames(['en'], { type: 'region' })
  return Object.keys(currencies).find((region) => `${names.of(region)} Time` === name)
}

function zonesOf(region: string): string[] {
  const locale = safely(() => new Intl.Locale(`und-${region}`) as WithZones, null)
  return locale?.getTimeZones?.() ?? locale?.timeZones ?? []
}

const euro = 'AT BE BG CY DE EE ES FI FR GR HR IE IT LT LU LV MT NL PT SI SK'.split(' ')
const currencies: Readonly<Record<string, string>> = {
  ...{ US: 'USD', GB: 'GBP', CH: 'CHF', JP: 'JPY', CN: 'CNY', IN: 'INR', CA: 'CAD', AU: 'AUD', NZ: 'NZD', SE: 'SEK' },
  ...{ NO: 'NOK', DK: 'DKK', PL: 'PLN', CZ: 'CZK', HU: 'HUF', RO: 'RON', TR: 'TRY', UA: 'UAH', RU: 'RUB', IL: 'ILS' },
  ...{ BR: 'BRL', MX: 'MXN', AR: 'ARS', CL: 'CLP', CO: 'COP', PE: 'PEN', KR: 'KRW', TW: 'TWD', HK: 'HKD', SG: 'SGD' },
  ...{ MY: 'MYR', TH: 'THB', ID: 'IDR', PH: 'PHP', VN: 'VND', PK: 'PKR', BD: 'BDT', AE: 'AED', SA: 'SAR', EG: 'EGP' },
  ...{ ZA: 'ZAR', NG: 'NGN', KE: 'KES', GH: 'GHS', MA: 'MAD', TZ: 'TZS', UG: 'UGX', ET: 'ETB' },
  ...Object.fromEntries(euro.map((region) => [region, 'EUR'])),
}

export function currencyOf(region: string): string {
  return currencies[region] ?? 'USD'
}

/** Where degrees are Fahrenheit and the wind blows in miles. */
export function usesFahrenheit(region: string): boolean {
  return listed('US, BS, BZ, KY, PW, FM, MH, LR').includes(region)
}

/** Where paper is 8.5 by 11 inches, and not A4. */
export function usesLetterPaper(region: string): boolean {
  return listed('US, CA, MX, PH, PR, CL, CO, VE, CR, GT, NI, PA, SV, BZ').includes(region)
}
