import { oneLine } from '#rules/text'

/** A name or a quotation that stands in Markdown as it is: what looks like a picture in it would be fetched. */
export function literal(text: string): string {
  // Without an open bracket the closing one says nothing, and with a stroke before both they would hold a formula.
  return oneLine(text).replace(/[\\`*[<>$|~]|(?<![\p{L}\p{N}])_|_(?![\p{L}\p{N}])/gu, '\\$&')
}
