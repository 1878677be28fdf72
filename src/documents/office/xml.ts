import { textOf } from '#rules/text'

/** XML that is written already. Everything else is text, and is escaped. */
export class Xml {
  constructor(readonly text: string) {}
  toString(): string {
    return this.text
  }
}

const entities: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&apos;',
}

/** What XML can't hold at all is left out: Office refuses a file with a single such character. */
export function xmlEscape116(value: unknown): string {
  const text = textOf(value)
  // Nearly all that stands in cells, thousands of times.
  if (/^[\w .,:;=()*/+-]*$/.test(text)) return text
  return text
    .replace(/[^\t\n\r\u0020-\uD7FF\uE000-\uFFFD\u{10000}-\u{10FFFF}]/gu, '')
    .replace(/[&<>"']/g, (sign) => entities[sign]!)
}

type Value = Xml | string | number | false | null | undefined | readonly Value[]

function written(value: Value): string {
  if (value instanceof Xml) return value.text
  if (Array.isArray(value)) return value.map(written).join('')
  return value === false ? '' : xmlEscape116(value)
}

/** Writes XML as `html` writes markup: values are escaped, unless they are XML themselves. Blanks between tags go. */
export function xml(parts: TemplateStringsArray, ...values: Value[]): Xml {
  const layout = /(?<=>|^)\s*\n\s*(?=<|$)/g
  return new Xml(parts.map((part, place) => part.replace(layout, '') + written(values[place])).join(''))
}
