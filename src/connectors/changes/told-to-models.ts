import { changesOf } from '#connectors/changes/table'
import { moduleWith } from '#connectors/operation-tables'

/** What people say of a change by themselves. The rest a model may still name, without reading of it each time. */
const said = [
  'title',
  'text',
  'body',
  'content',
  'state',
  'labels',
  'assignees',
  'due',
  'notes',
  'status',
  'private',
  'message',
  'caption',
  'mediaUrl',
  'start',
  'startTime',
  'duration',
  'end',
  'location',
  'attendees',
  'calendarId',
]

/** What can be changed at these services, for a model: `github: addComment(owner*, repo*, number*, body*)`. */
export function whatCanChange(services: readonly string[]): string {
  return services
    .flatMap((service) => {
      const operations = Object.entries(changesOf(service)?.rows ?? {}).map(([op, { leg = op, needs, hears = [] }]) => {
        const { params = [] } = moduleWith(service, leg)?.opSpec(service, leg) ?? {}
        const needed = needs ?? params.filter(({ required }) => required).map(({ name }) => name)
        const others = params.map(({ name }) => name).filter((name) => said.includes(name) && !needed.includes(name))
        return `${op}(${[...needed.map((name) => `${name}*`), ...hears, ...others].join(', ')})`
      })
      return operations.length > 0 ? `${service}: ${operations.join(', ')}` : []
    })
    .join('\n')
}
