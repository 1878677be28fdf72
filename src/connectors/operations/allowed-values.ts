import { textOf } from '#rules/text'
import { addDays, type Day, dayOf, instantIn, wallTimeOf } from '#rules/time/calendar'

/**
 * What the inputs of a read may be. App and server go by this table alike: what a model proposes or somebody types is
 * brought into the form that the service takes, or refused in words, before anybody outside is asked. Whatever stands in
 * no row may be any text.
 */

interface Rule {
  /** The value in its right form. Undefined for one that has none. The clocks of the user are those of `zone`. */
  fit(text: string, zone: string): string | undefined
  /** Behind “page takes …”. */
  takes: string
}

type Parameters = Readonly<Record<string, unknown>>

const form = (is: RegExp, takes: string, mended = (text: string): string => text): Rule => ({
  takes,
  fit(text) {
    const right = mended(text)
    return is.test(right) ? right : undefined
  },
})

const oneOf = (...words: string[]): Rule => ({
  takes: words.join(', '),
  fit: (text) => words.find((word) => word === text) ?? words.find((word) => word.toLowerCase() === text.toLowerCase()),
})

const upTo = (most: number): Rule => ({
  takes: `a number from 1 to ${most}`,
  fit: (text) => (/^[1-9]\d?$/.test(text) && Number(text) <= most ? text : undefined),
})

/** How many come at once: whoever wants more gets as many as there can be. */
const count = (most: number): Rule => ({
  takes: `a number from 1 to ${most}`,
  fit: (text) => (Number(text) >= 1 ? String(Math.min(Math.round(Number(text)), most)) : undefined),
})

const words = (most: number): Rule => ({
  takes: `up to ${most} letters`,
  fit(text) {
    const line = text.replace(/[\t\r\n]+/g, ' ')
    return line.length <= most && !/\p{Cc}/u.test(line) ? line : undefined
  },
})

/** With commas between them, ten at most. */
const listOf = (item: string, takes: string, mended?: (text: string) => string): Rule =>
  form(new RegExp(`^${item}(?:,${item}){0,9}$`), `up to ten ${takes}, with commas between`, mended)

const withoutBlanks = (text: string) => text.replace(/\s*,\s*/g, ',')

/** No step of it leads upwards. "[...slug]" is the name of a folder. */
const notUp = '(?!(?:.*/)?\\.\\.(?:/|$))'
const name = form(/^(?!\.{1,2}$)[\w.-]{1,100}$/, 'a name such as “ann”')
/** Git has branches called "fix/#12", and tags called "@lakes/map@1.2.0". */
const version = form(
  new RegExp(`^(?!/)${notUp}[^\\s\\\\:?*[\\p{Cc}]{1,250}$`, 'u'),
  'the name of a branch or a version, or the number of a commit',
)
const id = (start: string) => form(new RegExp(`^${start}[A-Za-z\\d]{1,64}$`), `an ID that begins with “${start}”`)
const time = form(
  /^\d{4}-\d\d-\d\d(?:[T ]\d\d:\d\d(?::\d\d(?:\.\d+)?)?\s?(?:Z|[+-]\d\d:?\d\d)?)?$/i,
  'a time such as 2026-05-01 09:30',
)

/** To the second, for the whole world. A day is the user's own, from its first second on or up to its last, and so is an hour without a zone. */
const moment = (edge: 'first' | 'last'): Rule => ({
  takes: 'a time such as 2026-05-01T18:00:00Z',
  fit(text, zone) {
    const inUtc = (at: number) => new Date(at).toISOString().replace('.000', '')
    const midnight = (day: Day) => instantIn({ ...day, h: 0, mi: 0 }, zone)
    // Programs count the seconds since 1970.
    if (/^\d{10}$/.test(text)) return inUtc(Number(text) * 1000)
    const day = dayOf(text)
    if (day) return inUtc(edge === 'first' ? midnight(day) : midnight(addDays(day, 1)) - 1000)
    const own = /^\S{10}[T ](?:[01]\d|2[0-3]):[0-5]\d(?::[0-5]\d(?:\.\d+)?)?$/.test(text) && wallTimeOf(text)
    if (own) return inUtc(instantIn(own, zone))
    const whole = text.replace(/^(\S+) (?=\d)/, '$1T').replace(/(T\d\d:\d\d)(?=Z|[+-])/, '$1:00')
    const isRight = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d(?:\.\d+)?(?:Z|[+-]\d\d:\d\d)$/.test(whole)
    // There is no 13th month.
    return isRight && !Number.isNaN(Date.parse(whole)) ? whole : undefined
  },
})
const span = { from: moment('first'), to: moment('last') }

const calendar = { timeMin: time, timeMax: time }

