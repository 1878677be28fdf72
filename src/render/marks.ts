import type { TokenizerExtension, Tokens } from 'marked'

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

export function asText(sign: string): Tokens.Text {
  return { type: 'text', raw: sign, text: sign }
}
