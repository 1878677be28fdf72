/*
 * Gives the user's name for display, trimmed and cut to 40, or "You" when it is blank.
 */
import { state } from '#core/state'
import { cut } from '#rules/text'

export function displayName(): string {
  return cut(state.displayName176.trim(), 40) || 'You'
}
