import { state } from '#core/state'
import { ordinalIn } from '#rules/asks/follow-ups'
import { anyOf, escapePattern, listed } from '#rules/phrases'
import { serviceName, services, servicesWith } from '#rules/services'
import { flightIn } from '#rules/time/service-watches'
import { isQuestion, looksForYou } from '#wishes/answers'
import { firstOf, is, type Mark, type Piece, said, says } from '#wishes/said'

/** By what is kept there. Whoever names a shop beside a list has a list for that shop. */
const keepers = servicesWith(({ keeps }) => keeps).map(({ id, name }) => ({
  id,
  name,
  signs: listed(services[id]!.keeps ?? ''),
}))
const isWord = ({ id }: { id: string }) => services[id]?.isWord === true
const outside = anyOf(keepers.flatMap((one) => (isWord(one) ? [] : one.name)).join(', '), 'i')
const words = keepers.filter(isWord).map(({ name, signs }) => ({
  pattern: new RegExp(`(?<![\\p{L}\\p{N}])${name}(?![\\p{L}\\p{N}])`, 'iu'),
  name,
  marks: signs.flatMap((sign) => sign.split(' ').slice(-1)) as Mark[],
}))

/** "My Google doc", "die Google-Tabelle", as nobody says “Google Docs” of a single one. */
const ofGoogle =
  /(?<!\p{L})google[\s-](?:docs?|documents?|dokumente?|documentos?|documenti?|sheets?|spreadsheets?|tabellen?|hojas?|slides?|keep|tasks?|notes|notizen)(?!\p{L})/iu

/** Lists, tasks and notes that lie there are none of the app's own. */
export const namesOutside = (text: string): boolean =>
  outside.test(text) || ofGoogle.test(text) || words.some((word) => callsByWord(text, word))

/** "My Linear tasks" and "mein linear-ticket", but neither "a linear function" nor "the box on the shelf". */
function callsByWord(text: string, { pattern, name, marks }: (typeof words)[number]): boolean {
  const at = text.search(pattern)
  if (at < 0) return false
  const isSpelled = text.slice(at, at + name.length) === name && /\p{Ll}[^.!?\n]*$/u.test(text.slice(0, at))
  const behind = /^[\s-]*([\p{L}\p{N}]+)/u.exec(text.slice(at + name.length))?.[1] ?? ''
  return isSpelled || says(behind, 'list', ...marks)
}

/** Those that a text calls by their names: "Outlook Calendar" is no other than that. */
export function servicesNamed(text: string): string[] {
  const said = text.toLowerCase()
  const named = Object.entries(services).filter(([id, { name }]) => {
    if (!said.includes(name.toLowerCase())) return false
    const word = { pattern: new RegExp(`(?<![a-z\\d])${escapePattern(name)}(?![a-z\\d])`, 'i'), name, marks: [] }
    return isWord({ id }) ? callsByWord(text, words.find((one) => one.name === name) ?? word) : word.pattern.test(text)
  })
  const isWithin = (name: string) => named.some(([, other]) => other.name !== name && other.name.includes(name))
  return named.flatMap(([id, { name }]) => (isWithin(name) ? [] : id))
}

const at = String.raw`(?<!\p{L})(?:on|in|at|bei|beim|auf|im|en|sur|dans|chez|su|no|from|von|vom) (?:(?:the|my|our|mein\p{L}*|unser\p{L}*|mi|nuestro|mon|notre|mio|meu) )?`

/** What a domain costs no page says: one that is still to be had has none. */
export const isOfDomain = (text: string): boolean => namesDomain.test(text) || asksItsPrice(text)
const namesDomain = /(?<![\p{L}.-])(?:domains?|domänen?|dominios?|domaines?|domini|domínios?)(?!\p{L}|[.-]\p{L})|域名/iu

/** "How much is lakes.dev a year?", and neither "it at museum.example" nor "the entry to it" */
function asksItsPrice(text: string): boolean {
  const { pieces, marks } = said(text)
  const place = pieces.findIndex((piece) => is(piece, 'site'))
  const isOfIt = (piece: Piece) => is(piece, ...ofPrice) || ofHaving.test(piece.text)
  return (
    place > 0 &&
    marks.has('price') &&
    isQuestion(text) &&
    pieces.every(isOfIt) &&
    !leads.test(text.slice(0, pieces[place]!.start))
  )
}
const ofPrice: readonly Mark[] = ['site', 'asks', 'price', 'little', 'tells', 'please', 'end']
const ofHaving =
  /^(?:year|jahr|año|an|anno|ano|buy|register|kaufen|registrieren|comprar|registrar|acheter|enregistrer|comprare|registrare)$/i
const leads = new RegExp(`${at}$`, 'iu')

/** "How much is the lamp in my shop on Shopify?": the service knows it, where it is connected. */
export const asksService = (text: string): boolean =>
  Object.entries(state.connectors76).some(([id, record]) => {
    const name = serviceName(id)
    const found = record?.state === 'connected' && new RegExp(`${at}(${escapePattern(name)})(?!\\w)`, 'iu').exec(text)
    // A box is also a thing.
    return found && (!isWord({ id }) || found[1] === name)
  })

/** "KQ100" */
const flightNumber = /(?<!\w)[A-Z]{2,3} ?\d{2,4}(?!\w)/

