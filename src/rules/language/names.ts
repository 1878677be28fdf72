import { textOf, withoutAccents } from '#rules/text'

/** ASCII letters and digits alone, so that "Café Menu.txt" and "cafe-menu.txt" meet. */
export function foldName(text: string): string {
  return withoutAccents(textOf(text))
    .replace(/[^A-Za-z0-9]/g, '')
    .toLowerCase()
}

/** "app" stands in too many names to mean one of them, unless it is the whole name. */
export function shortNameExactOnly(name: string): boolean {
  return textOf(name).length < 4
}

/** An empty query means no name: folding leaves nothing of names in other scripts, and two of them are not the same. */
export function nameScore(name: string, query: string): 100 | 60 | 30 | 0 {
  const [held, wanted] = [textOf(name).toLowerCase(), textOf(query).toLowerCase()]
  if (!wanted) return 0
  if (held === wanted) return 100
  if (shortNameExactOnly(wanted)) return 0
  if (held.startsWith(wanted)) return 60
  return held.includes(wanted) ? 30 : 0
}
