import { begunLarge } from '#rules/text'

/** Little words that lead to a thing, and are no part of its name. */
const link =
  /^(?:(?:to|that|about|of|for|dass|an|ans|de que|que|de|d'|par|please|mal|bitte|some|the|den|die|das|der)(?![\p{L}\p{N}])\s*|[要去把]|[,:：，\s-]+|d')+/iu

/** The name in "the dentist" and "about the dentist". */
export function nameIn(what: string = ''): string {
  return what.replace(link, '').replace(link, '').trim()
}

/** What is to be kept, as its own line: "to call Mum" is "Call Mum". A model may write a column too many. */
export function bareThing(what: string = ''): string {
  return begunLarge(
    what
      .replace(link, '')
      .replace(/\s+\|\s+/g, ', ')
      .trim(),
  )
}

/** In French nobody buys "beurre", but "du beurre". */
const portion = /^(?:du\s|des\s|de la\s|de l['’])/i

const and = /\s+(?:and|und|y|e|et|i)\s+|和/iu

/** "Milk, eggs and bread" are three things; "a cake with cream and cherries" is one. */
export function thingsIn(what: string = ''): string[] {
  const bare = (part: string) => part.trim().replace(portion, '')
  const parts = nameIn(what.trim().replace(portion, ''))
    .split(/,\s+|[，、]/)
    .map((part) => bare(part.replace(/^(?:and|und|y|e|et|i)\s+/i, '')))
  const last = parts.pop() ?? ''
  const ends = last.split(and).map(bare)
  const isList = parts.length > 0 || ends.every((part) => !/\s/.test(part))
  return [...parts, ...(isList ? ends : [last])].filter(Boolean)
}