/** The flight that is to be watched: "LH1172" alone is one, and so is what may be late. A "WH1000" for less is none. */
export function flightWatched(text: string): string {
  const number = flightIn(text) || flightIn(text, says(text, 'delayed') || flightAlone.test(text))
  return /\d{3}$/.test(number) || flightIn(text) ? number : ''
}

const flightAlone = /^\W*[A-Z]{2} ?\d{3,4}\W*$/i

/** "A flight", of which nothing is told. */
export const isSomeFlight = (text: string): boolean =>
  says(text, 'flight') && said(text).pieces.every((piece) => is(piece, 'some', 'flight', 'please', 'end'))

/** Where a text speaks of "my flight" or "mein nächster Flug", and not of "my flight simulator". */
function ownFlightAt(text: string): number {
  const { pieces } = said(text)
  return pieces.findIndex((piece, at) => {
    const flight = is(pieces[at + 1], 'flight') ? at + 1 : is(pieces[at + 1], 'onward', 'time') ? at + 2 : -1
    const behind = pieces[flight + 1]
    const isOwn = is(piece, 'own') && (!behind || behind.marks.size > 0)
    return is(pieces[flight], 'flight') && (isOwn || (is(piece, 'some') && !behind))
  })
}

/** "Watch my flight to Rome": which one that is, only its number tells. */
export const ownFlight = (text: string): boolean =>
  ownFlightAt(text) >= 0 && !says(text, 'price') && flightWatched(text) === ''

/** Who has no service for flights keeps track of theirs as of a parcel. */
export const watchesFlight = (what: string): boolean =>
  flightWatched(what) !== '' ||
  (ownFlightAt(what) === 0 && ownFlight(what) && state.connectors76.flightaware?.state === 'connected')

/** Services that know better what the web would be asked for otherwise: a flight, or "any news from Anna". */
export const askedFirst: readonly string[] = ['flightaware', 'duffel', 'ticketmaster', 'places', 'gmail', 'facebook']

/**
 * Those of the connected services that a message may want to be looked into, by its words. A model decides whether it
 * does: one word too many costs a few of its tokens. Whoever wants a mail written asks for none to be read.
 */
export function servicesMeant(text: string, connected: readonly { id: string; name: string }[]): string[] {
  const isNamed = ({ name }: { name: string }) => new RegExp(`(?<!\\w)${escapePattern(name)}(?!\\w)`, 'i').test(text)
  const named = connected.filter(isNamed)
  if (named.length > 0) return idsOf(named)
  if (wantsWriting(text) && !writesThere(text)) return []
  const marks = marksWithin(text)
  const isSaid = (sign: string) => sign.split(' ').every((mark) => marks.has(mark as Mark))
  const meant = keepers.flatMap(({ id, signs }) => (signs.some(isSaid) ? id : []))
  if (flightNumber.test(text)) meant.push('flightaware', 'duffel')
  if (isOfDomain(text)) meant.push('vercel')
  return idsOf(connected.filter(({ id }) => meant.includes(id)))
}

const planning: readonly Mark[] = ['move', 'take', 'put', 'keep', 'fill', 'plan', 'calendar', 'errand']
/** These have times as well, and lie in the app. */
const notPlanned: readonly Mark[] = ['remind', 'alarm', 'planned', 'list', 'task', 'goal', 'drive', 'stored', 'repo']

/**
 * "Move the dentist to 3pm" and "cancel the standup on Wednesday" are about a calendar, where there is one: nobody names
 * it. Whether they are, a model decides.
 */
export function ordersPlan(text: string): boolean {
  const { marks, pieces } = said(text)
  const verb = firstOf(pieces)
  return (
    marks.has('time') &&
    !isQuestion(text) &&
    // Chinese puts the thing before the verb.
    planning.some((mark) => (verb?.text === '把' ? marks : verb?.marks)?.has(mark)) &&
    !notPlanned.some((mark) => marks.has(mark))
  )
}

const idsOf = (services: readonly { id: string }[]) => [...new Set(services.map(({ id }) => id))]

/** Also of the words in a phrase: "on my calendar" speaks of a calendar, whatever else it is known for. */
export function marksWithin(text: string): ReadonlySet<Mark> {
  const { marks, pieces } = said(text)
  const words = pieces.flatMap((piece) => (/\s/.test(piece.text) ? piece.text.split(/\s+/) : []))
  return new Set([...marks, ...words.flatMap((word) => [...said(word).marks])])
}

/** Something new is wanted, for which nothing has to be read. */
function wantsWriting(text: string): boolean {
  const first = firstOf(said(text).pieces)
  return first !== undefined && !isQuestion(text) && marksWithin(first.text).has('compose')
}

const backwards: readonly Mark[] = ['it', 'there', 'person', 'goes', 'onward', 'last', 'more']

/** "And from Ben?", "What does it say?": it is about what was read for the answer before. */
export function isAboutLast(text: string): boolean {
  if (looksForYou(text)) return false
  const marks = marksWithin(text)
  return text.length <= 80 && (ordinalIn(text) !== null || backwards.some((mark) => marks.has(mark)))
}

/** "Write thanks on issue 12", and not "Write a letter to my landlord". */
export function writesThere(text: string): boolean {
  const { pieces } = said(text)
  const isRecord = ({ marks }: Piece) => marks.has('repo') || marks.has('drive')
  return (
    wantsWriting(text) &&
    pieces.some(({ marks }, at) => at > 1 && marks.has('onto') && pieces.slice(at + 1, at + 4).some(isRecord))
  )
}
