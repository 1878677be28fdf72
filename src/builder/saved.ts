/*
 * Adds a list of shelf records to the saved state, empty at first, and declares its type on
 * `State`.
 */
import type { Fields } from '#core/fields'
import { rowsLike } from '#core/readers'
import { emptyShelfRecord, type ShelfRecord } from '#rules/builds/build-shelf'

interface Saved {
  jobShelf20: ShelfRecord[]
}

declare module '#core/state' {
  interface State extends Saved {}
}

export const fields: Fields<Saved> = {
  jobShelf20: { first: () => [], read: rowsLike(emptyShelfRecord), reset: true, changesByItself: true },
}
