import { type CatalogueEntry, CONNECTOR_CATALOG76 } from '#connectors/catalogue'
import { type CustomConnector, customConnectors } from '#connectors/records'
import { repaint } from '#core/shows'

/** What the screens of connectors remember until the page is closed. */
export const connectorView = {
  tab: 'available' as 'available' | 'connected',
  /**
   * By connector, the number of the latest attempt to connect it. Cancel takes a number too, so that an answer to an
   * earlier one changes nothing.
   */
  attempts: new Map<string, number>(),
  /** By connector, why the server found its sign-in no longer valid. */
  attentionReasons: new Map<string, string>(),
  /** Whose detail screen is open. */
  detail: '',
  /** A line above the list, which stays until there is another one: how a sign-in goes. */
  note: '',
  /** It says that a provider doesn't know this server yet, which only whoever runs it can change. */
  needsSetUp: false,
}

export function noteConnectors(note: string): void {
  connectorView.note = note
  repaint()
}

/** Their keys can't be proven: no read of theirs is harmless, or none needs the key. */
export const NO_PROBE152: readonly string[] = ['uber', 'ifttt']

export function connFind76(id: string): CatalogueEntry | CustomConnector | undefined {
  return catalogued(id) ?? customConnectors().find((connector) => connector.id === id)
}

/** The file of its logo, under `assets/connectors/`. */
export function connLogo76(id: string): string {
  if (id === 'xads') return 'x.svg'
  return catalogued(id) && !withoutLogo.includes(id) ? `${id}.svg` : 'custom.svg'
}

const withoutLogo = ['ifttt', 'postiz', 'places']

export function connTabSwitch76(tab: string): void {
  connectorView.tab = tab === 'connected' ? 'connected' : 'available'
  repaint()
}

/** Only for how permissions are grouped: what is granted, the sign-in says. */
export function connPermGroup64(permission: string): 'read' | 'write' {
  return /^\s*(?:read|view|see|search|list|check)\b/i.test(permission) ? 'read' : 'write'
}

function catalogued(id: string): CatalogueEntry | undefined {
  for (const { items } of CONNECTOR_CATALOG76) {
    const found = items.find((item) => item.id === id)
    if (found) return found
  }
  return undefined
}
