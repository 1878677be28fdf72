import { connBgSyncAllowed74 } from '#connectors/records'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import type { Reminder } from '#schedule/reminders-here'

/**
 * Stands behind what is told of a connected service that the user keeps from being used while nobody looks: it's told all
 * the same, and nothing was looked up for it. Empty for everything else.
 */
export async function schedulerBgNote74(entry: Pick<Reminder, 'extra' | 'rule'> | null): Promise<string> {
  const { service, connector, watch } = recordOf(entry?.extra)
  const named = textOf(service || connector || recordOf(watch).service || recordOf(entry?.rule).service)
  if (!named) return ''
  const [{ connFind76 }, { serviceTile112 }] = await Promise.all([
    import('#connectors/find-connector'),
    import('#connectors/operation-tables'),
  ])
  const id = serviceTile112(named) || named
  if (connBgSyncAllowed74(id)) return ''
  return ` (Background sync is off for ${connFind76(id)?.name ?? id}, so I did not check it in the background.)`
}
