/** Markup that is safe to put into the page: made by `html`, or by the Markdown renderer from text that it sanitised. */
export class Markup {
  readonly text: string
  private constructor(text: string) {
    this.text = text
  }
  /** For `html` and the Markdown renderer alone: whoever calls this vouches for the text. */
  static trusted(text: string): Markup {
    return new Markup(text)
  }
  toString(): string {
    return this.text
  }
}

type Piece = Markup | string | number | boolean | null | undefined | readonly Piece[]

/** Every value is escaped, unless it is markup itself; null, undefined and booleans leave nothing. */
export function html(strings: TemplateStringsArray, ...values: Piece[]): Markup {
  let text = strings[0] ?? ''
  // A plain loop: each row of every list comes through here at each change.
  for (let place = 0; place < values.length; place += 1) text += toText(values[place]) + strings[place + 1]!
  return Markup.trusted(text)
}

const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }

/** What turns the rest of a line around would make an address or a name read like another one. */
export function escapeText(text: string): string {
  // Most texts are labels without any.
  return /[&<>"'\u202A-\u202E\u2066-\u2069]/.test(text)
    ? text.replace(/[&<>"'\u202A-\u202E\u2066-\u2069]/g, (sign) => entities[sign] ?? '')
    : text
}

/** The one place where markup enters the page. */
export function paint(target: Element, content: Markup | readonly Markup[]): void {
  target.innerHTML = content instanceof Markup ? content.text : content.map((piece) => piece.text).join('')
}

function toText(value: Piece): string {
  if (value instanceof Markup) return value.text
  if (Array.isArray(value)) return value.map(toText).join('')
  if (value === null || value === undefined || typeof value === 'boolean') return ''
  return escapeText(String(value))
}
