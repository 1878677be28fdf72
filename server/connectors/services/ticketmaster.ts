/*
 * Searches events at Ticketmaster, describes a single one and suggests the best seats for it.
 * Requests go through read, which adds the key to the query. The search returns rows for a list,
 * while the other two operations return finished text. whenOf, placeOf and priceOf word an event
 * the same way in the search and in the single view.
 */
import type { ticketmaster as leg } from '#connectors/operations/ticketmaster'
import { asNumber, listOf, recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'
import { listed } from '../entries'
import { type Api, at, type Path, type Query, type Service } from '../service'
import { filled, rowsOf } from '../values'

type Fields = Record<string, unknown>

export const ticketmaster: Service<typeof leg> = {
  base: 'https://app.ticketmaster.com',
  headers: () => ({}),
  probe: (api) => read(api, at`/discovery/v2/events.json`, { size: 1 }),
  ops: {
    async searchEvents(api, { startDateTime, endDateTime, page, ...wanted }) {
      // Later entries win: a size that was asked for replaces the 10, and the dates come in the
      // form Ticketmaster takes. Page 1 is sent as 0, and a missing page stays missing.
      const query = {
        ...{ size: 10, ...filled(wanted), startDateTime: inUtc(startDateTime), endDateTime: inUtc(endDateTime) },
        // The first page is number 0 there.
        page: page && Number(page) - 1,
      }
      const answer = recordOf(await read(api, at`/discovery/v2/events.json`, query))
      const found = listed(recordOf(answer._embedded).events, (event) => ({
        title: event.name,
        name: priceOf(event),
        subject: whenOf(event),
        summary: placeOf(event),
        link: event.url,
      }))
      return { ...found, total_count: recordOf(answer.page).totalElements }
    },
    async getEvent(api, { eventId }) {
      const event = recordOf(await read(api, at`/discovery/v2/events/${`${eventId}.json`}`, {}))
      const acts = rowsOf(recordOf(event._embedded).attractions).map(({ name }) => textOf(name))
      const [price, info, note] = [priceOf(event), event.info, event.pleaseNote]
      // Parts that are empty drop out before the lines are joined, so an event without a price or
      // notes leaves no blank lines. The two long texts are cut to 500 each.
      return [
        ...[event.name, whenOf(event), placeOf(event), acts.join(', '), price && `Price ${price}`],
        ...[cut(textOf(info), 500), cut(textOf(note), 500), event.url && `Tickets: ${event.url}`],
      ]
        .filter(Boolean)
        .join('\n')
    },
    async getTopPicks(api, { eventId, quantity, ...wishes }) {
      // A missing, zero or unreadable quantity counts as 2. The same number goes into the request
      // and into the total price, so the two always agree.
      const count = Number(quantity) || 2
      const wanted = { quantity: count, ...filled(wishes) }
      return picksIn(recordOf(await read(api, at`/top-picks/v1/events/${eventId}`, wanted)), count)
    },
  },
}

/** Other zones and parts of seconds are refused there. */
const inUtc = (time: unknown) => time && new Date(textOf(time)).toISOString().replace(/\.\d+/, '')

/** The best seats that are still to be had together, with what they cost. */
function picksIn({ picks, _embedded, eventDetails }: Fields, count: number): string {
  const offers = rowsOf(recordOf(_embedded).offer)
  const { name, allInclusivePricing: isAll, listingsDisclaimer: note } = recordOf(eventDetails)
  const lines = rowsOf(picks)
    .slice(0, 10)
    .map((pick) => {
      // A pick names its offers by id. The first one that is found gives the price, and also
      // section and row where the pick lacks them; if none is found, the first offer of the whole
      // answer steps in.
      const own = listOf(pick.offers).map((id) => offers.find((offer) => offer.id === id))
      const { section, row, totalPrice, currency } = recordOf(own.find(Boolean) ?? offers[0])
      const seats = listOf(pick.seats).map(textOf).filter(Boolean)
      const places = Object.entries({ Section: pick.section || section, Row: pick.row || row, Seats: seats.join(', ') })
      const place = places.flatMap(([kind, at]) => (at ? [`${kind} ${at}`] : [])).join(', ') || 'Seats'
      const each = asNumber(totalPrice)
      // The total appears only for more than one ticket: at 50 dollars each, two read "$50.00 a
      // ticket ($100.00 for 2 tickets)".
      const all = each && count > 1 ? ` (${money(each * count, currency)} for ${count} tickets)` : ''
      const price =
        each === undefined ? '' : ` — ${money(each, currency)} a ticket${all}${isAll ? ', fees included' : ''}`
      const link = pick.redirect_url || pick.redirectUrl
      return `${place}${price}${link ? `\nBuy: ${link}` : ''}`
    })
  // Picks without a single offer count as none, since there would be no price to show.
  if (lines.length === 0 || offers.length === 0) return 'No seat picks came back for that event.'
  const head = `Best seat picks${name ? ` for ${name}` : ''}${count > 1 ? ` (${count} tickets)` : ''}:`
  return [head, ...lines, cut(textOf(note), 500)].filter(Boolean).join('\n')
}

function whenOf({ dates }: Fields): string {
  const { localDate, localTime } = recordOf(recordOf(dates).start)
  // Seconds are dropped, so "19:30:00" shows as "19:30". The trim removes the space left when the
  // date or the time is missing.
  return [localDate, textOf(localTime).slice(0, 5)].join(' ').trim()
}

function placeOf({ _embedded }: Fields): string {
  const [venue = {}] = rowsOf(recordOf(_embedded).venues)
  return [venue.name, recordOf(venue.city).name].filter(Boolean).join(', ')
}

function priceOf({ priceRanges }: Fields): string {
  // Ranges without a lowest price are left out here, but their highest price still counts below.
  // Ranges of 35 to 80 and 50 to 120 dollars give "$35.00 – $120.00", in the currency of the first
  // range.
  const ranges = rowsOf(priceRanges).filter(({ min }) => asNumber(min) !== undefined)
  const [first] = ranges
  if (!first) return ''
  const least = Math.min(...ranges.map(({ min }) => Number(min)))
  const ends = rowsOf(priceRanges).flatMap(({ max }) => asNumber(max) ?? [])
  // With no highest price at all, Math.max gives minus infinity. The text made from it is never
  // shown, because the next check returns first.
  const [low, high] = [least, Math.max(...ends)].map((amount) => money(amount, first.currency))
  // Nobody knows where it ends.
  if (ends.length === 0) return `from ${low}`
  // One fixed price is shown once, not as a range.
  return low === high ? low! : `${low} – ${high}`
}

function money(amount: number, currency: unknown): string {
  const code = textOf(currency) || 'USD'
  // Intl throws on a code that isn't three letters, so anything else is written in front of the
  // number, as in "points 12.00".
  if (!/^[A-Z]{3}$/i.test(code)) return `${code} ${amount.toFixed(2)}`
  return new Intl.NumberFormat('en-US', { style: 'currency', currency: code }).format(amount)
}

/** Ticketmaster takes its key in the address. */
function read(api: Api, path: Path, query: Query): Promise<unknown> {
  // The key comes last, so no field of the query can take its place.
  return api.get(path, { ...query, apikey: api.credential.key })
}
