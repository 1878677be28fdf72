import type { Token, Tokens } from 'marked'
import { tokensOf } from '#render/parser'
import { isOpenTo } from '#rules/safety/hosts-for-page'
import { safely } from '#rules/text'

/**
 * Other programs load every picture of a text, also one whose address holds what was said here. Of it the link is left. Markup is shown as it was
 * written, but for plain tags where the text is a file that may speak with these `hosts`.
 */
export function loadingNothing(text: string, hosts?: readonly string[]): string {
  const told = safely(() => withLinks(text, hosts), '')
  const isStrange = (part: Part) => !mayStay(part, hosts) && withoutLoading(part.raw) !== part.raw
  // What can't be followed here may be read otherwise elsewhere.
  return safely(() => !partsOf(tokensOf(told)).some(isStrange), false) && told ? told : withoutLoading(text)
}

/** A note that is made of what was said or found: whoever opens it elsewhere asks nobody for anything. */
export const noteOf = (lines: readonly string[]): Blob =>
  new Blob([loadingNothing(lines.join('\n'))], { type: 'text/markdown' })

function withLinks(text: string, hosts?: readonly string[]): string {
  let [told, at] = ['', 0]
  for (const part of partsOf(tokensOf(text))) {
    const place = text.indexOf(part.raw, at)
    if (place < 0) return ''
    told += text.slice(at, place) + (mayStay(part, hosts) ? part.raw : withoutLoading(part.raw))
    at = place + part.raw.length
  }
  return told + text.slice(at)
}

type Part = Pick<Token, 'type' | 'raw'> & { href?: string }

/** In their order. In a quote, each line of a text has signs before it. */
function partsOf(tokens: readonly Token[]): Part[] {
  return tokens.flatMap((token): Part[] => {
    if (token.type === 'image' || token.type === 'html') return [token]
    const {
      tokens,
      items,
      header = [],
      rows = [],
    } = token as Partial<Omit<Tokens.Table, 'type'>> & {
      tokens?: Token[]
      items?: Token[]
    }
    const within = tokens ?? items ?? [header, ...rows].flat().flatMap(({ tokens }) => tokens)
    if (within.length > 0 || !/^(?:text|code|codespan)$/.test(token.type)) return partsOf(within)
    return token.raw.split('\n').flatMap((raw) => (mayLoad.test(raw) ? { type: token.type, raw } : []))
  })
}

/** Some programs take for a tag what is a text by the standard, and where a picture is may stand in another text of the same file. */
const mayLoad = /<[a-z!?]|!\[/i

const withoutLoading = (text: string): string => text.replace(/!(?=\[)/g, '').replace(markup, '\\<')
const markup = /<(?=\/?[a-z!?])(?!https?:|mailto:|br\s*\/?>)/gi

/** In the text itself, or beside it. */
const isThere = /^(?:data:image\/[^&]*|[\w%][\w.% /-]*)$/i
const tag = /<!--[^<>]*-->|<[^>]*>?/g
const plain =
  /^(?:<!--[^<>]*-->|<\/?(?!script|style|link|meta|base)[a-z]\w*(?:\s+(?:align|class|id|open|colspan|rowspan|width|height|dir|lang)="[^"&]*")*\s*\/?>)$/i
/** Within markup, some programs read Markdown as well. */
const strangePicture = /!\[(?![^[\]]*\]\([\w%][\w.%/-]*\))/

function mayStay({ type, raw, href }: Part, hosts: readonly string[] = []): boolean {
  if (type.startsWith('code')) return true
  if (type !== 'image' || href === undefined) {
    const isPlain = raw.match(tag)?.every((one) => plain.test(one)) === true
    return hosts.length > 0 && isPlain && !strangePicture.test(raw)
  }
  const [, host] = /^https?:\/\/([\w.-]+)(?=[/?#]|$)/i.exec(href) ?? []
  return host ? isOpenTo(host.toLowerCase(), hosts) : isThere.test(href)
}
