import { connectorRecord } from '#connectors/records'
import { ordersChangeThere, servicesMeant } from '#rules/asks/service-asks'

/** The services where something can be changed by talking. Their tables are loaded once one is meant. */
const names: Readonly<Record<string, string>> = {
  github: 'GitHub',
  gdocs: 'Google Docs',
  gsheets: 'Google Sheets',
  gslides: 'Google Slides',
  gtasks: 'Google Tasks',
  gdrive: 'Google Drive',
  box: 'Box',
  facebook: 'Facebook',
  instagram: 'Instagram',
  ifttt: 'IFTTT',
}

/** Those of them that are connected and that a message may want changed. */
export function toChange(message: string): string[] {
  const connected = Object.keys(names).filter((id) => connectorRecord(id)?.state === 'connected')
  if (connected.length === 0 || !ordersChangeThere(message)) return []
  return servicesMeant(
    message,
    connected.map((id) => ({ id, name: names[id]! })),
  )
}
