/*
 * Reads from the shared state whether a custom endpoint is set up, and its name.
 */
import { state } from '#core/state'

export function customConfigured85(): boolean {
  return state.customEndpoint85.trim() !== '' && state.customKeySaved85 === true
}

export function customDisplayName85(): string {
  return state.customModelName85.trim() || 'Custom model'
}
