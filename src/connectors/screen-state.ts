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

export function connTabSwitch76(tab: string): void {
  connectorView.tab = tab === 'connected' ? 'connected' : 'available'
  repaint()
}
