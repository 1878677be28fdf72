/*
 * Builds an async function that replays a fixed list of entries in order and notes each call it
 * gets. The notes and the remaining count hang on the function itself.
 */
import { isRecord } from '#core/readers'
import { textOf } from '#rules/text'

export interface ScriptedProvider {
  (input: unknown, options?: unknown): Promise<unknown>
  calls: { input: unknown; at: number; index: number }[]
  remaining(): number
}

/** A provider that answers from a script, one entry a call, for trying out code that calls one. */
export function mockProvider(script: readonly unknown[] = []): ScriptedProvider {
  const left = [...script]
  const calls: ScriptedProvider['calls'] = []
  const provider = async (input: unknown, options?: unknown) => {
    // Noted before the empty check, so a call that finds the script used up is still in `calls`.
    calls.push({ input, at: Date.now(), index: calls.length })
    if (left.length === 0) throw new Error('The scripted provider has no remaining response.')
    const entry = left.shift()
    if (entry instanceof Error) throw entry
    if (typeof entry === 'function') return entry(input, options)
    if (isRecord(entry) && entry.throw) throw new Error(textOf(entry.throw))
    // Wrapping an entry as { value: x } hands back x itself, which lets an Error or a function be
    // the answer.
    return isRecord(entry) && Object.hasOwn(entry, 'value') ? entry.value : entry
  }
  return Object.assign(provider, { calls, remaining: () => left.length })
}
