import { begunLarge } from '#rules/text'

/** Little words that lead to a thing, and are no part of its name. */
const link =
  /^(?:(?:to|that|about|of|for|dass|an|ans|de que|que|de|d'|par|要|去|把|please|mal|bitte|kannst du|some|the|den|die|das|der)(?![\p{L}\p{N}])\s*|[,:：，\s-]+|d')+/iu

/** What is to be kept, as its own line: "to call Mum" is "Call Mum". */
export function bareThing(what: string = ''): string {
  return begunLarge(what.replace(link, '').trim())
}

const between = /,\s+|[，、]|\s(?:and|und|y|et)\s|和/iu

/** "Milk, eggs and bread" are three. */
export function thingsIn(what: string = ''): string[] {
  return bareThing(what)
    .split(between)
    .map((thing) => thing.trim())
    .filter(Boolean)
}
