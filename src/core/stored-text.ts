import { pageLife } from '#core/copy-and-compare'
import { fieldNames, fields, type State, state } from '#core/state'
import { isOfTemporary, isTemporary } from '#core/temporary'
import { type BlobRecord, FORMAT_VERSION } from '#rules/records/stored-state-format'

const hasPageLife = new RegExp(`[{,]"(?:${pageLife.join('|')})":`)

/** The state as it is stored, without its time. */
export function storedText(): string {
  const blob: BlobRecord = { formatVersion: FORMAT_VERSION }
  for (const name of fieldNames) blob[fields[name].stored ?? name] = storedValue(name)
  return stringify(blob)
}

export function storedValue<Name extends keyof State>(name: Name): unknown {
  if (name === 'chats') return Object.fromEntries(Object.entries(state.chats).filter(([, chat]) => !isTemporary(chat)))
  if (name === 'currentChatId') return isOfTemporary(state.currentChatId) ? null : state.currentChatId
  const value = state[name]
  const field = fields[name]
  return field.write ? field.write(value) : value
}

/** A replacer costs several times the writing itself, so it runs only when there is something to leave out. */
export function stringify(value: unknown): string {
  const text = JSON.stringify(value) ?? ''
  if (!hasPageLife.test(text)) return text
  return JSON.stringify(value, (key, member) => (pageLife.includes(key) ? undefined : member))
}
