/*
 * Finds a connector by its id, and derives its logo file and the group a permission is shown in.
 * The catalogue is searched before the custom connectors, so it wins where both hold an id.
 */
import { type CatalogueEntry, CONNECTOR_CATALOG76 } from '#connectors/catalogue'
import { type CustomConnector, customConnectors } from '#connectors/records'
import { services } from '#rules/services'

export function connFind76(id: string): CatalogueEntry | CustomConnector | undefined {
  return catalogued(id) ?? customConnectors().find((connector) => connector.id === id)
}

/** The file of its logo, under `assets/connectors/`. */
export function connLogo76(id: string): string {
  if (id === 'xads') return 'x.svg'
  // The id becomes a file name only if all three conditions hold; a custom connector fails the
  // first.
  return catalogued(id) && !withoutLogo.includes(id) && !services[id]?.tile ? `${id}.svg` : 'custom.svg'
}

const withoutLogo = ['ifttt', 'postiz', 'places']

/** Only for how permissions are grouped: what is granted, the sign-in says. */
export function connPermGroup64(permission: string): 'read' | 'write' {
  // Any wording that opens otherwise falls to write.
  return /^\s*(?:read|view|see|search|list|check)\b/i.test(permission) ? 'read' : 'write'
}

function catalogued(id: string): CatalogueEntry | undefined {
  for (const { items } of CONNECTOR_CATALOG76) {
    const found = items.find((item) => item.id === id)
    if (found) return found
  }
  return undefined
}
