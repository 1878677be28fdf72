import { isRecord } from '#rules/record'
import { messageOf, textOf } from '#rules/text'

/** What a check answers: nothing, or `ok` false, refuses the change. */
export type Approval = Verdict | boolean | null | undefined

interface Verdict {
  ok?: boolean
  reason?: string
}

export type Publication = { ok: true } | { ok: false; reason: string }

/** Changes a copy first, and the record itself only when the copy was approved. */
export function publish<State extends object>(
  state: State,
  change?: ((copy: State) => void) | null,
  validate?: ((copy: State) => Approval) | null,
): Publication & { state: State } {
  if (!isRecord(state)) return { ok: false, state, reason: 'no state to publish into' }
  try {
    const copy: State = JSON.parse(JSON.stringify(state))
    change?.(copy)
    const refusal = validate ? refusalIn(validate(copy), 'publication failed validation') : null
    if (refusal) return { ok: false, state, reason: refusal }
    for (const key of Object.keys(state)) delete (state as Record<string, unknown>)[key]
    for (const [key, value] of Object.entries(copy)) put(state, key, value)
    return { ok: true, state }
  } catch (error) {
    return { ok: false, state, reason: messageOf(error) }
  }
}

/** Puts one entry into a store, once a check has seen it in a copy of the store. */
export function publishEntry<Entry>(
  store: Record<string, Entry>,
  key: string,
  entry: Entry,
  validate?: ((entry: Entry, copy: Record<string, Entry>) => Approval) | null,
): Publication {
  const name = textOf(key)
  if (!name) return { ok: false, reason: 'no key' }
  try {
    const copy: Record<string, Entry> = JSON.parse(JSON.stringify(store))
    put(copy, name, entry)
    const refusal = validate ? refusalIn(validate(entry, copy), 'entry failed validation') : null
    if (refusal) return { ok: false, reason: refusal }
    put(store, name, entry)
    return { ok: true }
  } catch (error) {
    return { ok: false, reason: messageOf(error) }
  }
}

/** Removes an entry. With a generation, only that very one: a later entry under the same key stays. */
export function disposeEntry(store: Record<string, unknown>, key: string, generation?: number | null): Publication {
  try {
    const name = textOf(key)
    if (!Object.hasOwn(store, name)) return { ok: false, reason: 'no such entry' }
    const entry = store[name] as { generation?: unknown } | null | undefined
    if (generation !== undefined && generation !== null && entry?.generation !== generation)
      return { ok: false, reason: 'stale disposer: entry was replaced' }
    delete store[name]
    return { ok: true }
  } catch (error) {
    return { ok: false, reason: messageOf(error) }
  }
}

function refusalIn(answer: Approval, usual: string): string | null {
  const { ok, reason }: Verdict = answer && typeof answer === 'object' ? answer : { ok: Boolean(answer) }
  return ok === false ? reason || usual : null
}

/** An assignment would take the key "__proto__" for the record's prototype. */
function put(record: object, key: string, value: unknown): void {
  Object.defineProperty(record, key, { value, writable: true, enumerable: true, configurable: true })
}
