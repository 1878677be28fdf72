import { connectorsSays } from '#connectors/says'
import type { Chat } from '#core/records'

/** Apps that others have made for GitHub are installed on GitHub's own page, for an account that is chosen there. */

const pageOf = (name: string) => `https://github.com/apps/${name}/installations/new`

const named =
  /github\.com\/apps\/([\w-]+)|github[ -]app\s+(?:(?:called|named|namens|llamada|appelée|chiamata|chamado)\s+)?["“„«]?([\w.-]+)/i

/** Opens the page, where nothing is installed before the user has chosen an account. */
export function openAppInstall(wanted: string, chat: Pick<Chat, 'messages'>): string {
  const text = chat.messages.findLast(({ role }) => role === 'user')?.content ?? ''
  const says = connectorsSays(chat)
  const [, linked, behind = ''] = named.exec(text) ?? []
  const name = (wanted.replace(/^.*github\.com\/apps\//i, '') || linked || behind).trim()
  if (!/^[\w-]{1,100}$/.test(name)) return says('app.which')
  const page = pageOf(name)
  if (window.VexoraAndroid?.openExternalPage) window.VexoraAndroid.openExternalPage(page)
  else {
    const opened = window.open(page, '_blank')
    if (!opened) return says('app.held', { name, page })
    opened.opener = null
  }
  return says('app.opened', { name })
}
