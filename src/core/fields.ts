import { flag, isRecord, listWhere, oneOf, type Reader, rowsLike, shape, text } from '#core/readers'

/**
 * What a room has saved stands in a file `saved.ts` of its own, which the state takes up by itself. That file is loaded
 * before there is a state, so it imports forms and readers alone:
 *
 *   // src/packing/saved.ts
 *   interface Saved {
 *     packing: ListOf<Item>
 *   }
 *
 *   declare module '#core/state' {
 *     interface State extends Saved {}
 *   }
 *
 *   export const fields: Fields<Saved> = {
 *     packing: listed(emptyList(), 'list', () => ({ id: '', title: '', isPacked: false })),
 *   }
 *
 * From then on `state.packing` is there. Whoever changes it calls `save()`.
 */
export type Fields<Saved> = { [Name in keyof Saved]: Field<Saved[Name]> }

export interface Field<T> {
  /** Its name in the saved text, where that is another one. */
  stored?: string
  first: () => T
  /** The value of a stored one; undefined leaves the first value. */
  read: Reader<T>
  write?(value: T): unknown
  /** The records in it, of which the server keeps a copy for a browser that has lost them. `listed` sees to it. */
  rows?(value: T): { id: string }[]
  /** Makes one of what two devices have each made under one name, before they were paired. True when there was any. */
  unite?(value: T): boolean
  /** A reset in memory puts the first value back. */
  reset?: true
  /** The app changes it without having been told to: nobody is told that it was saved. */
  changesByItself?: true
}

export const emptyList = () => ({ list: [] })
export const emptyText: Field<string> = { first: () => '', read: text }
export const off: Field<boolean> = { first: () => false, read: flag }
export const rows: Field<never[]> = { first: () => [], read: listWhere<never>(isRecord) }
export const words: Field<string[]> = { first: () => [], read: listWhere<string>((word) => typeof word === 'string') }

/** What the records in its lists hold is for the room to check to which they belong. */
export function record<T extends object>(first: T, ...lists: (keyof T & string)[]): Field<T> {
  const fresh = () => structuredClone(first)
  return { first: fresh, read: shape(fresh, lists) }
}

/** A record whose list holds records of one form. */
export function listed<T extends object, Row extends { id: string }>(
  first: T,
  list: keyof T & string,
  emptyRow: () => Row,
  ...lists: (keyof Row & string)[]
): Field<T> {
  const whole = record(first, list)
  const rows = rowsLike(emptyRow, lists)
  return {
    ...whole,
    rows: (value) => value[list] as Row[],
    read(value) {
      const found = whole.read(value)
      return found && { ...found, [list]: rows(found[list]) }
    },
  }
}

export function choice<const T extends string>(first: T, ...others: T[]): Field<T> {
  return { first: () => first, read: oneOf(first, ...others) }
}
