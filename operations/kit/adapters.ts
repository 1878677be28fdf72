import { recordOf } from '#rules/record'
import { safely } from '#rules/text'

/** What the caller lets an operation use, each under its name. */
export type Adapters = Readonly<Record<string, unknown>>

export type Adapter = (...given: unknown[]) => unknown

/** A member that is no function counts as absent. It is called as a member of its set, which may keep a state. */
export function adapterOf(adapters: unknown, name: string): Adapter | null {
  const set = recordOf(adapters)
  const member = safely(() => set[name], null)
  return typeof member === 'function' ? (...given) => member.apply(set, given) : null
}

/** Asks once. What the adapter throws, now or later, never reaches whoever called the operation. */
export async function ask<Answer>(
  adapter: Adapter,
  given: readonly unknown[],
  read: (answer: unknown) => Answer | Promise<Answer>,
  failed: (error: unknown) => Answer,
): Promise<Answer> {
  try {
    return await read(await adapter(...given))
  } catch (error) {
    return failed(error)
  }
}

/** Another library; the caller can put something in its place. */
export function siblingOf<Library extends object>(adapters: unknown, name: string, library: Library): Library {
  const given = safely(() => recordOf(adapters)[name], null)
  return typeof given === 'object' && given !== null ? (given as Library) : library
}
