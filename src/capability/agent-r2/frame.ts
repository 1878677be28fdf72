import { copier } from '#capability/kit/copy'

const clone = copier({
  levels: 24,
  items: 100_000,
  fields: 100_000,
  text: (text) => text,
  secret: '',
  isSecret: () => false,
  other: (value) => value,
})

/** A copy that shares nothing with what was handed in except its functions. */
export function copyR2(value: unknown): unknown {
  return clone(value).value
}
