import type { Fields } from '#core/fields'
import type { Chat } from '#core/records'

/** Everything that is saved. Each room brings its share in a file `saved.ts`, as `core/fields.ts` shows. */
// biome-ignore lint/suspicious/noEmptyInterface: as above
export interface State {}

const rooms = import.meta.glob<Partial<Fields<State>>>('../*/saved.ts', { eager: true, import: 'fields' })

/** `save`, `load` and the reset have no list of their own. */
export const fields = Object.assign({}, ...Object.values(rooms)) as Fields<State>

export const fieldNames = Object.keys(fields) as (keyof State)[]

export const state: State = firstState()

/** What lasts as long as the page and is never saved. */
export const session: Session = {
  isTemporary: false,
  resetting76: false,
  appMode: 'chat',
}

export interface Session {
  /** The open chat is a temporary one: nothing in it is saved or learnt. */
  isTemporary: boolean
  /** A reset or an import is under way: nothing is written until the page loads again. */
  resetting76: boolean
  appMode: 'chat' | 'work'
}

export function firstState(): State {
  const first = {} as State
  for (const name of fieldNames) put(first, name, fields[name].first())
  return first
}

/** The part of a reset that happens in memory. */
export function resetState(): void {
  for (const name of fieldNames) if (fields[name].reset) put(state, name, fields[name].first())
}

export function put(target: State, name: keyof State, value: unknown): void {
  Object.assign(target, { [name]: value })
}

export function openChat(): Chat | null {
  return state.currentChatId === null ? null : (state.chats[state.currentChatId] ?? null)
}
