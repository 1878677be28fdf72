import type { Persona } from '#core/records'
import { type State, state } from '#core/state'

/** What each model is told of how Vexora sounds. The safety rules are told apart from it and hold in any tone. */
const toneTexts: Record<State['tone20'], string> = {
  balanced: '',
  concise: 'Answer concisely — short replies, no extra words.',
  warm: 'Answer warmly and playfully.',
}

export const tones = Object.keys(toneTexts) as State['tone20'][]

/** The one in use; the first when that one is gone. */
export function activePersonaObj20(): Persona | undefined {
  const { personas20, activePersona20 } = state
  return personas20.find(({ id }) => id === activePersona20) ?? personas20[0]
}

export function personaInstruction20(): string {
  return activePersonaObj20()?.instruction?.trim() ?? ''
}

export function toneInstruction20(): string {
  return toneTexts[state.tone20] ?? ''
}
