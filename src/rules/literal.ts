import { oneLine } from '#rules/text'

/** A name or a quotation that stands in Markdown as it is: what looks like a picture in it would be fetched. */
export function literal(text: string): string {
  return oneLine(text).replace(/[\\`*[\]<>$|~]|(?<![\p{L}\p{N}])_|_(?![\p{L}\p{N}])/gu, '\\$&')
}
