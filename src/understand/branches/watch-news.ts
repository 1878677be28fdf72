import { serviceTile112 } from '#connectors/operation-tables'
import { newsRead, tellNews } from '#connectors/reads/what-is-new'
import { connState76 } from '#connectors/records'
import { connectorsSays } from '#connectors/says'
import { addressesSaid } from '#rules/asks/address-said'
import { watchIn } from '#rules/asks/watch-asks'
import { tongueOf } from '#rules/language/languages'
import { serviceName } from '#rules/services'
import type { ServiceWatch } from '#rules/time/service-watches'
import { scheduleSays } from '#schedule/says'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { offer } from '#understand/branches/which-record'
import { ownFlight, servicesMeant, servicesNamed } from '#wishes/services'

/** Whatever is new at a service that an order to watch means by its name, or by what is kept there. */
export function newsWatched(asked: Asked): ServiceWatch | null {
  const [id, ...others] = servicesWatched(asked)
  return id && others.length === 0 ? newsOf(id, asked.said) : null
}

function newsOf(id: string, telling: string): ServiceWatch {
  const { service = id, op, params = {}, isTopAlone } = newsRead(id)
  const name = serviceName(id)
  const label = isTopAlone ? scheduleSays(telling)('watch.top', { name }) : name
  return { service, op, params, change: 'any', label, tongue: tongueOf(telling) }
}

/** One that isn't connected is meant only by its name: then the user hears how to connect it. */
function servicesWatched({ text, understanding }: Asked): string[] {
  const { watchTarget: target = '' } = understanding.schedule105 ?? {}
  // What a shop asks for a thing stands on its page.
  const isOfPage = watchIn(text, Date.now(), '').wish.kind !== 'text' || addressesSaid(`${text} ${target}`).length > 0
  if (understanding.watchOrder || isOfPage) return []
  const [site = ''] = target === text ? [] : target.split(', ')
  const named = [text, site].map((part) => servicesNamed(part).filter((id) => tellNews.includes(id)))
  const isThere = (id: string) => connState76(serviceTile112(id) || id) === 'connected'
  const kept = tellNews.filter((id) => isThere(id) && id !== 'outlook').map((id) => ({ id, name: serviceName(id) }))
  return named.find(({ length }) => length > 0) ?? servicesMeant(site, kept)
}

/** What has to be known first: which of several services, or the number of a flight. Null where a page is meant. */
export async function askWhatToWatch(asked: Asked): Promise<Dispatch | null> {
  const { chat, text, said } = asked
  const several = servicesWatched(asked)
  if (several.length > 1) {
    const ways = several.map((id) => ({
      ...{ label: serviceName(id), text: serviceName(id), said },
      order: {
        intent: 'schedule_action' as const,
        schedule105: { action: 'watch' as const, watchTarget: serviceName(id) },
      },
    }))
    return offer(chat, connectorsSays(said)('which'), ways)
  }
  const tell = scheduleSays(said)
  if (asked.understanding.watchOrder || !ownFlight(text)) return null
  const isKnown = connState76('flightaware') === 'connected'
  return say(chat, tell(isKnown ? 'whichFlight' : 'watch.noFlightService'), isKnown ? { watchedNowhere: text } : {})
}
