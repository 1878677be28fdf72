import type { MarkedExtension, TokenizerExtension, Tokens } from 'marked'

// What people mean by the marks of Markdown, on the screen and in the files that are made of it.

const widePunctuation = '[“”‘’…—、。〈-】〔-〟！-／：-＠［-｀｛-･]'
const wideEdge = new RegExp(`^${widePunctuation}|${widePunctuation}$`)
const wideLetter = /^[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}]/u

/**
 * Markdown counts on blanks between words, which Chinese and Japanese don't have, nor Korean before its particles: bold
 * words would keep their asterisks there.
 */
export const wideBold: TokenizerExtension = {
  name: 'strong',
  level: 'inline',
  tokenizer(source) {
    const [raw, text] = /^\*\*(?![\s*])([^*\n]+)(?<!\s)\*\*(?!\*)/.exec(source) ?? []
    if (!raw || !text || !(wideEdge.test(text) || wideLetter.test(source.slice(raw.length, raw.length + 2)))) return
    return { type: 'strong', raw, text, tokens: this.lexer.inlineTokens(text) }
  },
}

/** "~5 to ~10" strikes nothing out; "~~this~~" does. */
export const lonelyTilde: TokenizerExtension = {
  name: 'text',
  level: 'inline',
  tokenizer: (source) => (/^~(?!~)/.test(source) ? asText('~') : undefined),
}

const address =
  /^ {0,3}\[(?!\^)(?:\\.|[^\]\\]){1,999}\]:\s*<?(?:#|\.{0,2}\/|https?(?::|$)|[a-z][a-z\d+.-]*:\S|\S*[\p{L}\d]\.\p{L}{2})/iu

/** "[1]: https://a.example" says where "[1]" leads, and isn't shown. "[Ann]: Yes." is said by somebody, and "[^1]: …" is a note. */
export const addressesBelow: MarkedExtension = {
  tokenizer: { def: (source) => (address.test(source) ? false : undefined) },
}

export function asText(sign: string): Tokens.Text {
  return { type: 'text', raw: sign, text: sign }
}
