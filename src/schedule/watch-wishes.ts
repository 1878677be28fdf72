import { lastSaid } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { userZone } from '#core/zone'
import { isAble } from '#models/abilities'
import { addressesSaid } from '#rules/asks/address-said'
import { watchIn } from '#rules/asks/watch-asks'
import { escapePattern } from '#rules/phrases'
import { serviceName } from '#rules/services'
import { flightIn } from '#rules/time/service-watches'
import { watchUrlFromText106 } from '#rules/time/watched-pages'
import { isQuestion, saysOnly } from '#wishes/answers'
import { sayingOf } from '#wishes/patterns'
import { is, type Piece, says, said as words } from '#wishes/said'
import { flightWatched, isSomeFlight, ownFlight, servicesNamed, watchesFlight } from '#wishes/services'
import type { Order, Wish } from '#wishes/wish'

export const watch: Wish = {
  name: 'watch',
  brief: '',
  told: {
    site: 'page, flight, mail or connected service to watch',
    what: 'what to tell of it, such as a price below 300',
  },
  offer: 'Watch it',
  isThere: () => isAble('reminders'),
  signs: [
    'watch',
    'watch site',
    'watch mail',
    'remind price site',
    'remind site',
    'remind repo',
    'remind mail',
    'remind auto',
    'tell auto',
    'remind once',
    'tell once',
    'tell changes site',
  ],
  sure: ['watch what? site what?', 'remind what? price what? site what?', 'watch what', '*'],
  // "I want to know when flight KQ100 lands"
  isNear: (_, message) =>
    ((says(message, 'remind', 'tell', 'watch', 'count') || (says(message, 'delayed') && !isQuestion(message))) &&
      (flightWatched(message) !== '' || ownFlight(message))) ||
    (says(message, 'remind', 'watch') && servicesNamed(message).length > 0),
  isSure: ({ site, watch, what = '' }, clause, chat) =>
    placeGiven(clause, chat) !== null ||
    site !== undefined ||
    (watch ? flightWatched(clause) !== '' || watchesFlight(what) || isSomeFlight(what) : isForNewsOfFlight(clause)) ||
    isForNewsAtService(clause) ||
    isForNewMail(clause),
  needsNoOrder: (_, clause, chat) => placeGiven(clause, chat) !== null,
  // Who writes a block has understood whose mail is meant, and the words may not tell it.
  order: ({ site = '', what = '' }, clause, chat) => ({
    intent: 'schedule_action',
    schedule105: { action: 'watch', watchTarget: [site, what].filter(Boolean).join(', ') || clause },
    ...placeGiven(clause, chat),
  }),
}

/** The address or the number of a flight alone, where the app has just asked for it. */
function placeGiven(clause: string, chat?: Chat): Partial<Order> | null {
  const wanted = lastSaid(chat)?.watchedNowhere
  if (!wanted) return null
  const ident = ownFlight(wanted) ? flightIn(clause, true) : ''
  const [address = ident, ...others] = addressesSaid(clause)
  const isPart = ({ text }: Piece) => ident.includes(text.replace(/\s/g, '').toUpperCase())
  const isAlone = words(ident ? clause : clause.replace(address, ' ')).pieces.every(
    (piece) => is(piece, 'little', 'please', 'end', 'yes', 'flight') || isPart(piece),
  )
  if (!address || others.length > 0 || !isAlone) return null
  if (ident) return { schedule105: { action: 'watch', watchTarget: `${ident}, ${wanted}` } }
  return { watchOrder: { ...watchIn(wanted, Date.now(), userZone()), url: watchUrlFromText106(address) } }
}

/** "Notify me if flight KQ100 is delayed": nobody knows when that will be. */
function isForNewsOfFlight(clause: string): boolean {
  const { pieces, marks } = words(clause)
  const at = pieces.findIndex((piece) => is(piece, 'remind'))
  const wish = pieces[at]
  const isFirst = wish !== undefined && pieces.slice(0, at).every((piece) => is(piece, 'please', 'end', 'could'))
  const rest = pieces.slice(at + 1).filter((piece) => !is(piece, 'please'))
  const isOne = !rest.slice(1, -1).some((piece) => is(piece, 'and', 'end', 'time'))
  const isOnNews = onNews.test(clause.slice(wish?.start).replace(/[,\s]+/g, ' '))
  return isFirst && isOne && isOnNews && marks.has('delayed') && flightWatched(clause) !== ''
}

/** "Tell me when there's something new in Notion": nothing else is said, and the service is there. */
function isForNewsAtService(clause: string): boolean {
  const [id, ...others] = servicesNamed(clause)
  const rest = id ? clause.replace(new RegExp(escapePattern(serviceName(id)), 'i'), ' ') : ''
  return (
    others.length === 0 &&
    state.connectors76[id ?? '']?.state === 'connected' &&
    // "Remind me about the new Notion" asks for none.
    says(rest, 'newly') &&
    says(rest, 'whatever') &&
    says(rest, 'remind', 'watch') &&
    saysOnly(rest, 'remind', 'watch', 'once', 'whatever', 'newly', 'there', 'own', 'little')
  )
}

/** "Watch my Gmail inbox for new mail" */
const isForNewMail = (clause: string): boolean =>
  says(clause, 'watch') &&
  says(clause, 'newly') &&
  says(clause, 'mail') &&
  saysOnly(clause, 'watch', 'newly', 'mail', 'own', 'sought', 'little')

const onNews = new RegExp(`^(?:\\S+ ){1,4}(?:${sayingOf('ifOrWhen')}) `, 'iu')
