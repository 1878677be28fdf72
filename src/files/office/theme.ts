/*
 * Maps the names in a theme's colour scheme to colours, with white paper and black ink where the
 * theme gives none.
 */
import type { OfficePackage } from '#files/office/package'
import { colourOf } from '#rules/pages/unseen'

const mostOfTheme = 5_000_000

/** What its names for colours mean in a file, as "lt1" for its paper. */
export function themeOf(office: OfficePackage, path: string): Map<string, string> {
  const usual = new Map([
    ['lt1', 'white'],
    ['dk1', '000000'],
  ])
  const bytes = office.has(path) ? office.bytes(path, mostOfTheme) : null
  const [, scheme = ''] = new TextDecoder().decode(bytes ?? undefined).split(/<a:clrScheme\b|<\/a:clrScheme>/)
  const named = scheme.matchAll(/<a:(\w+)>\s*<a:\w+Clr ([^>]*)>/g)
  // Later entries replace the usual ones. A system colour has a name in val, such as "windowText",
  // so the digits in lastClr come first.
  return new Map([
    ...usual,
    ...Array.from(named, ([, name = '', attributes = '']): [string, string] => [
      name,
      colourOf((/lastClr="(\w+)"/.exec(attributes) ?? /val="(\w+)"/.exec(attributes))?.[1] ?? ''),
    ]),
  ])
}
