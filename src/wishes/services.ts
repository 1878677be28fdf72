import { ordinalIn } from '#rules/asks/follow-ups'
import { anyOf, escapePattern, listed } from '#rules/phrases'
import { flightIn } from '#rules/time/service-watches'
import { isQuestion } from '#wishes/answers'
import { firstOf, type Mark, type Piece, said, says } from '#wishes/said'

/** Lists, tasks and notes that lie there are none of the app's own. */
const outside = anyOf(
  'google tasks, google keep, google calendar, google docs, google sheets, google forms, google drive, todoist, asana, notion, airtable, trello, evernote, onenote, outlook, github, dropbox',
  'i',
)

export const namesOutside = (text: string): boolean => outside.test(text)

/** What is kept at which services: sets of word classes, as in the signs of a wish. */
const kept: readonly (readonly [services: string, ...signs: string[]])[] = [
  ['gmail, outlook-mail', 'mail', 'unread'],
  ['gmail, outlook-mail, facebook, instagram', 'heard', 'wrote toMe'],
  ['gcal, outlook-calendar, calendly', 'calendar'],
  ['gdrive, onedrive, sharepoint, dropbox, box, gdocs, gsheets, gslides', 'drive'],
  ['gforms', 'form'],
  ['gcontacts, outlook-contacts, hubspot, ghl', 'contact'],
  ['gtasks, todoist, asana, linear', 'task'],
  ['notion, granola, readwise, airtable', 'record', 'own notes'],
  ['github, linear, vercel', 'repo'],
  ['flightaware, duffel', 'flight'],
  ['ticketmaster', 'ticket'],
  ['places', 'venue'],
  ['tessie', 'own car'],
  ['tailscale', 'device'],
  ['facebook, instagram, threads, hootsuite, postiz', 'social', 'posts'],
  ['shopify, printify, gumroad', 'shop'],
  ['hubspot, ghl, klaviyo, metaads', 'deal'],
  ['gusto', 'staff'],
  ['figma, canva, adobe', 'design'],
]

/** "KQ100" */
const flightNumber = /(?<!\w)[A-Z]{2,3} ?\d{2,4}(?!\w)/

/** The flight that is to be watched: "LH1172" alone is one, and so is what may be late. A "WH1000" for less is none. */
export function flightWatched(text: string): string {
  const number = flightIn(text) || flightIn(text, says(text, 'delayed') || flightAlone.test(text))
  return /\d{3}$/.test(number) || flightIn(text) ? number : ''
}

const flightAlone = /^\W*[A-Z]{2} ?\d{3,4}\W*$/i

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
  const meant = kept.flatMap(([services, ...signs]) => (signs.some(isSaid) ? listed(services) : []))
  if (flightNumber.test(text)) meant.push('flightaware', 'duffel')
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
function marksWithin(text: string): ReadonlySet<Mark> {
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
