import type { Adapters } from '#operations/kit/adapters'
import type { Given } from '#operations/kit/read'
import { recordOf } from '#rules/record'

/** How one library refuses, and how it asks an adapter. */
export interface Frame<Answer> {
  refuse: (status: string, reason: string) => Answer
  /** Cleans the payload, sets the fixed fields on the copy and reads the answer. */
  call: (adapters: unknown, name: string, payload: object, fixed: object, absent?: string) => Promise<Answer>
}

type Readers = Readonly<Record<string, (value: unknown) => unknown>>
type Read<Fields extends Readers> = { [Name in keyof Fields]: ReturnType<Fields[Name]> }

export interface Row<Fields extends Readers> {
  adapter: string
  /** What the operation takes from its input, and how each field is read. Without it, the adapter gets the whole input. */
  reads?: Fields
  /** What must hold before anything is asked, in this order; the first that doesn't names the refusal. */
  needs?: readonly (readonly [
    holds: (fields: Read<Fields>, input: Record<string, unknown>) => boolean,
    status: string,
    reason: string,
  ])[]
  /** What the adapter gets, where it isn't just what was read. */
  payload?: (fields: Read<Fields>, input: Record<string, unknown>) => object
  /** Fields that are stored or run, and so go out as they were read: a copy could shorten them. */
  whole?: readonly Extract<keyof Fields, string>[]
  /** What the operation itself says to the adapter. No name of a secret and no limit touches it. */
  fixed?: Readonly<Record<string, unknown>>
  /** Said when the adapter isn't there. */
  absent?: string
}

export type Operation<Names extends string, Answer> = (
  input?: Given<Names>,
  adapters?: Adapters | null,
) => Promise<Answer>

/** For operations that check what they are given and ask one adapter: each is a row, and this reads them all. */
export function rowsOf<Answer>(frame: Frame<Answer>) {
  return <Fields extends Readers>(row: Row<Fields>): Operation<Extract<keyof Fields, string>, Answer> => {
    return async (given, adapters) => {
      const input = recordOf(given)
      const read = Object.entries(row.reads ?? {}).map(([name, reader]) => [name, reader(input[name])])
      const fields = Object.fromEntries(read) as Read<Fields>
      for (const [holds, status, reason] of row.needs ?? []) {
        if (!holds(fields, input)) return frame.refuse(status, reason)
      }
      const payload = row.payload?.(fields, input) ?? (row.reads ? fields : (given ?? {}))
      const whole = row.whole?.map((name) => [name, fields[name]]) ?? []
      return frame.call(adapters, row.adapter, payload, { ...Object.fromEntries(whole), ...row.fixed }, row.absent)
    }
  }
}

/** One operation for each name, all made alike. */
export function eachOf<Name extends string, Made>(
  names: readonly Name[],
  make: (name: Name) => Made,
): Record<Name, Made> {
  return Object.fromEntries(names.map((name) => [name, make(name)])) as Record<Name, Made>
}
