/*
 * Describes what the assistant keeps in the shared state: `Saved` gives the types and is merged
 * into `State`, while `fields` says how each value starts and is read back. The two must change
 * together, since `Fields<Saved>` ties them.
 */
import { choice, emptyText, type Fields, off, rows } from '#core/fields'
import { text } from '#core/readers'
import type { Persona, TeamAgent, VaultModel } from '#core/records'

interface Saved {
  personas20: Persona[]
  activePersona20: string
  tone20: 'balanced' | 'concise' | 'warm'
  singleModel76: boolean
  preferredModel76: string
  assistantName76: string
  teamAgents129: TeamAgent[]
  vaultModels87: VaultModel[]
}

declare module '#core/state' {
  interface State extends Saved {}
}

export const fields: Fields<Saved> = {
  personas20: {
    stored: 'personas',
    // `activePersona20` starts with this id, so the two have to match.
    first: () => [{ id: 'default', name: 'Default', instruction: '' }],
    // An empty list counts as unreadable, not as a choice of no persona.
    read: (value) => (Array.isArray(value) && value.length > 0 ? rows.read(value) : undefined),
    rows: (personas) => personas,
    reset: true,
  },
  activePersona20: { stored: 'activePersona', first: () => 'default', read: text, reset: true },
  tone20: { stored: 'tone', ...choice('balanced', 'concise', 'warm'), reset: true },
  singleModel76: { ...off, reset: true },
  preferredModel76: { ...emptyText, reset: true },
  assistantName76: emptyText,
  teamAgents129: { ...rows, rows: (agents) => agents as { id: string }[] },
  vaultModels87: rows,
}
