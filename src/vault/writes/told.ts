import { moduleWith } from '#connectors/modules'
import type { Chat } from '#core/records'
import { toChange } from '#vault/writes/meant'
import { changesOf } from '#vault/writes/table'

/** What people say of a change by themselves. The rest a model may still name, without reading of it each time. */
const said = [
  'title',
  'text',
  'body',
  'state',
  'labels',
  'assignees',
  'due',
  'notes',
  'status',
  'private',
  'message',
  'caption',
  'start',
  'startTime',
  'duration',
  'end',
  'location',
]

/** What a message may want changed, for a model: `github: addComment(owner*, repo*, number*, body*)`. */
export function whatCanChange(message: string, chat?: Chat): string {
  return toChange(message, chat)
    .flatMap((service) => {
      const operations = Object.entries(changesOf(service)?.rows ?? {}).map(([op, { leg = op }]) => {
        const { params = [] } = moduleWith(service, leg)?.opSpec(service, leg) ?? {}
        const told = params.filter(({ name, required }) => required || said.includes(name))
        return `${op}(${told.map(({ name, required }) => name + (required ? '*' : '')).join(', ')})`
      })
      return operations.length > 0 ? `${service}: ${operations.join(', ')}` : []
    })
    .join('\n')
}
