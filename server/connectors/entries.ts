import { shorten, textOf } from '#rules/text'
import { rowsOf } from './values'

type Fields = Record<string, unknown>

/** What people read of an entry, in this order. */
interface Shown {
  title?: unknown
  name?: unknown
  subject?: unknown
  summary?: unknown
  /** By which the entry is asked for, where it isn't its `id`. */
  id?: unknown
  /** Where it can be looked at. */
  link?: unknown
}

/**
 * A list as the app shows it, one line for each entry. The id stands in the line: people and models alike need it for
 * whatever they want to know of one of them.
 */
export function listed(list: unknown, shown: (entry: Fields) => Shown): { data: Fields[] } {
  return {
    data: rowsOf(list).map((entry) => {
      const { id = entry.id, link, ...words } = shown(entry)
      const short = Object.entries(words).map(([name, value]) => [name, shorten(textOf(value).trim(), 70)])
      // What the service calls by these names would be shown as well.
      const { title, name, subject, summary, ...others } = entry
      return {
        ...others,
        ...Object.fromEntries(short),
        ...(link ? { link } : {}),
        id,
        body: id == null ? '' : `ID ${id}`,
      }
    }),
  }
}