const rules: Readonly<Record<string, Readonly<Record<string, Rule>>>> = {
  github: {
    owner: name,
    org: name,
    repo: form(/^(?:(?!\.{1,2}\/)[\w.-]{1,100}\/)?(?!\.{1,2}$)[\w.-]{1,100}$/, 'a name such as “lakes”'),
    number: form(/^[1-9]\d{0,9}$/, 'a number such as 12', (text) => text.replace(/^#/, '')),
    state: oneOf('open', 'closed', 'all'),
    per_page: count(50),
    page: upTo(5),
    // "/" and "." are all that lies there.
    path: form(new RegExp(`^${notUp}[^\\\\]{1,500}$`), 'a path such as docs/guide.md', (text) =>
      text.replace(/^(?:\.?\/)+(?=.)/, ''),
    ),
    branch: version,
    ref: version,
    tag: version,
    name: form(new RegExp(`^${notUp}\\P{Cc}{1,100}$`, 'u'), 'a name of up to 100 letters'),
    team_slug: form(/^[\w-]{1,100}$/, 'the short name of a team, such as core-team'),
    q: words(256),
    sort: oneOf(
      ...['stars', 'forks', 'help-wanted-issues', 'updated', 'followers', 'repositories', 'joined'],
      ...['created', 'comments', 'reactions', 'interactions'],
    ),
    order: oneOf('asc', 'desc'),
  },
  gcal: calendar,
  'outlook-calendar': calendar,
  box: {
    file_extensions: listOf('[a-z\\d]{1,10}', 'endings of files such as pdf', (text) =>
      withoutBlanks(text.toLowerCase()).replace(/(^|,)\./g, '$1'),
    ),
    type: oneOf('file', 'folder', 'web_link'),
    offset: form(/^\d{1,9}$/, 'a number'),
  },
  places: { query: words(256) },
  facebook: { limit: count(50) },
  hootsuite: {
    state: oneOf('SCHEDULED', 'SENT', 'FAILED', 'DRAFT'),
    socialProfileIds: listOf('\\d{1,20}', 'numbers of profiles', withoutBlanks),
    limit: count(50),
    ...span,
  },
  calendly: span,
  instagram: { since: moment('first'), until: moment('last') },
  flightaware: {
    start: moment('first'),
    end: moment('last'),
    entityType: oneOf('airline', 'origin', 'destination'),
    entityId: form(/^[A-Z]{2,4}$/, 'the code of an airline or airport, such as KLM', (text) => text.toUpperCase()),
    time_period: oneOf(
      ...['yesterday', 'today', 'tomorrow', 'plus2days', 'twoDaysAgo', 'minus2plus12hrs', 'next36hrs', 'week'],
    ),
  },
  duffel: { offerId: id('off_'), orderId: id('ord_') },
  ticketmaster: {
    keyword: words(256),
    city: words(128),
    classificationName: words(128),
    startDateTime: moment('first'),
    endDateTime: moment('last'),
    countryCode: form(/^[A-Za-z]{2}$/, 'two letters such as AT'),
    // Australia has some of three.
    stateCode: form(/^[A-Za-z]{2,3}$/, 'the short form of a state, such as CA'),
    locale: form(/^[a-z]{2}(?:-[A-Za-z]{2})?$/, 'a language such as en or de-AT'),
    size: count(50),
    page: upTo(5),
    sort: oneOf(
      ...['name', 'date', 'relevance', 'onSaleStartDate'].flatMap((by) => [`${by},asc`, `${by},desc`]),
      ...['random', 'listprice', '-listprice', 'quality', 'section'],
    ),
    eventId: form(/^[\w-]{1,256}$/, 'the ID of an event'),
    quantity: upTo(10),
    ticketTypeId: form(/^[\w:.-]{1,128}$/, 'the ID of a kind of ticket'),
    priceLevels: listOf('\\d{1,3}', 'numbers', withoutBlanks),
    areas: listOf('\\d{1,4}', 'numbers', withoutBlanks),
    sections: listOf('[\\w -]{1,128}', 'names of sections', withoutBlanks),
    prices: listOf('\\d+(?:\\.\\d{1,2})?', 'prices such as 49.50', withoutBlanks),
    selection: oneOf('Any', 'Standard', 'Resale'),
  },
}

const ruleOf = (service: string, input: string): Rule | undefined => {
  const own = Object.hasOwn(rules, service) ? rules[service]! : {}
  return Object.hasOwn(own, input) ? own[input] : undefined
}

const textIn = (value: unknown) => (Array.isArray(value) ? value.map(textOf).join(',') : textOf(value)).trim()

/** All inputs of a read in their right form, or the one that has none, with what it takes. */
export function fitted(
  service: string,
  given: Parameters,
  zone: string,
): { params: Parameters } | { wrong: string; takes: string } {
  const params: Record<string, unknown> = { ...given }
  for (const [input, value] of Object.entries(given)) {
    const [rule, text] = [ruleOf(service, input), textIn(value)]
    if (!rule || !text) continue
    const right = rule.fit(text, zone)
    if (right === undefined) return { wrong: input, takes: rule.takes }
    if (right !== textOf(value)) params[input] = right
  }
  return { params }
}

/** Whether any service takes this as it stands, for an input of that name. */
export function isAllowedSomewhere(input: string, value: unknown): boolean {
  const named = Object.keys(rules).flatMap((service) => ruleOf(service, input) ?? [])
  return named.length === 0 || named.some((rule) => rule.fit(textOf(value), 'UTC') === textOf(value))
}
