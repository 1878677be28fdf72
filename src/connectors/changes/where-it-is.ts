import { askOnce74 } from '#chats/ask-once'
import { accountsToAsk } from '#connectors/accounts'
import { connectorCall } from '#connectors/ask-service'
import { calendarsCalled } from '#connectors/changes/calendar-meant'
import { eventsFound, waysToFind } from '#connectors/changes/event-meant'
import { eventTime } from '#connectors/changes/event-time-in-words'
import { operationHeard, valuesHeard } from '#connectors/changes/operation-meant'
import type { Read, Write, WriteWish } from '#connectors/changes/row'
import type { ChangesSays } from '#connectors/changes/says'
import { changesOf } from '#connectors/changes/table'
import { allToChange } from '#connectors/changes/there-to-change'
import { type Thing, thingsNamed } from '#connectors/changes/thing-meant'
import { fewerWords } from '#connectors/fewer-words'
import { moduleWith, serviceTile112 } from '#connectors/operation-tables'
import type { Chat } from '#core/records'
import { listener } from '#core/when'
import { thoseToldApart } from '#memory/told-apart'
import { tellingOf } from '#rules/language/languages'
import { serviceName } from '#rules/services'
import { textOf } from '#rules/text'

interface Place {
  service: string
  /** Where several have signed in. */
  account?: string
}

interface Found extends Thing {
  at: Place
  start?: string
}

type Order = Pick<Write, 'values' | 'said' | 'op'>

/** Services that hold the same kind of thing. */
interface Kind {
  /** With what they are called behind "in my …". */
  services: Readonly<Record<string, string>>
  /** By which value an order names the thing. */
  input: string
  ways(name: string): (string | null)[]
  /** What one of these ways finds. */
  find(
    read: Read,
    service: string,
    way: string | null,
    name: string,
    order: Order,
  ): Promise<(Thing & { start?: string })[]>
  /** Whether a new one belongs there, by what an order says of its place. */
  isFor?(read: Read, values: Write['values']): Promise<boolean>
}

const kinds: readonly Kind[] = [
  {
    services: { gcal: 'google|gmail', 'outlook-calendar': 'outlook|microsoft|hotmail|office' },
    input: 'eventId',
    ways: waysToFind,
    find: (read, _, way, name, order) => eventsFound(read, way, name, order),
    isFor: async (read, { calendarId, calendar }) =>
      (await calendarsCalled(read, textOf(calendarId ?? calendar).trim())).length > 0,
  },
  {
    services: { gtasks: 'google', todoist: 'todoist', asana: 'asana' },
    input: 'taskId',
    ways: fewerWords,
    find: async (read, service, way) => (await changesOf(service)?.things?.(read, way ?? '')) ?? [],
  },
]

/**
 * Whoever has two calendars speaks of one: "Move the dentist" means the dentist, in whatever account that lies. A place
 * that is named decides, one hit is taken, and of several the user chooses. Null when they have gone on instead.
 */
export async function whereItIs(
  chat: Chat,
  wish: WriteWish,
  said: string,
  words: ChangesSays,
): Promise<WriteWish | null> {
  const kind = kinds.find(({ services }) => Object.hasOwn(services, wish.service ?? ''))
  const there = kind ? allToChange().filter((service) => Object.hasOwn(kind.services, service)) : []
  if (!kind || !wish.service || !wish.op) return wish
  const places = (await Promise.all(there.map(placesAt))).flat()
  if (places.length < 2) return wish
  const named = places.filter((place) => isNamed(place, kind.services[place.service]!, said))
  const order = orderAt(wish, wish.service)
  const name = textOf(order.values[kind.input]).trim()
  if (!name) {
    const fits = await Promise.all(places.map((place) => kind.isFor?.(readAt(place), order.values) ?? false))
    const place = named[0] ?? places.find((_, at) => fits[at])
    return place ? { ...wish, ...place } : wish
  }
  const all = thoseToldApart(await hits(kind, places, name, { ...order, said }), (one) => one.name, name, chat)
  const inNamed = all.filter(({ at }) => named.includes(at))
  const found = inNamed.length > 0 ? inNamed : all
  const [first] = found
  if (!first) return wish
  // Which of several in one calendar is meant, that one asks.
  if (found.every(({ at }) => at === first.at)) return movedTo(wish, first.at)
  const reader = listener(tellingOf(said, chat.messages))
  const choice = await askOnce74(chat, {
    kind: 'which-place',
    text: words('event.which', { name }),
    outsideText: true,
    buttons: [
      ...found.slice(0, mostOffered).map(({ name, start, at }, place) => ({
        id: String(place),
        label: [name, start && eventTime(start, reader), at.account ?? serviceName(at.service)]
          .filter(Boolean)
          .join(' · '),
      })),
      { id: 'none', label: words('event.neither') },
    ],
  })
  const chosen = found[Number(choice)]
  if (choice === null || !chosen) return null
  return { ...movedTo(wish, chosen.at), args: { ...wish.args, [kind.input]: chosen.id } }
}

const mostOffered = 5

async function placesAt(service: string): Promise<Place[]> {
  const accounts = await accountsToAsk(serviceTile112(service) || service)
  return accounts.map((account) => ({ service, ...(account && { account }) }))
}

const readAt =
  ({ service, account }: Place): Read =>
  (op, params = {}) =>
    connectorCall(service, op, params, account ? { account } : undefined)

/** "In my Outlook calendar", or by the address of the account. The "Google interview" may lie anywhere. */
function isNamed({ account }: Place, names: string, said: string): boolean {
  const place = new RegExp(
    `(?<!\\p{L})(?:in|into|to|on|from|im|ins|aus|zu|auf|en|a|al|del?|dans|sur|au|nel|su|no)\\s+(?:(?:my|the|mein\\p{L}*|de[nmr]|das|mi|el|mon|le|mio|il|meu|o)\\s+)*(?:${names})(?!\\p{L})`,
    'iu',
  )
  return place.test(said) || (account !== undefined && said.toLowerCase().includes(account.toLowerCase()))
}

function orderAt({ op = '', args = {} }: WriteWish, service: string): Omit<Order, 'said'> {
  const changes = changesOf(service)
  const heard = changes ? operationHeard(changes, op) : { op }
  const told = moduleWith(service, heard.op)?.opSpec(service, heard.op)
  return { op: heard.op, values: told ? valuesHeard(args, told) : args }
}

/** What the name finds, in as many of its words as find anything. */
async function hits(kind: Kind, places: readonly Place[], name: string, order: Order): Promise<Found[]> {
  for (const way of kind.ways(name)) {
    const answers = await Promise.all(
      places.map(async (at) =>
        (await kind.find(readAt(at), at.service, way, name, order)).map((one) => ({ ...one, at })),
      ),
    )
    const all = answers.flat()
    const named = thingsNamed(all, way ?? '')
    if (all.length > 0) return named.length > 0 ? named : all
  }
  return []
}

/** A task that is "updated" to be completed is called so only by some. */
function movedTo(wish: WriteWish, place: Place): WriteWish {
  const { status, state, ...args } = wish.args ?? {}
  const isDone = /^(?:completed?|done|closed)$/i.test(textOf(status ?? state))
  const isSame = place.service === wish.service || !isDone
  return isSame ? { ...wish, ...place } : { ...wish, ...place, op: 'completeTask', args }
}
