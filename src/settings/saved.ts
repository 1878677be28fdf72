/*
 * Declares the settings that become part of the shared state. `Saved` gives their types and is
 * merged into `State`, while `fields` gives each a first value and a reader for data of unknown
 * shape. A new setting needs an entry in both.
 */
import { choice, emptyText, type Fields } from '#core/fields'
import { count, flag, isRecord } from '#core/readers'
import type { ItemRules } from '#core/records'
import { normPerms105 } from '#rules/records/item-rules'

interface Saved {
  perms105: ItemRules
  textSize76: number
  layout76: 'auto' | 'desktop' | 'mobile'
  displayName176: string
  translationLanguage76: string
  updatesEnabled131: boolean
  /** What a file has brought and isn't in use yet, by the fields that it belongs into. `backup/held-back` knows it. */
  heldBack: Record<string, unknown>
}

declare module '#core/state' {
  interface State extends Saved {}
}

/**
 * `first` is a function, so that each call gives `heldBack` an object of its own.
 */
export const fields: Fields<Saved> = {
  perms105: { first: () => normPerms105(null), read: (value) => normPerms105(value) },
  textSize76: { first: () => 45, read: readTextSize, reset: true },
  layout76: choice('auto', 'desktop', 'mobile'),
  displayName176: emptyText,
  translationLanguage76: emptyText,
  updatesEnabled131: { first: () => true, read: flag },
  heldBack: { first: () => ({}), read: (value) => (isRecord(value) ? value : undefined), reset: true },
}

const formerSizes: Record<string, number> = { xs: 11, s: 22, m: 33, l: 56, xl: 78 }

function readTextSize(value: unknown): number | undefined {
  // A former name becomes its number, so `m` gives 33, and an unknown one gives `undefined`.
  // Without `hasOwn`, a text such as `constructor` would find what each object inherits.
  if (typeof value === 'string') return Object.hasOwn(formerSizes, value) ? formerSizes[value] : undefined
  return count(value)
}
