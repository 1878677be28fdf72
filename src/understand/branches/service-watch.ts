import { howToConnect } from '#connectors/by-talking'
import { connectorCall } from '#connectors/call'
import { permissionValue } from '#connectors/gate'
import { serviceName } from '#connectors/lookup'
import { moduleWith, serviceTile112 } from '#connectors/modules'
import { connBgSyncAllowed74, connectorRecord, connState76 } from '#connectors/records'
import { whenOf } from '#core/when'
import { userZone } from '#core/zone'
import { createOptions104 } from '#render/options'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { dayText, partsIn, twoDigits } from '#rules/time/calendar'
import { departureOf, flightIn, nextFlight, type ServiceWatch } from '#rules/time/service-watches'
import { dayOfList } from '#schedule/day-of-list'
import { keepReminder } from '#schedule/reminders'
import type { Asked } from '#talk/asked'
import type { Dispatch } from '#talk/context'
import { say } from '#talk/say'
import { refuseInTemporary } from '#understand/branches/records'
import { servicesMeant } from '#wishes/services'

/** "From the landlord", "vom Vermieter", "de mi hermana", but not "from now on". */
const sender =
  /(?<!\p{L})(?:from|von|vom|de|del|da)\s+(?!now|here|today|jetzt|hier|heute|ahora|new|neu|nuev)(?:(?:the|my|der|dem|den|meine[mrn]?|el|la|mi|le|mon|ma|il|mio)\s+)?([^,;:!?]+)/iu
const title = /^(?:mr|mrs|ms|dr|prof|frau|herrn?|señora?)\.?$/i

/** A name may have several words, and whoever has none is called by one. */
function senderIn(text: string): string {
  const words = (sender.exec(text)?.[1] ?? '').split(/\s+/).filter((word) => word && !title.test(word))
  const end = words.findIndex((word) => !/^\p{Lu}/u.test(word))
  return words
    .slice(0, end < 0 ? undefined : Math.max(1, end))
    .join(' ')
    .replace(/\.$/, '')
}

const repository = /(?<![\w/])([\w-]+)\/([\w.-]*\w)/

/** What an order to watch wants looked up at a connected service. Nothing for a page. */
export function serviceWatched({ text, understanding }: Asked): ServiceWatch | null {
  const { watchService: service, watchOp: op, watchParams: params = {} } = understanding.schedule105 ?? {}
  const ident = flightIn(text)
  if (ident)
    return { service: 'flightaware', op: 'getFlight', params: { ident }, change: 'flight', label: `Flight ${ident}` }
  if (service && op && moduleWith(service, op)?.opSpec(service, op)?.cls === 'r')
    return { service, op, params, change: 'any', label: serviceName(service) }
  const [name, owner, repo] = repository.exec(text) ?? []
  if (name && connState76('github') === 'connected' && servicesMeant(text, [{ id: 'github', name: 'GitHub' }])[0]) {
    const [op, what] = /pull|\bprs?\b/i.test(text) ? ['listPulls', 'pull requests'] : ['listIssues', 'issues']
    return { service: 'github', op, params: { owner, repo }, change: 'any', label: `${what} in ${name}` }
  }
  const who = senderIn(text)
  const isMail = !understanding.watchOrder?.isHere && servicesMeant(text, [{ id: 'gmail', name: 'Gmail' }]).length > 0
  if (!isMail || (!who && connState76('gmail') !== 'connected')) return null
  return {
    service: 'gmail',
    op: 'searchMessages',
    params: { q: who ? `from:${who.includes(' ') ? `(${who})` : who}` : 'in:inbox' },
    change: 'any',
    label: who ? `mail from ${who}` : 'your mail',
  }
}

const minutes = { flight: 15, status: 10, any: 60 } as const

