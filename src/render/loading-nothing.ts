import { type Token, type Tokens, walkTokens } from 'marked'
import { tokensOf } from '#render/parser'
import { isOpenTo } from '#rules/safety/hosts-for-page'
import { safely } from '#rules/text'

/**
 * Other programs load every picture of a text, also one whose address holds what was said here. Of it the link is left. Markup is shown as it was
 * written, but for plain tags where the text is a file that may speak with these `hosts`.
 */
export function loadingNothing(text: string, hosts?: readonly string[]): string {
  const found = safely(() => partsOf(text), null)
  // What can't be followed here may be read otherwise elsewhere.
  if (!found?.every((part) => text.includes(part.raw))) return withoutLoading(text)
  const strange = found.filter((part) => !mayStay(part, hosts))
  return strange.reduce((told, { raw }) => told.replaceAll(raw, () => withoutLoading(raw)), text)
}

/** Some programs take for a tag what is a text by the standard. */
const isPart = (token: Token) =>
  /^(?:image|html)$/.test(token.type) ||
  (token.type === 'text' && !('tokens' in token && token.tokens) && /<[a-z!?]/i.test(token.raw))

function partsOf(text: string): Token[] {
  const parts: Token[] = []
  void walkTokens(tokensOf(text), (token) => void (isPart(token) && parts.push(token)))
  return parts
}

const withoutLoading = (text: string): string => text.replace(/!(?=\[)/g, '').replace(markup, '\\<')
const markup = /<(?=\/?[a-z!?])(?!https?:|mailto:|br\s*\/?>)/gi

/** In the text itself, or beside it. */
const isThere = /^(?:data:image\/[^&]*|[\w%][\w.% /-]*)$/i
const tag = /<!--[\s\S]*?-->|<[^>]*>?/g
const plain =
  /^(?:<!--[\s\S]*|<\/?(?!script|style|link|meta|base)[a-z]\w*(?:\s+(?:align|class|id|open|colspan|rowspan|width|height|dir|lang)="[^"&]*")*\s*\/?>)$/i

/** Within markup, some programs read Markdown as well. */
const strangePicture = /!\[(?![^[\]]*\]\([\w%][\w.%/-]*\))/

function mayStay(part: Token, hosts: readonly string[] = []): boolean {
  if (part.type !== 'image') {
    const isPlain = part.raw.match(tag)?.every((one) => plain.test(one)) === true
    return hosts.length > 0 && isPlain && !strangePicture.test(part.raw)
  }
  const { href } = part as Tokens.Image
  const [, host] = /^https?:\/\/([\w.-]+)(?=[/?#]|$)/i.exec(href) ?? []
  return host ? isOpenTo(host.toLowerCase(), hosts) : isThere.test(href)
}
