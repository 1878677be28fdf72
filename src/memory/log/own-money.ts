import { userZone } from '#core/zone'
import { todayKey104 } from '#memory/log/days'
import { lifeLog98List } from '#memory/log/life-log'
import { unitOf } from '#memory/log/life-sums'
import { toldTongue } from '#rules/language/languages'
import { currencyOf, regionOf } from '#rules/language/region'

/**
 * That of the place where they are, as far as the device tells. A browser that tells no place says that it is American: who writes German to it
 * spends no dollars.
 */
function currencyHere(text = ''): string {
  const [zone, { languages }] = [userZone(), navigator]
  const isAnywhere = regionOf(zone, []) === '' && languages[0] === 'en-US'
  return isAnywhere && ofEuros.includes(toldTongue(text) ?? '') ? 'EUR' : currencyOf(regionOf(zone, languages))
}
const ofEuros = ['de', 'fr', 'it', 'es', 'pt', 'nl']

/**
 * Whoever names none means the one they use: on a trip that of their last coffee, and back at home their own again. Who has paid in their own on
 * the same day has only ordered something from abroad.
 */
export function usualCurrency(text: string = ''): string {
  const paid = lifeLog98List().filter((entry) => entry.kind === 'budget' || (entry.metric === 'income' && entry.unit))
  const [last, here] = [paid.at(-1), currencyHere(text)]
  if (!last) return here
  const own = paid.filter((entry) => unitOf(entry) === here)
  const isBack = last.date !== todayKey104() || own.some(({ date }) => date === last.date)
  return isBack && own.length > 0 ? here : unitOf(last)
}

/** "245 kr" is paid in the crowns that the user has, or else in those of their language: nobody's dollars are called so. */
export function unnamedMoney(text: string): string {
  const usual = usualCurrency(text)
  const isCrown = /\d\s?(?:kr|kroner)(?!\p{L})/iu.test(text) && !['SEK', 'NOK', 'DKK', 'ISK'].includes(usual)
  return isCrown ? (crowns[toldTongue(text) ?? ''] ?? 'SEK') : usual
}
const crowns: Readonly<Record<string, string>> = { da: 'DKK', nb: 'NOK', no: 'NOK' }

/** "12,500 pesos" of somebody in Chile are no Mexican ones, and "$12" in Canada no American dollars. Whoever names the country means that. */
export function ownMoney(code: string, text: string): string {
  const own = currencyHere(text)
  const isVague = vague.some(([name, usual, all]) => name.test(text) && usual.includes(code) && all.includes(own))
  return isVague && !ofOneCountry.test(text) ? own : code
}
const pesos = ['ARS', 'CLP', 'COP', 'PHP']
const dollars = ['CAD', 'AUD', 'NZD', 'SGD', 'HKD', 'TWD']
/** What several countries call theirs, what that is read as, and whose it may be. */
const vague: readonly (readonly [name: RegExp, usual: string, all: readonly string[]])[] = [
  [/(?<!\p{L})pesos?(?!\p{L})/iu, 'MXN', pesos],
  [/(?<!\p{L})(?:dollars?|bucks)(?!\p{L})/iu, 'USD', dollars],
  [/(?<!\p{L})\$/u, 'USD', [...dollars, ...pesos, 'MXN']],
]
const ofOneCountry =
  /(?<!\p{L})(?:US|[Uu]\.[Ss]\.|USD|usd|MXN|mxn|[Aa]m[eé]ri[ck]\p{L}*|[Mm][eé][xj]i[ck]\p{L}*)(?!\p{L})/u