/** Watches something at a connected service. It is read at once, so that the user hears whether that works. */
export async function watchService(asked: Asked, watch: ServiceWatch): Promise<Dispatch> {
  const { chat } = asked
  const { service, op, params, change, label } = watch
  const refused = await refuseInTemporary(asked, 'create', [])
  if (refused) return refused
  if (!connBgSyncAllowed74(serviceTile112(service) || service))
    return say(chat, `I can't watch ${label}: background sync is turned off for this service.`)
  const spec = moduleWith(service, op)?.opSpec(service, op)
  if (spec && permissionValue(connectorRecord(serviceTile112(service) || service), spec.perm) === 'deny')
    return say(chat, `I can't watch ${label}: reading from ${serviceName(service)} is turned off.`)
  const { ok, result, error } = await connectorCall(service, op, params)
  if (!ok) return say(chat, whyNot(watch, error))
  const isFlight = change === 'flight'
  const day = isFlight ? dayOfList(asked.text.replace(flightForm(textOf(params.ident)), '')) : null
  const flight = isFlight ? nextFlight(result, Date.now(), day) : undefined
  if (isFlight && !flight)
    return say(
      chat,
      `${label} isn’t listed ${day ? 'for that day' : 'just now'}. Services know a flight about two days before it leaves: ask me again then.`,
    )
  const rule = { kind: 'interval', every_minutes: minutes[change] } as const
  const extra = { chatId: chat.id, watch: { ...watch, ...(flight && { departAt: departureOf(flight) }) } }
  const { localId, isKept, isOnServer } = await keepReminder(
    { kind: 'watch', rule, text: `Watch ${label}`, chatId: chat.id, extra },
    'watch',
  )
  if (!isKept) return say(chat, 'That could not be saved: there is no room left on this device.')
  const later = isOnServer ? '' : ' The server did not save it yet; I try that again by myself.'
  if (flight) return tellOfFlight(chat, label, flight, localId, later)
  const line = `I'm watching ${label}. I look ${whenOf(rule)}, also while Vexora is closed, and tell you here when there is something new.${later} Say “stop watching” to end it.`
  return say(chat, line, { reminderId: localId })
}

/** Its number is no hour. */
const flightForm = (ident: string) => new RegExp(`${ident.slice(0, 2)}\\s?${ident.slice(2)}`, 'i')

function whyNot({ change, label, service }: ServiceWatch, error?: string): string {
  if (change !== 'flight' && error === 'not_connected')
    return `I can't watch ${label} yet. ${howToConnect(service, '').line}`
  if (change !== 'flight') return `I can't watch ${label}: the service did not let me look there.`
  if (error === 'not_connected')
    return 'FlightAware is not connected yet — add your AeroAPI key in its Settings row first. The free Personal tier allows 500 calls a month.'
  return `I could not find ${label.toLowerCase()} — check the flight number.`
}

function tellOfFlight(
  chat: Asked['chat'],
  label: string,
  found: Readonly<Record<string, unknown>>,
  reminderId: string,
  later: string,
): Promise<Dispatch> {
  const [from, to] = [found.origin, found.destination].map((place) => textOf(recordOf(place).code ?? place))
  const departure = Date.parse(departureOf(found))
  const leaves = Number.isFinite(departure) ? timeOf(departure) : ''
  const line = `Watching ${label[0]!.toLowerCase()}${label.slice(1)}${from && to ? ` (${from} → ${to})` : ''}${leaves && `, departing ${leaves}`}. I will tell you when the delay changes, the gate changes, or the flight is cancelled, diverted or arrived.${later}`
  const early = departure - 30 * 60_000
  const options =
    early > Date.now()
      ? createOptions104([
          { label: 'Remind me 30 minutes before', text: `Remind me ${timeOf(early)}: ${label} leaves` },
        ])
      : {}
  return say(chat, line, { reminderId, ...options })
}

/** "2026-12-28 at 09:30", as a reminder is ordered. */
function timeOf(time: number): string {
  const parts = partsIn(time, userZone())
  return `${dayText(parts)} at ${twoDigits(parts.h)}:${twoDigits(parts.mi)}`
}
