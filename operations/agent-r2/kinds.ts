import { isRecord, listOf } from '#rules/record'

/** What a schema may ask of one value. Names that it doesn't know ask for nothing. */
export type Rule = Readonly<Record<string, unknown>>

export const kinds = {
  object: isRecord,
  array: Array.isArray,
  string: (value: unknown, { minLength, maxLength }: Rule) =>
    typeof value === 'string' && isWithin(value.length, minLength, maxLength),
  number: (value: unknown, { minimum, maximum }: Rule) =>
    Number.isFinite(value) && isWithin(value as number, minimum, maximum),
  integer: Number.isInteger,
  boolean: (value: unknown) => typeof value === 'boolean',
} satisfies Record<string, (value: unknown, rule: Rule) => boolean>

export type Kind = keyof typeof kinds

/** The kind that a rule names, when it is one of those that are looked at here. */
export function kindOf({ type }: Rule, among: readonly Kind[]): Kind | undefined {
  return among.find((kind) => kind === type)
}

/** Only plain values can be listed: two records are never the same one. */
export function isListed(value: unknown, { enum: allowed }: Rule): boolean {
  return !Array.isArray(allowed) || ((typeof value !== 'object' || value === null) && listOf(allowed).includes(value))
}

function isWithin(size: number, least: unknown, most: unknown): boolean {
  return !(typeof least === 'number' && size < least) && !(typeof most === 'number' && size > most)
}
