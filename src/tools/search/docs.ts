import type { Chat } from '#core/records'
import { cut, oneLine } from '#rules/text'
import { toolsSays } from '#tools/says'
import { search } from '#tools/search/web'

const host = 'vercel.com'
const mostPages = 8

/** What strangers have written loads no picture and makes no link of its own. */
const plain = (text: string) => oneLine(text).replace(/[[\]<>`*]/g, '')

/** Lists the pages of the documentation that say something of it. Nobody has to be connected there. */
export async function tellDocs(words: string, chat: Chat): Promise<string> {
  const says = toolsSays(chat)
  if (!words) return says('docs.what')
  const { results, declined } = await search(`site:${host}/docs ${words}`, { chatId: chat.id, host })
  if (declined) return says('docs.declined')
  const isThere = ({ url }: { url: string }) =>
    URL.canParse(url) && `.${new URL(url).hostname.toLowerCase()}`.endsWith(`.${host}`)
  const own = results.filter(isThere)
  const found = own.length > 0 ? own : results
  if (found.length === 0) return says('docs.none', { words })
  const pages = found.slice(0, mostPages).map(({ title, url, snippet }) => {
    const name = cut(plain(title || url), 120)
    return [`- [${name}](${url})`, cut(plain(snippet), 200)].filter(Boolean).join('\n  ')
  })
  const more = found.length > mostPages ? [says('docs.more', { shown: mostPages, all: found.length })] : []
  return [says('docs.found'), '', ...pages, ...more].join('\n')
}
